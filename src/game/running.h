#pragma once

#include <filesystem>
#include <vector>

#include "system.h"

namespace tallowick {

// Whether the game is among the processes. Wine may shorten a process's name, so the first argument is
// checked as well.
bool is_game_among(const std::vector<Process>& processes);

bool wow_process_running();

// The programs that run in this Wine prefix. Another prefix may run a Battle.net of its own.
bool battlenet_runs_in(const std::filesystem::path& prefix);
bool wine_runs_in(const std::filesystem::path& prefix);

}  // namespace tallowick
