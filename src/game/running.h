#pragma once

#include <filesystem>
#include <vector>

#include "system.h"

namespace tallowick {

// Whether one of the processes is the game. Under Wine its name may be cut, so the first argument counts too.
bool is_game_among(const std::vector<Process>& processes);

bool wow_process_running();

// What runs in this Wine prefix; other prefixes have a Battle.net of their own.
bool battlenet_runs_in(const std::filesystem::path& prefix);
bool wine_runs_in(const std::filesystem::path& prefix);

}  // namespace tallowick
