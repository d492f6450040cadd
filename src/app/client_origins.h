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

// The place of a client as state.json has it: the path of its add-ons folder in the form of
// strip_verbatim_prefix.
using Place = std::string;

Place place_of(const WowClient& client);
bool is_at(const std::optional<std::string>& clientId, const Place& place);

// The program's data about a place where a client was found.
struct KnownClient {
    std::vector<TrackedAddon> addons;
    bool hasCharacters = false;  // whether the guide has characters for it
    std::optional<SeenClient> seen;
    std::size_t turn = 0;    // a larger number means that it was found later
    bool isFound = false;    // there is a client at this place now, perhaps another one
    std::uint64_t born = 0;  // when its folder was made

    bool is_there() const { return isFound && (!seen || seen->born == born); }
};
using KnownClients = std::map<Place, KnownClient>;

KnownClients known_clients(const PersistedState& state, const std::vector<WowClient>& clients);
void add_characters(KnownClients& known, const GuidePersistedState& state);

// The list for state.json after these clients were found.
std::vector<SeenClient> seen_clients(
    const std::vector<SeenClient>& before, const std::vector<WowClient>& clients);

// Finds clients that must start with the records of another place, by client id. That is the place from which
// the client was moved, or else the most similar one. Clients with records of their own are left out, and so
// are those that are similar to none. The client that is replaced may only be away for a while. So its
// records are kept under a place that is not a folder.
using Origins = std::map<std::string, Place>;
Origins origins_of(const std::vector<WowClient>& clients, const KnownClients& known);

// Whether the client at this place was moved, and another client is there now.
bool has_moved_on(const Place& place, const Origins& origins);

// The client that started with the records of one that is missing now, or else the one that has most of its
// add-ons. Null if none has many of them.
const WowClient* stand_in_for(
    const Place& place, const std::vector<WowClient>& clients, const KnownClients& known);

}  // namespace tallowick
