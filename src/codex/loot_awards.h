#pragma once

#include <vector>

#include "clients.h"
#include "events.h"
#include "http.h"
#include "store.h"

// What the loot council in the game has given to whom, for the player's guild on the Tallowick server.
namespace tallowick {

// How many the server took.
constexpr Event<std::size_t> lootAwardsUploaded{"loot-council-auto-uploaded"};

// Sends the client's awards that the server does not have yet, and tells the page how many it took. The
// others are tried again next time. `clients` are all that there are: what none of them knows any more is
// forgotten first.
void sync_loot_awards(const AppStore& store, HttpClient& http, const Events& events, const WowClient& client,
    const std::vector<WowClient>& clients);

}  // namespace tallowick
