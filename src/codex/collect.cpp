/*
 * Turns one companion file into the records that are new or changed, and notes in a cursor what
 * was seen. collect_codex_records first judges by origin and times whether the file continues the
 * earlier recordings, then goes through the kinds of entries. A reader makes a record of an entry
 * or refuses it, and is_news decides by time and hash whether it is added. Creatures and objects
 * go through a SightingsLedger instead, because their numbers grow. common_time compares a file
 * with the cursor as it stands, so it is of use only before collecting has updated that cursor.
 */
#include "collect.h"

#include <algorithm>
#include <iterator>
#include <limits>

#include "clock.h"
#include "content_hash.h"
#include "english_words.h"
#include "lua_fields.h"
#include "news.h"
#include "races_and_classes.h"
#include "sightings.h"

namespace tallowick {
namespace {

std::optional<OutgoingIngestItem> read_item(const LuaValue& entry) {
    const auto& table = entry.table();
    OutgoingIngestItem item{.id = entry_id(entry)};
    take(table, "name", item.name);
    // A refused entry never reaches is_news, so it is not noted as known and can still become news
    // once it has a name.
    if (item.name.empty() || item.id < 1) return std::nullopt;
    take(table, "quality", item.quality);
    take(table, "ilvl", item.ilvl);
    take(table, "rlvl", item.rlvl);
    take(table, "cls", item.itemClass);
    take(table, "sub", item.itemSubclass);
    take(table, "type", item.typeLabel);
    take(table, "subType", item.subtypeLabel);
    take(table, "equipLoc", item.equipLoc);
    take(table, "icon", item.icon);
    take(table, "sell", item.sellCopper);
    take(table, "lines", item.tooltipLines);
    // Must come after the labels and tooltip lines are read, since it may change them. An item
    // without a class counts as 0, which is not gear, and stays as it is.
    put_in_english(item, item.itemClass.value_or(0), item.itemSubclass.value_or(0));
    return item;
}

std::optional<OutgoingIngestQuest> read_quest(const LuaValue& entry) {
    const auto& table = entry.table();
    OutgoingIngestQuest quest{.id = entry_id(entry)};
    take(table, "name", quest.name);
    if (quest.name.empty() || quest.id < 1) return std::nullopt;
    take(table, "qlvl", quest.questLevel);
    take(table, "rlvl", quest.reqLevel);
    take(table, "zone", quest.zone);
    take(table, "obj", quest.objectives);
    take(table, "desc", quest.description);
    take(table, "xp", quest.xpReward);
    take(table, "money", quest.moneyCopper);
    take(table, "startNpcId", quest.startNpcId);
    take(table, "endNpcId", quest.endNpcId);
    take(table, "startObjectId", quest.startObjectId);
    take(table, "endObjectId", quest.endObjectId);
    take(table, "rewards", quest.rewardItems);
    take(table, "choices", quest.choiceItems);
    return quest;
}

std::optional<OutgoingIngestSpell> read_spell(const LuaValue& entry) {
    const auto& table = entry.table();
    OutgoingIngestSpell spell{.id = entry_id(entry)};
    take(table, "name", spell.name);
    if (spell.name.empty() || spell.id < 1) return std::nullopt;
    take(table, "rank", spell.rankText);
    take(table, "icon", spell.icon);
    take(table, "cls", spell.className);
    // A class that find_class does not know keeps the name that the companion wrote.
    if (const auto known = find_class(spell.className.value_or("")); !known.empty()) spell.className = known;
    take(table, "cost", spell.costText);
    take(table, "range", spell.rangeText);
    take(table, "cast", spell.castTimeText);
    take(table, "cd", spell.cooldownText);
    take(table, "lines", spell.tooltipLines);
    return spell;
}

std::optional<OutgoingIngestRecipe> read_recipe(const LuaValue& entry) {
    const auto& table = entry.table();
    OutgoingIngestRecipe recipe{.spellId = entry_id(entry)};
    take(table, "name", recipe.name);
    if (recipe.name.empty() || recipe.spellId < 1) return std::nullopt;
    take(table, "prof", recipe.profession);
    take(table, "outId", recipe.outputItemId);
    recipe.outputCount = std::max<std::int64_t>(1, lua_count(table.number("outCnt")));
    recipe.reagents = positive_amounts(table.table("reagents"));
    return recipe;
}

std::optional<OutgoingIngestZoneMap> read_zone_map(const LuaValue& entry) {
    const auto& table = entry.table();
    OutgoingIngestZoneMap map{.uiMapId = entry_id(entry)};
    take(table, "zone", map.zone);
    take(table, "tiles", map.tiles);
    if (map.zone.empty() || map.tiles.empty()) return std::nullopt;
    // Missing sizes get these defaults. A layer of 1002 by 668 takes 4 columns and 3 rows of tiles
    // of 256 by 256, so 12 tiles.
    map.layerWidth = to_whole(table.number("lw").value_or(1002));
    map.layerHeight = to_whole(table.number("lh").value_or(668));
    map.tileWidth = to_whole(table.number("tw").value_or(256));
    map.tileHeight = to_whole(table.number("th").value_or(256));
    return map;
}

template <class Record>
void collect_records(const LuaTable& entries, KnownTimes& times, KnownTexts& hashes,
    std::optional<Record> (*read)(const LuaValue& entry), std::vector<Record>& found) {
    for (const auto& entry : entries) {
        auto record = entry.is_table() ? read(entry) : std::nullopt;
        // The hash is that of the finished record and not of the raw entry, so a change in a value
        // that the reader does not take leaves it the same. It is computed before the record is
        // moved into the list.
        if (record && is_news(entry, content_hash(*record), times, hashes))
            found.push_back(std::move(*record));
    }
}

// Collects records that seldom change and whose times in the companion's file have no meaning. Only their
// content is compared.
template <class Record>
void collect_records(const LuaTable& entries, KnownTexts& hashes,
    std::optional<Record> (*read)(const LuaValue& entry), std::vector<Record>& found) {
    // Starts empty on each call and is thrown away afterwards, so no earlier time can be found in
    // it.
    KnownTimes never;
    collect_records(entries, never, hashes, read, found);
}

struct Kind {
    std::string_view name;
    KnownTimes FileSyncCursor::* times;
};
// The kinds whose entries carry a time that counts, with the names of their tables in the file.
// Recipes and zone maps are absent because only their hashes are kept.
constexpr Kind kinds[] = {{"items", &FileSyncCursor::itemTs},
    {"quests", &FileSyncCursor::questTs},
    {"npcs", &FileSyncCursor::npcTs},
    {"objects", &FileSyncCursor::objectTs},
    {"spells", &FileSyncCursor::spellTs}};

// Most records are written once and never change. If all records of a file are newer than everything that was
// known of it, the player has deleted the old file and the companion has started a new one.
bool has_begun_anew(const LuaTable& codex, std::uint64_t newest) {
    // One record that is not newer is enough for a no. A file without such records gives a yes,
    // because all_of holds for an empty table.
    return std::ranges::all_of(kinds, [&](const Kind& kind) {
        return std::ranges::all_of(codex.table(kind.name),
            [&](const LuaValue& entry) { return change_time(entry.table()) > newest; });
    });
}

// Compares the times of a file's records with those that a cursor has noted.
struct Comparison {
    std::size_t known = 0, held = 0, same = 0;
    // Starts at 1, so that common_time gives more than 0 for the same recordings even if no times
    // agree.
    std::uint64_t lastSame = 1;
    std::vector<std::uint64_t> changes;  // for records whose times differ, the newer of both times
};

Comparison compare(const LuaTable& codex, const FileSyncCursor& cursor) {
    Comparison times;
    for (const auto& kind : kinds) {
        const auto& known = cursor.*kind.times;
        const auto& entries = codex.table(kind.name);
        times.known += known.size();
        times.held += entries.size();
        for (const auto& entry : entries) {
            const auto found = known.find(entry.key());
            const auto time = change_time(entry.table());
            // Records that the cursor does not know, and times of 0 or 1, speak neither for nor
            // against a copy.
            if (found == known.end() || time <= 1) continue;
            if (time != found->second) {
                // When play goes on after copying, changed records get times after lastSame. With
                // the older time, such a change would seem to lie before the copy was made.
                times.changes.push_back(std::max(time, found->second));
                continue;
            }
            ++times.same;
            times.lastSame = std::max(times.lastSame, time);
        }
    }
    return times;
}

// Whether a file continues the recordings that the cursor knows. Older companions did not give their
// recordings a name.
std::optional<bool> are_same_recordings(const LuaTable& codex, const FileSyncCursor& cursor) {
    const auto origin = codex.text("origin");
    if (origin.empty() || cursor.origin.empty()) return std::nullopt;
    return origin == cursor.origin;
}

// Whether the times alone show that a file is a copy: at least a tenth of its records have exactly the same
// times. Two accounts that are played side by side may also share some times, but then other records have
// changed in between. A copy is equal up to the last time that both have.
bool is_copy(const Comparison& times, bool hasMoved) {
    const std::size_t earlier =
        std::ranges::count_if(times.changes, [&](std::uint64_t time) { return time < times.lastSame; });
    // The tenth is measured on the smaller side, so a short file can be recognised too. With 400
    // known and 50 held records, 5 equal times suffice, as 10 * 5 >= 50. Without the first
    // condition, an empty side would count as a copy.
    const bool sharesMuch = times.same > 0 && 10 * times.same >= std::min(times.known, times.held);
    // One earlier change is allowed for every ten equal times: with 50 equal times, 5 pass and 6
    // do not. If the cursor's own file is gone, this is not asked.
    return sharesMuch && (hasMoved || 10 * earlier <= times.same);
}

// The first part of a digest as a number. It is different for each content of a file.
std::size_t number_of(std::string_view digest) {
    std::size_t number = 0;
    // Eight hexadecimal digits fit into 32 bits. A digest that begins with 000000ff gives 255, and
    // an empty one leaves the 0 from above.
    std::from_chars(digest.data(), digest.data() + std::min<std::size_t>(digest.size(), 8), number, 16);
    return number;
}

}  // namespace

// The argument is taken by value, so its records can be moved out. They go behind those already
// here, and duplicates are not removed.
void CodexRecords::add(CodexRecords more) {
    const auto join = [](auto& records, auto& others) {
        std::ranges::move(others, std::back_inserter(records));
    };
    join(items, more.items);
    join(quests, more.quests);
    join(npcs, more.npcs);
    join(objects, more.objects);
    join(spells, more.spells);
    join(recipes, more.recipes);
    join(zoneMaps, more.zoneMaps);
}

void collect_codex_records(
    const LuaTable& codex, FileSyncCursor& cursor, CodexRecords& found, bool isCountedElsewhere) {
    // Notes the size of a table in the cursor while handing the table on. All entries count, even
    // those that a reader refuses.
    const auto entries = [&](std::string_view kind, std::uint64_t& count) -> const LuaTable& {
        const auto& table = codex.table(kind);
        count = table.size();
        return table;
    };
    const auto start = number_of(cursor.lastFileSha256);
    // This and the next two values must be worked out before the code below overwrites the
    // cursor's origin and updates its times.
    const auto areSame = are_same_recordings(codex, cursor);
    auto newest = newest_time(cursor);
    // Equal origins rule out a new start, whatever the times say. If the origins differ or one is
    // missing, the times decide.
    const bool hasBegunAnew = areSame != true && has_begun_anew(codex, newest);
    // The file now contains other recordings than before, so nobody can tell how much of them is new.
    if (areSame == false && !hasBegunAnew) newest = std::numeric_limits<std::uint64_t>::max();
    // A file without an origin empties this, so the next comparison has to rest on the times.
    cursor.origin = codex.text("origin");
    SightingsLedger npcs{.times = cursor.npcTs,
        .hashes = cursor.npcHashes,
        .cells = cursor.npcSpawnCells,
        .count = cursor.npcKills,
        .questCount = cursor.npcQKills,
        .drops = cursor.npcDrops,
        .questDrops = cursor.npcQDrops,
        .newest = newest,
        .hasBegunAnew = hasBegunAnew,
        .isCountedElsewhere = isCountedElsewhere};
    SightingsLedger objects{.times = cursor.objectTs,
        .hashes = cursor.objectHashes,
        .cells = cursor.objectSpawnCells,
        .count = cursor.objectOpens,
        .questCount = cursor.objectQOpens,
        .drops = cursor.objectDrops,
        .questDrops = cursor.objectQDrops,
        .newest = newest,
        .hasBegunAnew = hasBegunAnew,
        .isCountedElsewhere = isCountedElsewhere};

    collect_records(
        entries("items", cursor.cachedLocalItems), cursor.itemTs, cursor.itemHashes, read_item, found.items);
    collect_records(entries("quests", cursor.cachedLocalQuests),
        cursor.questTs,
        cursor.questHashes,
        read_quest,
        found.quests);
    collect_npc_records(entries("npcs", cursor.cachedLocalNpcs), npcs, start, found.npcs);
    collect_object_records(entries("objects", cursor.cachedLocalObjects), objects, start, found.objects);
    collect_records(entries("spells", cursor.cachedLocalSpells),
        cursor.spellTs,
        cursor.spellHashes,
        read_spell,
        found.spells);
    // No times or counts are kept for these two kinds, so they take the version that compares
    // hashes alone.
    collect_records(codex.table("recipes"), cursor.recipeHashes, read_recipe, found.recipes);
    collect_records(codex.table("zoneMaps"), cursor.zoneMapHashes, read_zone_map, found.zoneMaps);
}

std::uint64_t newest_time(const FileSyncCursor& cursor) {
    const auto now = unix_time_secs();
    // Stays 0 if no times are known or all of them lie in the future.
    std::uint64_t newest = 0;
    for (const auto& kind : kinds) {
        for (const auto& [key, time] : cursor.*kind.times) {
            if (time <= now) newest = std::max(newest, time);
        }
    }
    return newest;
}

std::uint64_t common_time(const LuaTable& codex, const FileSyncCursor& cursor, bool hasMoved) {
    const auto areSame = are_same_recordings(codex, cursor);
    if (areSame == false) return 0;
    const auto times = compare(codex, cursor);
    // Equal origins need no further proof. If an origin is missing, the times must show that the
    // file is a copy.
    return areSame == true || is_copy(times, hasMoved) ? times.lastSame : 0;
}

}  // namespace tallowick
