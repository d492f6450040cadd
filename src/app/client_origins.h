#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "clients.h"
#include "guide_progress.h"
#include "tracked_addons.h"

// Whose records belong to a game that was moved, copied or linked. A place does not tell: another game may
// lie there now.
namespace tallowick {

// Where a client is or was, as state.json writes it: the path of its add-ons folder in lower case, with "\".
using Place = std::string;

Place place_of(const WowClient& client);
bool is_at(const std::optional<std::string>& clientId, const Place& place);

// What the program knows of a place where a client was found.
struct KnownClient {
    std::vector<TrackedAddon> addons;
    bool hasCharacters = false;  // in the guide
    std::optional<SeenClient> seen;
    std::size_t turn = 0;  // the larger, the later it was found last
    bool isFound = false;  // now
};
using KnownClients = std::map<Place, KnownClient>;

KnownClients known_clients(const PersistedState& state, const std::vector<WowClient>& clients);
void add_characters(KnownClients& known, const GuidePersistedState& state);

// The list of state.json after these clients were found.
std::vector<SeenClient> seen_clients(
    const std::vector<SeenClient>& before, const std::vector<WowClient>& clients);

// Another place whose records the client begins with: the one from which it was moved, else the one that it
// resembles most. Nothing when it has its own, or resembles none.
std::optional<Place> origin_of(const WowClient& client, const KnownClients& known);

// The client that began with the records of one that is not found, else the one that has most of its add-ons.
// Null when none has much of it.
const WowClient* stand_in_for(
    const Place& place, const std::vector<WowClient>& clients, const KnownClients& known);

}  // namespace tallowick
