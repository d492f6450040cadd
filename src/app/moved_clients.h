#pragma once

#include <string>
#include <vector>

#include "clients.h"
#include "guide_store.h"
#include "store.h"

// Players move their game to a larger disk. What the program keeps of a client goes along: which add-ons are
// pinned and can be rolled back, and what its characters have done in the guide.
namespace tallowick {

// The commands: the clients that are found now, and the same with one more folder of the player's.
std::vector<WowClient> find_clients(AppStore& store, GuideStore& guide);
std::vector<WowClient> add_game_folder(AppStore& store, GuideStore& guide, const std::string& path);

// Gives the records of a client whose folder is gone to the one of the same kind that has appeared.
void follow_moved_clients(AppStore& store, GuideStore& guide, const std::vector<WowClient>& clients);

}  // namespace tallowick
