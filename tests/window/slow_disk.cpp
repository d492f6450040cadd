// Makes writing files slow, like an old or busy disk. The tests load it into the program, which then has to
// wait each time it makes sure that a file is on the disk.

#include <dlfcn.h>
#include <errno.h>
#include <unistd.h>

#include <string_view>

namespace {

template <class Function>
Function* after_a_while(const char* name) {
    constexpr int pause = 60'000;  // microseconds
    if (std::string_view(program_invocation_short_name) == "tallowick") ::usleep(pause);
    return reinterpret_cast<Function*>(::dlsym(RTLD_NEXT, name));
}

}  // namespace

extern "C" int fsync(int file) { return after_a_while<int(int)>("fsync")(file); }
extern "C" int syncfs(int file) { return after_a_while<int(int)>("syncfs")(file); }
extern "C" int rename(const char* from, const char* to) {
    return after_a_while<int(const char*, const char*)>("rename")(from, to);
}
