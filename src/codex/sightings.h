#pragma once

#include "lua.h"
#include "sync_records.h"

// Creatures and objects count up with every play, and new places come to them. Only the growth is sent. What
// an old copy of the file brings back was counted when it was new.
namespace tallowick {

// What the ledger has noted of one kind of them.
struct SightingsLedger {
    KnownTimes& times;
    KnownTexts& hashes;
    KnownPlaces& cells;
    KnownCounts& count;
    KnownCounts& questCount;
    Known<KnownCounts>& drops;
    Known<KnownCounts>& questDrops;
    std::uint64_t newest;  // the time up to which the file was known
    bool hasBegunAnew;     // the companion, with an empty file
    bool isCountedElsewhere;
};

// Adds what is new to `found` and notes it in the ledger. `start` tells where to begin with the places of a
// record: a run looks at some of them only.
void collect_npc_records(const LuaTable& entries, SightingsLedger& ledger, std::size_t start,
    std::vector<OutgoingIngestNpc>& found);
void collect_object_records(const LuaTable& entries, SightingsLedger& ledger, std::size_t start,
    std::vector<OutgoingIngestObject>& found);

// The square of half a map percent that a place lies in.
std::string spawn_cell_key(std::string_view zone, double x, double y);

// Objects that the companion knows by their name alone have ids made of it.
bool is_known_by_name(std::int64_t objectId);

// The most places that a creature or object tells of at a time.
constexpr std::size_t mostSpawnPins = 24;

}  // namespace tallowick
