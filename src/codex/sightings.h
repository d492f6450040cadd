#pragma once

#include "lua.h"
#include "sync_records.h"

// While people play, the counters of creatures and objects grow, and new places are added. Only the increase
// is sent. Data that return with an old copy of the file were already counted.
namespace tallowick {

// The ledger's data about creatures or about objects.
struct SightingsLedger {
    KnownTimes& times;
    KnownTexts& hashes;
    KnownPlaces& cells;
    KnownCounts& count;
    KnownCounts& questCount;
    Known<KnownCounts>& drops;
    Known<KnownCounts>& questDrops;
    std::uint64_t newest;  // the time up to which the file was known
    bool hasBegunAnew;     // the companion started with an empty file
    bool isCountedElsewhere;
};

// Adds the news to `found` and stores them in the ledger. `start` is the place of a record at which to begin,
// because each run only looks at some of them.
void collect_npc_records(const LuaTable& entries, SightingsLedger& ledger, std::size_t start,
    std::vector<OutgoingIngestNpc>& found);
void collect_object_records(const LuaTable& entries, SightingsLedger& ledger, std::size_t start,
    std::vector<OutgoingIngestObject>& found);

// The number of the cell that contains a place. Cells are half a percent of the map wide.
std::string spawn_cell_key(std::string_view zone, double x, double y);

// If the companion only knows an object's name, the object's id is calculated from that name.
bool is_known_by_name(std::int64_t objectId);

// The largest number of places that is sent for a creature or object at a time.
constexpr std::size_t mostSpawnPins = 24;

}  // namespace tallowick
