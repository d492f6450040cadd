#pragma once

#include <string>
#include <vector>

#include "clients.h"
#include "guide_store.h"
#include "store.h"

// Players move their game to a larger disk, copy it, or link it back to where it was. What the program keeps
// of a client goes along: which add-ons are pinned and can be rolled back, backups of its settings, and what
// its characters have done in the guide.
namespace tallowick {

// The commands: the clients that are found now, and the same with one more folder of the player's.
std::vector<WowClient> find_clients(AppStore& store, GuideStore& guide);
std::vector<WowClient> add_game_folder(AppStore& store, GuideStore& guide, const std::string& path);

// A client without records begins with a copy of those of the client that it was, or that it resembles.
// Nothing is taken from the other: its disk may only be away.
void follow_moved_clients(AppStore& store, GuideStore& guide, const std::vector<WowClient>& clients);

}  // namespace tallowick
