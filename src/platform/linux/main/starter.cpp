#include <fcntl.h>
#include <poll.h>
#include <signal.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdlib>

#include "files.h"
#include "starter.h"
#include "system.h"
#include "web_view_package.h"

// The file of a release that players start. It needs no library that a desktop could lack. The program lies
// in the folder "program" beside it. An update waits in the folder "update" for the next start, with a
// starter of its own, and takes the place of both only when its window has shown something.

using namespace tallowick;

namespace {

constexpr const char* tellWhatIsMissing = R"sh(
missing=$(LD_TRACE_LOADED_OBJECTS=1 "$0" 2>&1 | grep "not found")
[ "$missing" ] || exit
text="Tallowick needs a part of the system that is not installed on this computer:

$missing

$1"
for show in "zenity --error --no-markup --title Tallowick --text" "kdialog --title Tallowick --error" \
    "xmessage -center" "notify-send Tallowick"; do
    command -v ${show%% *} >/dev/null && exec $show "$text"
done
)sh";

// This process becomes the program, and a child of it stays behind and waits for the program's report. The
// function returns in the child: with the report, or with nullopt if the program ended without one or was
// killed because it took longer than `patience` milliseconds (-1: no limit).
std::optional<StartReport> become(const fs::path& program, char** arguments, int patience) {
    int ends[2] = {-1, -1};
    ::socketpair(AF_UNIX, SOCK_STREAM, 0, ends);
    const pid_t starting = ::getpid();
    if (const pid_t child = ::fork(); child != 0) {
        if (child > 0) ::waitpid(child, nullptr, 0);
        ::close(ends[0]);
        ::setenv(reportVariable, (std::to_string(ends[1]) + knowsClosed).c_str(), true);
        ::execv(program.c_str(), arguments);
        ::_exit(127);
    }
    if (::fork() != 0) ::_exit(0);  // the program would not expect to have a child
    ::close(ends[1]);
    pollfd report{ends[0], POLLIN, 0};
    const bool inTime = ::poll(&report, 1, patience) != 0;
    if (!inTime) ::kill(starting, SIGKILL);
    char byte = 0;
    const bool reported = inTime && ::read(ends[0], &byte, 1) == 1;
    ::close(ends[0]);
    return reported ? std::optional(StartReport(byte)) : std::nullopt;
}

// Moves the update into the place of the program. The order matters: after a power cut in between, the folder
// "update" is incomplete and is never started again.
void keep(const fs::path& update, const fs::path& folder) {
    std::error_code error;
    fs::rename(update / "tallowick", folder / "tallowick", error);
    if (error) return;  // the update stays in its folder, and the next start runs it from there again
    replace_folder(folder / "program", update / "program");
    fs::rename(update / "NOTICES.txt", folder / "NOTICES.txt", error);
    remove_whole(update);
}

// A player may close a new version before it has had the time to draw, or because it stays blank. The first
// time it waits for the next start, the second time it is removed.
void wait_once_more(const fs::path& update) {
    std::error_code error;
    const auto mark = update / "closed";
    if (fs::exists(mark, error)) {
        remove_whole(update);
    } else {
        replace_file(mark, "");
    }
}

}  // namespace

int main(int, char** arguments) {
    const auto starter = fs::read_symlink("/proc/self/exe");
    const auto folder = starter.parent_path(), program = folder / "program/tallowick";
    // This is the starter of the update, and the old one waits for the report.
    if (std::getenv(reportVariable)) {
        ::execv(program.c_str(), arguments);
        return 127;
    }
    ::setenv(starterVariable, starter.c_str(), true);

    const auto update = folder / "update";
    // Where a disk cannot exchange folders, the last start may have ended when the old program was moved
    // aside.
    std::error_code error;
    if (!fs::exists(folder / "program", error)) {
        fs::rename(update / "program", folder / "program", error);
        if (!error) remove_whole(update);
    }
    if (const OpenFile held(update, O_RDONLY); hold(held)) {
        constexpr int patience = 60'000;
        const auto report = become(update / "tallowick", arguments, patience);
        if (report == StartReport::drawn) keep(update, folder);
        if (report == StartReport::closed) wait_once_more(update);
        if (report) return 0;
        remove_whole(update);
    }
    if (become(program, arguments, -1)) return 0;
    const auto advice = how_to_get_web_view(read_file("/etc/os-release").value_or(""));
    ::execl("/bin/sh", "sh", "-c", tellWhatIsMissing, program.c_str(), advice.c_str(), nullptr);
}
