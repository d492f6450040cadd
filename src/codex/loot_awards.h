#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "clients.h"
#include "events.h"
#include "http.h"
#include "store.h"

// What the loot council in the game has given to whom, for the player's guild on the Tallowick server.
namespace tallowick {

struct LootAward {
    std::string itemName;
    std::string bossName;
    std::string awardedTo;
    std::string response;
    std::string note;
    std::string awardedBy;
    std::string realm;
    std::int64_t itemId = 0;
    std::int64_t ts = 0;
};

// The awards in one of the companion's files, and those of all accounts of a client, each once. Oldest first.
std::vector<LootAward> read_loot_awards(std::string savedVariables);
std::vector<LootAward> collect_loot_awards(const WowClient& client);

// Tells an award from all others.
std::string loot_award_key(const LootAward& award);

// Sends the client's awards that the server does not have yet, and tells the page how many it took. The
// others are tried again next time. `clients` are all that there are: what none of them knows any more is
// forgotten first.
void sync_loot_awards(const AppStore& store, HttpClient& http, const Events& events, const WowClient& client,
    const std::vector<WowClient>& clients);

}  // namespace tallowick
