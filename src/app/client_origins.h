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
// lie there now. So at each look the add-ons folder decides, which is known by the moment when it was made:
//
//     it was found here last             the client goes on with the records of its place
//     it was found elsewhere last        the client was moved, and begins with a copy of those of that place
//     it is new                          the same with the place that it resembles most: one that is gone
//                                        now, its own, or that of another client, of which it is a copy
namespace tallowick {

// Where a client is or was, as state.json writes it: the path of its add-ons folder, by
// strip_verbatim_prefix.
using Place = std::string;

Place place_of(const WowClient& client);
bool is_at(const std::optional<std::string>& clientId, const Place& place);

// What the program knows of a place where a client was found.
struct KnownClient {
    std::vector<TrackedAddon> addons;
    bool hasCharacters = false;  // in the guide
    std::optional<SeenClient> seen;
    std::size_t turn = 0;    // the larger, the later it was found last
    bool isFound = false;    // a client lies there now, perhaps another one
    std::uint64_t born = 0;  // when its folder was made

    bool is_there() const { return isFound && (!seen || seen->born == born); }
};
using KnownClients = std::map<Place, KnownClient>;

KnownClients known_clients(const PersistedState& state, const std::vector<WowClient>& clients);
void add_characters(KnownClients& known, const GuidePersistedState& state);

// The list of state.json after these clients were found.
std::vector<SeenClient> seen_clients(
    const std::vector<SeenClient>& before, const std::vector<WowClient>& clients);

// For clients that begin with the records of another place, by client id: the place from which it was moved,
// else the one that it resembles most. Those that have their own, or resemble none, are left out. The client
// that such a one replaces may only be away: its records wait in a place of their own, which is no folder.
using Origins = std::map<std::string, Place>;
Origins origins_of(const std::vector<WowClient>& clients, const KnownClients& known);

// Whether the client of this place has gone to another one, and left it to another client.
bool has_moved_on(const Place& place, const Origins& origins);

// The client that began with the records of one that is not found, else the one that has most of its add-ons.
// Null when none has much of it.
const WowClient* stand_in_for(
    const Place& place, const std::vector<WowClient>& clients, const KnownClients& known);

}  // namespace tallowick
