#pragma once

#include <string>
#include <vector>

#include "clients.h"
#include "guide_store.h"
#include "store.h"

// Players move their game to a larger disk, copy it, or link it back to its old place. The program's records
// of the client move with it: which add-ons are pinned and can be rolled back, the backups of its settings,
// and its characters' progress in the guide.
namespace tallowick {

// The commands. They return the clients that are found now. The second one first adds a folder of the
// player's.
std::vector<WowClient> find_clients(AppStore& store, GuideStore& guide);
std::vector<WowClient> add_game_folder(AppStore& store, GuideStore& guide, const std::string& path);

// If a client has no records, it gets a copy of those of the client that it was before, or of the most
// similar one. The originals stay, because that client's disk may only be disconnected.
void follow_moved_clients(AppStore& store, GuideStore& guide, const std::vector<WowClient>& clients);

}  // namespace tallowick
