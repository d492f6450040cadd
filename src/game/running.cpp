#include "running.h"

#include <algorithm>

#include "text.h"

namespace tallowick {
namespace {

constexpr std::string_view executables[] = {"Wow.exe", "WowClassic.exe", "WowB.exe", "WowT.exe"};

bool is_game(std::string_view program) {
    if (const auto slash = program.find_last_of("/\\"); slash != std::string_view::npos)
        program.remove_prefix(slash + 1);
    return std::any_of(std::begin(executables), std::end(executables), [&](std::string_view executable) {
        return equal_ignoring_case(program, executable);
    });
}

}  // namespace

bool is_game_among(const std::vector<Process>& processes) {
    return std::any_of(processes.begin(), processes.end(), [](const Process& process) {
        return is_game(process.name) || (!process.arguments.empty() && is_game(process.arguments.front()));
    });
}

bool wow_process_running() { return is_game_among(running_processes()); }

}  // namespace tallowick
