#pragma once

#include <string>
#include <vector>

#include "clients.h"
#include "store.h"

namespace tallowick {

// Finds every client of the game on this machine, sorted by name. Looks in the player's own folders, in the
// usual places of each Wine prefix and in the lists of the game's launcher. Creates missing add-ons folders.
std::vector<WowClient> discover_wow_installs(const std::vector<std::string>& customPaths);

// The commands. Those that change the player's own folders return the clients that are found afterwards.
std::vector<WowClient> discover_wow_clients(const AppStore& store);
std::vector<WowClient> add_custom_wow_path(AppStore& store, const std::string& path);
std::vector<WowClient> remove_custom_wow_path(AppStore& store, const std::string& path);

// The places of the network disks that do not answer, so that no client is found there. A caller who knows
// them waits until they are others, because a disk has answered.
std::vector<std::string> silent_disks(const std::vector<std::string>& known);

}  // namespace tallowick
