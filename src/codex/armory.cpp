/*
 * Turns the characters in a companion's Lua table into records for the server and picks out those
 * worth sending. For each character, collect_armory_characters calls build_armory_character, which
 * finds the name and realm first, then race, class and faction, and last the snapshot with its
 * lists. The collector then compares the snapshot's time with `newest` and its hash with the
 * cursor, and changes both in place, so the result of one call affects the next.
 */
#include "armory.h"

#include <algorithm>

#include "clock.h"
#include "content_hash.h"
#include "english_words.h"
#include "forever_talents.h"
#include "lua_fields.h"
#include "races_and_classes.h"
#include "sort.h"
#include "text.h"

namespace tallowick {
namespace {

// Reads the elements of a list in order. If `read` returns nothing for an element, it is left out.
template <class Record>
std::vector<Record> read_list(const LuaTable& list, std::optional<Record> (*read)(const LuaTable& entry)) {
    std::vector<const LuaValue*> entries;
    for (const auto& entry : list) entries.push_back(&entry);
    // The keys are text, so they are compared as numbers: 10 comes after 9, not before 2. A key
    // that is not a whole number counts as 0.
    sort_by(
        entries, [](const LuaValue* entry) { return parse_whole<std::uint64_t>(entry->key()).value_or(0); });
    std::vector<Record> records;
    for (const auto* entry : entries) {
        auto record = entry->is_table() ? read(entry->table()) : std::nullopt;
        if (record) records.push_back(std::move(*record));
    }
    return records;
}

// The fallback is used only if there is no number. A stored 0 stays 0, so an item with id 0 and
// itemId 5 gets 0 and is dropped.
std::int64_t whole_or(const LuaTable& table, std::string_view key, std::int64_t otherwise) {
    const auto number = table.number(key);
    return number ? to_whole(*number) : otherwise;
}

std::optional<OutgoingArmoryEquippedItem> read_equipped_item(const LuaTable& entry) {
    OutgoingArmoryEquippedItem item;
    item.slot = whole_or(entry, "slot", 0);
    item.itemId = whole_or(entry, "id", whole_or(entry, "itemId", 0));
    // A missing slot or id has become 0 by now, so this one test also refuses incomplete items.
    // Slots 1 and 19 are both accepted.
    if (item.slot < 1 || item.slot > 19 || item.itemId < 1) return std::nullopt;
    take(entry, "name", item.name);
    // The short key goes before the long one, and an item with neither gets 1. Values outside the
    // range move to its nearest end: 9 becomes 7 and -1 becomes 0.
    item.quality = std::clamp<std::int64_t>(whole_or(entry, "q", whole_or(entry, "quality", 1)), 0, 7);
    take(entry, "ilvl", item.itemLevel);
    take(entry, "rlvl", item.reqLevel);
    take(entry, "icon", item.icon);
    take(entry, "equipLoc", item.equipLoc);
    take(entry, "type", item.typeLabel);
    take(entry, "subType", item.subtypeLabel);
    take(entry, "enchantId", item.enchantId);
    take(entry, "enchantText", item.enchantText);
    take(entry, "lines", item.tooltipLines);
    // This must stay after the labels are read, or the calls above could write over the English
    // words. The two numbers are not kept in the record.
    put_in_english(item, whole_or(entry, "cls", 0), whole_or(entry, "sub", 0));
    return item;
}

std::optional<OutgoingArmoryTalentTree> read_talent_tree(const LuaTable& entry) {
    OutgoingArmoryTalentTree tree;
    take(entry, "name", tree.name);
    if (tree.name.empty()) return std::nullopt;
    take(entry, "points", tree.points);
    take(entry, "icon", tree.icon);
    for (const auto& talent : entry.table("ranks")) {
        const auto rank = lua_count(talent.number());
        // Talents without points are left out, so a missing key means rank 0.
        if (rank > 0) tree.ranks.emplace(talent.key(), rank);
    }
    return tree;
}

// Reads a profession with its recipes. Returns nothing if it has no name.
template <class Record>
std::optional<Record> read_named(const LuaTable& entry) {
    // Serves both professions and recipe items; a Record needs a text member called name.
    auto record = read_fields<Record>(entry);
    return record.name.empty() ? std::nullopt : std::optional(std::move(record));
}

std::optional<OutgoingArmoryReputation> read_reputation(const LuaTable& entry) {
    constexpr std::int64_t neutral = 4;
    OutgoingArmoryReputation reputation;
    take(entry, "name", reputation.name);
    reputation.standingId = whole_or(entry, "standingId", neutral);
    reputation.barMin = whole_or(entry, "barMin", 0);
    reputation.barMax = whole_or(entry, "barMax", 0);
    reputation.barValue = whole_or(entry, "barValue", 0);
    return reputation.name.empty() ? std::nullopt : std::optional(std::move(reputation));
}

bool is_unknown(std::string_view text) { return equal_ignoring_case(text, "unknown"); }

// The first of these texts that is not missing.
std::optional<std::string> first_text(std::initializer_list<std::string_view> texts) {
    for (const auto text : texts) {
        if (auto found = lua_trimmed_string(text)) return found;
    }
    return std::nullopt;
}

// The class in English. If the client's name for it is translated, the game's internal word for the class is
// used, if there is one.
std::optional<std::string> class_of(const LuaTable& entry, const LuaTable& armory) {
    const auto names = {armory.text("className"), armory.text("classFile"), entry.text("class")};
    for (const auto name : names) {
        // A known name later in the list beats an unknown one before it. With a translated
        // className and a classFile that find_class knows, the second round returns the English
        // name.
        if (const auto known = find_class(name); !known.empty()) return std::string(known);
    }
    auto told = first_text(names);
    // A class that find_class does not know is still passed on as it was told, unless the text is
    // just "unknown".
    return told && is_unknown(*told) ? std::nullopt : told;
}

// The race in English. If the game shows a translated name, the game's internal word is used.
std::optional<std::string> race_of(const LuaTable& entry, const LuaTable& armory) {
    const auto shown = lua_trimmed_string(armory.text("raceName"));
    if (!shown) return lua_trimmed_string(entry.text("race"));
    // The lookup uses the internal word, not the shown name, because only the shown name may be
    // translated. If the word is not in the list, the shown name is kept.
    const auto* known = find_race(entry.text("race"));
    return known ? std::string(known->name) : shown;
}

// Some races can belong to both factions, so they do not tell it.
std::optional<std::string> faction_of(std::string_view name) {
    const auto* race = find_race(name);
    return race && race->side != "both" ? std::optional<std::string>(race->side) : std::nullopt;
}

// The character's name and realm, from the snapshot, from the record around it, or from its key "<realm> -
// <name>".
bool identify(
    const LuaValue& character, const std::optional<std::string>& syncRealm, OutgoingArmoryCharacter& found) {
    constexpr std::string_view between = " - ";
    const auto& entry = character.table();
    const auto& armory = entry.table("armory");
    const auto key = character.key();
    // Only the first separator counts: "A - B - C" gives the realm "A" and the name "B - C".
    const auto end = key.find(between);
    const bool hasRealm = end != key.npos;
    const auto name = first_text(
        {armory.text("name"), entry.text("name"), hasRealm ? key.substr(end + between.size()) : ""});
    auto realm = first_text({armory.text("realm"), entry.text("realm")});
    if (!realm && hasRealm) realm = trim(key.substr(0, end));
    found.name = name.value_or("");
    // `syncRealm` is asked only after both records and the key, and "Forever" only if that is
    // missing too. An empty `syncRealm` is not replaced, so the character is then refused below.
    found.realm = realm ? *realm : syncRealm.value_or("Forever");
    return !found.name.empty() && !is_unknown(found.name) && !found.realm.empty() && !is_unknown(found.realm);
}

void take_snapshot(const LuaTable& armory, OutgoingArmoryCharacter& character) {
    character.equipment = read_list(armory.table("equipment"), read_equipped_item);
    // Puts the items in the same order however the file lists them. Items with equal slots keep
    // their order.
    std::ranges::stable_sort(character.equipment, {}, &OutgoingArmoryEquippedItem::slot);
    const auto& talents = armory.table("talents");
    take(talents, "specName", character.talents.specName);
    take(talents, "summary", character.talents.summary);
    character.talents.trees = read_list(talents.table("trees"), read_talent_tree);
    // Needs the trees from the line before and the class, so className must be set before
    // take_snapshot is called.
    place_in_trees(talents.table("trees"), character.className.value_or(""), character.talents);
    character.stats = read_fields<OutgoingArmoryStats>(armory.table("stats"));
    character.professions = read_list(armory.table("professions"), read_named<OutgoingArmoryProfession>);
    character.reputations = read_list(armory.table("reputations"), read_reputation);
    character.pvp = read_fields<OutgoingArmoryPvpSummary>(armory.table("pvp"));
    for (const auto& entry : armory.table("recipes")) {
        OutgoingArmoryRecipeBook book;
        take(entry.table(), "skill", book.skill);
        take(entry.table(), "updatedAt", book.updatedAt);
        book.items = read_list(entry.table().table("items"), read_named<OutgoingArmoryRecipeItem>);
        // A book without a single named recipe is dropped, so each book in the map has at least
        // one item.
        if (!book.items.empty()) character.recipes.emplace(entry.key(), std::move(book));
    }
}

// When the snapshot was taken. A time in the future comes from a wrong clock.
std::uint64_t snapshot_time(const LuaValue& character, std::uint64_t now) {
    const auto recorded = character.table().table("armory").number("updatedAt");
    // With now at 1000, a recorded 5000 becomes 1000 and a recorded 900 stays.
    return std::min(static_cast<std::uint64_t>(lua_count(recorded)), now);
}

bool has_another_account(const FileSyncCursor& cursor, const std::string& key, const std::string& hash) {
    return std::ranges::any_of(cursor.armoryHashesOfOthers, [&](const auto& account) {
        // The other account must have the same hash under the same key; an older state of the
        // character there does not count.
        const auto known = account.second.find(key);
        return known != account.second.end() && known->second == hash;
    });
}

}  // namespace

std::optional<OutgoingArmoryCharacter> build_armory_character(
    const LuaValue& character, const std::optional<std::string>& syncRealm) {
    OutgoingArmoryCharacter found;
    if (!character.is_table() || !identify(character, syncRealm, found)) return std::nullopt;
    const auto& entry = character.table();
    const auto& armory = entry.table("armory");
    take(armory, "level", found.level);
    // The level around the snapshot is only a substitute. Whichever is used, a level below 1 is
    // treated as not known.
    if (!found.level) take(entry, "level", found.level);
    if (found.level && *found.level < 1) found.level.reset();
    found.race = race_of(entry, armory);
    found.className = class_of(entry, armory);
    take(armory, "faction", found.faction);
    // Uses the race found above, so the race must be read first. A faction in the snapshot goes
    // before this guess.
    if (!found.faction) found.faction = faction_of(found.race.value_or(""));
    take(armory, "guild", found.guildName);
    take(armory, "title", found.title);
    take_snapshot(armory, found);
    return found;
}

void collect_armory_characters(const LuaTable& characters, const std::optional<std::string>& syncRealm,
    const std::function<bool(const LuaTable& character)>& are_ours, FileSyncCursor& cursor,
    KnownTimes& newest, std::vector<OutgoingArmoryCharacter>& found) {
    const auto now = unix_time_secs();
    for (const auto& entry : characters) {
        if (!are_ours(entry.table())) continue;
        auto character = build_armory_character(entry, syncRealm);
        if (!character) continue;
        const std::string key(entry.key());
        const auto time = snapshot_time(entry, now);
        // A new key starts at 0, so its first snapshot is accepted. A stored time later than now
        // is not trusted: with now at 1000, a snapshot from 900 is skipped if 950 is stored, but
        // replaces a stored 5000.
        auto& newestTime = newest[key];
        // Copied settings and restored backups contain old states of characters.
        if (time < newestTime && newestTime <= now) continue;
        // Set before the hash is compared, so that even an unchanged snapshot keeps older copies
        // from other files out.
        newestTime = time;
        // Taken while recordedAt is still empty. If the time were set first, a new snapshot of an
        // unchanged character could look like a change.
        auto hash = content_hash(*character);
        auto& known = cursor.armoryCharHashes[key];
        if (known == hash) continue;
        // The server has this state already, but from another account.
        if (!has_another_account(cursor, key, hash)) character->recordedAt = known_time(time);
        // From here on this state counts as known, and another call with the same cursor will not
        // add it again. The hash is moved away, so this must follow the check of the other
        // accounts.
        known = std::move(hash);
        found.push_back(std::move(*character));
    }
}

}  // namespace tallowick
