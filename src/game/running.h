#pragma once

#include <vector>

#include "system.h"

namespace tallowick {

// Whether one of the processes is the game. Under Wine its name may be cut, so the first argument counts too.
bool is_game_among(const std::vector<Process>& processes);

bool wow_process_running();

bool battlenet_running();

}  // namespace tallowick
