#pragma once

#include <string>
#include <vector>

#include "clients.h"
#include "store.h"

namespace tallowick {

// Every client of the game on this machine by name: in the player's own folders, in the usual places of each
// Wine prefix and where the game's launcher has it. Creates missing add-ons folders.
std::vector<WowClient> discover_wow_installs(const std::vector<std::string>& customPaths);

// The commands. Changing the player's own folders answers with the clients that are then found.
std::vector<WowClient> discover_wow_clients(const AppStore& store);
std::vector<WowClient> add_custom_wow_path(AppStore& store, const std::string& path);
std::vector<WowClient> remove_custom_wow_path(AppStore& store, const std::string& path);

}  // namespace tallowick
