#pragma once

#include <vector>

#include "clients.h"
#include "events.h"
#include "http.h"
#include "store.h"

// Uploads the awards of the loot council in the game for the player's guild on the Tallowick server.
namespace tallowick {

// How many awards the server accepted.
constexpr Event<std::size_t> lootAwardsUploaded{"loot-council-auto-uploaded"};

// Sends the client's awards that the server does not have yet, and tells the page how many were accepted. The
// others are tried again later. `clients` must be all clients: keys of awards that none of them has are
// removed first.
void sync_loot_awards(const AppStore& store, HttpClient& http, const Events& events, const WowClient& client,
    const std::vector<WowClient>& clients);

}  // namespace tallowick
