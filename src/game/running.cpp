#include "running.h"

#include <algorithm>
#include <span>

#include "text.h"

namespace tallowick {
namespace {

using Names = std::span<const std::string_view>;

constexpr std::string_view game[] = {
    "Wow.exe", "WowClassic.exe", "WowB.exe", "WowT.exe", "WowClassicB.exe", "WowClassicT.exe"};
constexpr std::string_view battlenet[] = {"Battle.net.exe"};

bool is_one_of(Names executables, std::string_view program) {
    if (const auto slash = program.find_last_of("/\\"); slash != std::string_view::npos)
        program.remove_prefix(slash + 1);
    return has_ignoring_case(executables, program);
}

bool runs_among(Names executables, const std::vector<Process>& processes) {
    return std::ranges::any_of(processes, [&](const Process& process) {
        return is_one_of(executables, process.name) ||
               (!process.arguments.empty() && is_one_of(executables, process.arguments.front()));
    });
}

}  // namespace

bool is_game_among(const std::vector<Process>& processes) { return runs_among(game, processes); }

bool wow_process_running() { return is_game_among(running_processes()); }

bool battlenet_running() { return runs_among(battlenet, running_processes()); }

}  // namespace tallowick
