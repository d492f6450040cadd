#pragma once

#include "lua.h"
#include "sync_records.h"

// Reads what one of the companion's files has recorded of the game's world, against what was known of that
// file before: only what is new or changed comes out.
namespace tallowick {

struct CodexRecords {
    std::vector<OutgoingIngestItem> items;
    std::vector<OutgoingIngestQuest> quests;
    std::vector<OutgoingIngestNpc> npcs;
    std::vector<OutgoingIngestObject> objects;
    std::vector<OutgoingIngestSpell> spells;
    std::vector<OutgoingIngestRecipe> recipes;
    std::vector<OutgoingIngestZoneMap> zoneMaps;

    void add(CodexRecords more);
    bool empty() const {
        return items.empty() && quests.empty() && npcs.empty() && objects.empty() && spells.empty() &&
               recipes.empty() && zoneMaps.empty();
    }
};

// Adds to `found` and brings the cursor up to date; its `lastFileSha256` is that of the file already. What
// another ledger has counted, or will count, comes without numbers.
void collect_codex_records(
    const LuaTable& codex, FileSyncCursor& cursor, CodexRecords& found, bool isCountedElsewhere = false);

// The time up to which the file was known. One that is still to come is from a clock that was wrong.
std::uint64_t newest_time(const FileSyncCursor& cursor);

// The time up to which a file holds the same as what the cursor has read; 0 when neither is a copy of the
// other. A file `hasMoved` when the cursor's own is gone.
std::uint64_t common_time(const LuaTable& codex, const FileSyncCursor& cursor, bool hasMoved);

}  // namespace tallowick
