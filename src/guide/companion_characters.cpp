/*
 * Turns the Lua tables that the companion addon saves into character records for the guide. One
 * path parses the text of a single file. The class applies it to the files of all accounts of a
 * client, merges the results so that a character key occurs once, and sorts them. The finished
 * list stays in the object together with the stamps of the files and folders it came from, and is
 * handed out again until one of these changes or while no file was caught half written. Missing or
 * negative counts and empty texts become empty optionals on the way, and each reader then chooses
 * its own default.
 */
#include "companion_characters.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "client_folders.h"
#include "flavors.h"
#include "letters.h"
#include "logout_files.h"
#include "lua.h"
#include "playable.h"
#include "quest_ids.h"
#include "races_and_classes.h"
#include "recordings.h"
#include "route.h"
#include "sort.h"
#include "text.h"
#include "zone_names.h"

namespace tallowick {
namespace {

// The guide's word for a race, such as "nightelf". Empty if the guide does not know the race.
std::optional<std::string> normalize_race_key(std::string_view name) {
    const auto* race = find_race(name);
    const auto key = race ? ascii_lower(replace_all(race->name, " ", "")) : "";
    return is_playable_race(key) ? std::optional(key) : std::nullopt;
}

std::optional<std::string> filled(std::string_view text) {
    return text.empty() ? std::nullopt : std::optional<std::string>(text);
}

// A negative number counts as missing. Without this check the cast to an unsigned type would turn
// -1 into an enormous count.
std::optional<std::uint64_t> count_of(std::optional<double> number) {
    if (!number || *number < 0) return std::nullopt;
    return static_cast<std::uint64_t>(to_whole(*number));
}

std::uint32_t level_of(std::optional<double> number) {
    // The limit is applied before the number is narrowed: 4294967296 becomes 4294967295 here,
    // while a plain cast would give 0.
    constexpr std::uint64_t most = std::numeric_limits<std::uint32_t>::max();
    return static_cast<std::uint32_t>(std::min(count_of(number).value_or(0), most));
}

// A text that is no whole number gives 0, so one broken piece does not stop the rest of a list
// from being read.
std::uint32_t quest_id(std::string_view digits) {
    return parse_whole<std::uint32_t>(trim(digits)).value_or(0);
}

// The list of quests is one text. In older files it is a table of ids, which are either its values or its
// keys with the value true.
std::vector<std::uint32_t> completed_quests(const LuaTable& quests) {
    std::vector<std::uint32_t> ids;
    const auto* list = quests.find("completedCsv");
    if (list && list->is_text()) {
        for (const auto piece : split(list->text(), ',')) ids.push_back(quest_id(piece));
    } else {
        // Both older forms are told apart entry by entry. [123] = true and [123] = 1 give quest
        // 123 from the key, while [1] = 456 gives quest 456 from the value. A value of 1 is
        // therefore read as a mark, not as the id of quest 1.
        for (const auto& entry : quests.table("completed")) {
            const auto number = entry.number().value_or(0);
            if (entry.boolean() == true || number == 1) ids.push_back(quest_id(entry.key()));
            if (number > 1) ids.push_back(level_of(number));
        }
    }
    return sorted_quest_ids(std::move(ids));
}

std::vector<GuideActiveQuestLive> active_quests(const LuaTable& quests) {
    std::vector<GuideActiveQuestLive> active;
    for (const auto& entry : quests.table("active")) {
        const auto id = parse_whole<std::uint32_t>(entry.key());
        // An entry is either a table with details or a plain boolean that says whether the quest
        // is complete. The value false still means an active quest. Keys that are no ids and
        // values of other types are skipped.
        if (!id || (!entry.is_table() && !entry.boolean())) continue;
        const auto complete = entry.is_table() ? entry.table().boolean("complete") : entry.boolean();
        auto& quest = active.emplace_back(*id, complete.value_or(false), filled(entry.table().text("text")));
        for (const auto& item : entry.table().table("items"))
            quest.items.emplace(item.key(), count_of(item.number()).value_or(0));
    }
    // Lua promises no order for the entries of a table, so sorting by id keeps equal quest logs
    // equal.
    std::ranges::stable_sort(active, {}, &GuideActiveQuestLive::questId);
    return active;
}

// The guide's own name for the zone, found by the number of the zone's map: the game writes zones in the
// player's language.
std::optional<std::string> zone_of(const LuaTable& character) {
    // A missing map number is looked up as 0. If the number has no name, the zone's text from the
    // game is used, and if that is empty, there is no zone.
    const auto* name = english_zone_name(to_whole(character.number("mapId").value_or(0)));
    return name ? *name : filled(character.text("zone"));
}

GuideCompanionLive read_live(const LuaValue& entry) {
    const auto& character = entry.table();
    const auto* name = character.find("name");
    const auto* race = character.find("raceKey");
    const auto* playedClass = character.find("class");
    GuideCompanionLive live;
    live.charKey = entry.key();
    // The entry's key stands in if the name is missing or is not a text.
    live.name = trim(name && name->is_text() ? name->text() : entry.key());
    live.realm = trim(character.text("realm"));
    live.classFile = playedClass && playedClass->is_text() ? playedClass->text() : "UNKNOWN";
    // If "raceKey" exists, it alone decides. The "race" text is not tried after it, even if the
    // guide does not know the key, and then only serves as the name of the unknown race.
    live.raceKey = normalize_race_key(race ? race->text() : character.text("race"));
    if (!live.raceKey) live.unknownRace = filled(trim(character.text("race")));
    const auto faction = ascii_lower(character.text("faction"));
    // Other words than the two factions leave the field unset, so that later code can tell "not
    // known" from a side.
    if (faction == horde || faction == alliance) live.faction = faction;
    live.level = level_of(character.number("level"));
    live.xp = count_of(character.number("xp"));
    live.xpMax = count_of(character.number("xpMax"));
    live.zone = zone_of(character);
    live.subZone = filled(character.text("subZone"));
    live.x = character.number("x");
    live.y = character.number("y");
    live.lastSeen = count_of(character.number("lastSeen")).value_or(0);
    live.bindLocation = filled(trim(character.text("bindLocation")));
    live.completedQuestIds = completed_quests(character.table("quests"));
    live.activeQuests = active_quests(character.table("quests"));
    return live;
}

std::optional<GuideRouteSettings> read_settings(const LuaTable& table) {
    GuideRouteSettings settings{std::string(table.text("race")),
        std::string(table.text("class")),
        std::string(table.text("start")),
        std::string(table.text("spec"))};
    // A specialization alone does not count as a choice of route, as it has a meaning only
    // together with a class.
    if (settings.race.empty() && settings.class_.empty() && settings.start.empty()) return std::nullopt;
    if (!settings.class_.empty()) settings.spec = normalize_spec_key(settings.class_, settings.spec);
    return settings;
}

// An older companion changes marks without their times. These then belong to an earlier state of the record.
std::optional<MarkTimes> read_mark_times(const LuaTable& guide) {
    const auto& table = guide.table("markTimes");
    // The times are valid only for the state they were written with. If "at" is 100 but the marks
    // changed at 150, the last change came without times, and all of them are dropped.
    if (table.empty() || table.number("at") != guide.number("updatedAt")) return std::nullopt;
    MarkTimes times{count_of(table.number("others")).value_or(0), {}};
    for (const auto& step : table.table("steps"))
        times.steps.emplace(step.key(), count_of(step.number()).value_or(0));
    return times;
}

// Reads the data that belong to one leveling pack.
void read_marks(const LuaTable& guide, CompanionGuideCharacter& character) {
    // Touches nothing but the guide's data, so the same function reads the active pack and those
    // in "otherPacks". The latter keep an empty `live` and no settings.
    character.updatedAt = count_of(guide.number("updatedAt")).value_or(0);
    character.loadedFrom = count_of(guide.number("lastDesktopSyncAt")).value_or(0);
    character.packId = filled(guide.text("pack"));
    character.likeness = guide.text("likeness");
    character.edition = guide.text("edition");
    character.chosen = filled(guide.text("chosen"));
    character.markTimes = read_mark_times(guide);
    for (const auto& step : guide.table("progress")) {
        // Words that are no known status are left out, so later code finds only members of
        // stepStatuses here.
        if (is_among(stepStatuses, step.text())) character.progress.emplace(step.key(), step.text());
    }
    for (const auto& step : guide.table("keptOpen")) {
        if (step.boolean() == true) character.keptOpen.emplace(step.key());
    }
    for (const auto& step : guide.table("stepNotes")) {
        // Trimmed before it is shortened, so that leading blanks do not use up the permitted
        // length. A note of blanks alone is dropped.
        const auto note = first_characters(trim(step.text()), longestNote);
        if (!note.empty()) character.stepNotes.emplace(step.key(), note);
    }
}

CompanionGuideCharacter read_character(const LuaValue& entry) {
    const auto& guide = entry.table().table("guide");
    CompanionGuideCharacter character{
        read_live(entry), read_settings(guide.table("settings")), count_of(guide.number("settingsAt"))};
    character.guid = filled(entry.table().text("guid"));
    character.since = count_of(entry.table().number("since")).value_or(0);
    read_marks(guide, character);
    for (const auto& pack : guide.table("otherPacks"))
        read_marks(pack.table(), character.inOtherPacks.emplace_back());
    return character;
}

// The folders in which the game may create a new file of a client: the accounts' folders and the folders in
// them.
std::vector<fs::path> folders_of_accounts(const WowClient& client) {
    std::vector<fs::path> folders;
    folders.push_back(accounts_folder(client));
    for (const auto& account : account_folders(client)) {
        folders.push_back(account);
        for (const auto& inside : entries_of(account)) {
            std::error_code error;
            // With the error code, an entry that cannot be examined is passed over instead of
            // ending the whole reading with an exception.
            if (inside.is_directory(error)) folders.push_back(inside);
        }
    }
    return folders;
}

// The same character can occur in the files of several accounts. The record seen last wins, and at
// equal times the one merged later. The winner keeps the place of the first.
void merge(std::vector<CompanionGuideCharacter>& all, std::vector<CompanionGuideCharacter> more) {
    for (auto& character : more) {
        const auto known = std::ranges::find(
            all, character.live.charKey, [](const auto& it) -> const auto& { return it.live.charKey; });
        if (known == all.end()) {
            all.push_back(std::move(character));
        } else if (character.live.lastSeen >= known->live.lastSeen) {
            *known = std::move(character);
        }
    }
}

// A file that breaks off stays as it is if its account is no longer played. It is left out: the marks at its
// end are missing, and would count as taken back.
std::optional<std::vector<CompanionGuideCharacter>> read_characters(
    const fs::path& file, Flavor flavor, bool& isWriting) {
    // Two failures are kept apart: a file that gives no text sets isWriting, so the next call
    // tries again, while a text that breaks off gives an empty list. The flag is joined with |= so
    // that a later readable file does not clear it.
    auto text = read_saved_variables(file);
    isWriting |= !text;
    if (!text) return std::nullopt;
    return is_whole(*text) ? read_companion_characters(std::move(*text), flavor)
                           : std::vector<CompanionGuideCharacter>();
}

}  // namespace

std::vector<CompanionGuideCharacter> read_companion_characters(std::string savedVariables, Flavor flavor) {
    const auto database = parse_recordings(std::move(savedVariables), {"characters", "game", "elsewhere"});
    std::vector<CompanionGuideCharacter> characters;
    if (!database) return characters;
    for (const auto& entry : recordings_of(**database, flavor).table("characters")) {
        if (!entry.is_table() || entry.key().ends_with(" - Unknown")) continue;
        // The name is checked after reading, because only then has it been trimmed and replaced by
        // the key where it was missing.
        auto character = read_character(entry);
        const auto& name = character.live.name;
        if (!name.empty() && !equal_ignoring_case(name, "unknown"))
            characters.push_back(std::move(character));
    }
    return characters;
}

CompanionCharacters::List CompanionCharacters::read_companion_guide_live(const WowClient& client) {
    const bool known = characters_ && client_ == client.addonsPath;
    // Unchanged stamps are not enough if a file could not be read the last time: its characters
    // are still missing from the list.
    if (known && !isWriting_ && stamps_.unchanged()) return characters_;

    isWriting_ = false;
    stamps_ = {};
    // The folders are stamped along with the files, as a file that the game creates later has no
    // stamp of its own yet.
    for (auto& folder : folders_of_accounts(client)) stamps_.add(std::move(folder));
    std::vector<CompanionGuideCharacter> characters;
    for (const auto& found : find_companion_saved_variables(client)) {
        stamps_.add(found.file);
        merge(characters,
            files_.get(found.file, [&] { return read_characters(found.file, client.flavor, isWriting_); }));
    }
    // All races of WoW Forever can follow the guide. If the guide does not know a new race yet, its players
    // choose their route themselves.
    for (auto& character : characters) {
        // infer_settings gives up on a character with an unknown race. Once this is cleared, it
        // can still offer the class.
        if (traits_of(client.flavor).game == Game::forever) character.live.unknownRace.reset();
    }
    // Inverting the unsigned time turns the order round: ~200 is smaller than ~100, so the
    // character seen at 200 comes first. Equal times are ordered by name without a second
    // comparison function.
    sort_by(characters,
        [](const CompanionGuideCharacter& it) { return std::pair(~it.live.lastSeen, folded(it.live.name)); });
    client_ = client.addonsPath;
    // A new list replaces the old one instead of changing it, so whoever still holds the former
    // list can go on reading it.
    characters_ = std::make_shared<const std::vector<CompanionGuideCharacter>>(std::move(characters));
    return characters_;
}

const CompanionGuideCharacter* find_seen(
    const CompanionCharacters::List& seen, const GuideCharacterRecord& character) {
    // `seen` must hold a list. A record without a key matches nobody, and the returned pointer is
    // valid only as long as that list lives.
    for (const auto& one : *seen) {
        if (character.charKey == one.live.charKey) return &one;
    }
    return nullptr;
}

}  // namespace tallowick
