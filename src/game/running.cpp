/*
 * Answers from the list of running processes whether the game, Battle.net or a Wine server is
 * running. Programs are matched by file name without regard to case; for questions about one
 * prefix, the process's own environment must also lead to that folder.
 */
#include "running.h"

#include <algorithm>
#include <span>

#include "files.h"
#include "text.h"

namespace tallowick {
namespace {

using Names = std::span<const std::string_view>;

constexpr std::string_view game[] = {"Wow.exe",
    "WowClassic.exe",
    "WowB.exe",
    "WowT.exe",
    "WowClassicB.exe",
    "WowClassicT.exe",
    "Wow-ARM64.exe",
    "WowClassic-ARM64.exe"};
constexpr std::string_view battlenet[] = {"Battle.net.exe"};
constexpr std::string_view wineServer[] = {"wineserver", "wineserver64", "wineserver32"};

bool is_one_of(Names executables, std::string_view program) {
    // Handles both Windows and Unix paths: "C:\Games\Wow.exe" is compared as "Wow.exe", and a name
    // without a slash stays whole.
    if (const auto slash = program.find_last_of("/\\"); slash != std::string_view::npos)
        program.remove_prefix(slash + 1);
    return has_ignoring_case(executables, program);
}

bool is_one_of(Names executables, const Process& process) {
    return is_one_of(executables, process.name) ||
           (!process.arguments.empty() && is_one_of(executables, process.arguments.front()));
}

bool runs_in(const fs::path& prefix, Names executables) {
    return std::ranges::any_of(running_processes(), [&](const Process& process) {
        if (!is_one_of(executables, process)) return false;
        auto own = folder_named_to(process, "WINEPREFIX");
        const auto home = folder_named_to(process, "HOME");
        // Wine uses .wine in the home folder when WINEPREFIX is not set, so the process's own HOME
        // decides here.
        if (own.empty() && !home.empty()) own = home / ".wine";
        std::error_code error;
        // Compares the folders themselves, not their spelling, so a symbolic link to the prefix
        // matches too. With the error code, a missing folder gives false instead of an exception.
        return fs::equivalent(own, prefix, error);
    });
}

}  // namespace

bool is_game_among(const std::vector<Process>& processes) {
    return std::ranges::any_of(processes, [](const Process& process) { return is_one_of(game, process); });
}

bool wow_process_running() { return is_game_among(running_processes()); }

bool battlenet_runs_in(const fs::path& prefix) { return runs_in(prefix, battlenet); }

bool wine_runs_in(const fs::path& prefix) { return runs_in(prefix, wineServer); }

}  // namespace tallowick
