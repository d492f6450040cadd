#pragma once

#include "lua.h"
#include "sync_records.h"

// Reads what one of the companion's files has recorded of the game's world, and compares it with what was
// known of that file. Only what is new or changed is returned.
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

// Adds the news to `found` and updates the cursor, whose `lastFileSha256` must already be that of the file.
// If another ledger counts a record, it is added without its numbers.
void collect_codex_records(
    const LuaTable& codex, FileSyncCursor& cursor, CodexRecords& found, bool isCountedElsewhere = false);

// The time up to which the file was known. A time in the future comes from a wrong clock and is ignored.
std::uint64_t newest_time(const FileSyncCursor& cursor);

// The time up to which a file has the same content as the one that the cursor has read; 0 if neither is a
// copy of the other. `hasMoved` means that the cursor's own file is gone.
std::uint64_t common_time(const LuaTable& codex, const FileSyncCursor& cursor, bool hasMoved);

}  // namespace tallowick
