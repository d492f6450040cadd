#pragma once

#include <fcntl.h>
#include <sched.h>
#include <sys/mount.h>

#include <string>

#include "files.h"

namespace tallowick {

// The test program has mounts of its own. Otherwise, every other program would wait for its dead ones, also a
// test that runs at the same time and measures how long it waits.
inline const bool hasOwnMounts =
    ::unshare(CLONE_NEWNS) == 0 && ::mount("none", "/", nullptr, MS_REC | MS_PRIVATE, nullptr) == 0;

// A network mount whose server has gone: whoever touches it waits until this ends. Needs root.
class DeadMount {
public:
    explicit DeadMount(const fs::path& place) : place_(place) {
        fs::create_directories(place);
        const auto options = "fd=" + std::to_string(server_.number) + ",rootmode=40000,user_id=0,group_id=0";
        isThere = hasOwnMounts && ::mount("nas", place.c_str(), "fuse", 0, options.c_str()) == 0;
    }
    ~DeadMount() { ::umount2(place_.c_str(), MNT_FORCE | MNT_DETACH); }
    bool isThere;

private:
    const fs::path place_;
    const OpenFile server_{"/dev/fuse", O_RDWR};
};

}  // namespace tallowick
