#include "cooldowns.h"

#include <algorithm>
#include <map>
#include <set>
#include <string_view>

#include "clock.h"
#include "file_stamps.h"
#include "letters.h"
#include "logout_files.h"
#include "lua_fields.h"
#include "recordings.h"
#include "sort.h"
#include "text.h"

namespace tallowick {
namespace {

constexpr std::uint64_t day = 86400, longestCooldown = 14 * day;

std::uint64_t whole(const LuaTable& table, std::string_view key) {
    return static_cast<std::uint64_t>(lua_count(table.number(key)));
}

std::string text_or(const LuaTable& table, std::string_view key, std::string_view otherwise) {
    const auto* value = table.find(key);
    return std::string(value && value->is_text() ? value->text() : otherwise);
}

// On some clients the clock had passed its highest value and started again. Companions then stored times that
// are 2^32 milliseconds too late.
std::uint64_t corrected(std::uint64_t readyAt, std::uint64_t reference) {
    constexpr std::uint64_t wrap = 4294967;
    if (readyAt <= reference + longestCooldown) return readyAt;
    const auto unwrapped = readyAt - std::min(readyAt, wrap);
    const bool fits =
        readyAt >= wrap && unwrapped <= reference + longestCooldown && unwrapped + 90 * day >= reference;
    return fits ? unwrapped : reference;
}

// Older companions do not store the group of a craft. All transmutes start with the same word: "Transmute:
// Arcanite".
std::string_view beginning_of(std::string_view name) {
    const auto end = name.find(':');
    return end == name.npos ? "" : trim(name.substr(0, end));
}

// If a cooldown was recorded while the clock was ahead, it counts as recorded now. The companion corrects it
// at the next login.
std::uint64_t since_now(std::uint64_t readyAt, std::uint64_t noted, std::uint64_t now) {
    if (noted <= now) return readyAt;
    return readyAt > noted ? now + (readyAt - noted) : std::min(readyAt, now);
}

std::optional<TradeskillCooldown> read_cooldown(
    const LuaValue& entry, std::uint64_t seen, std::uint64_t now) {
    const auto& table = entry.table();
    const auto readyAt = whole(table, "readyAt"), recordedAt = whole(table, "recordedAt");
    const auto noted = recordedAt > 0 ? recordedAt : seen;
    TradeskillCooldown cooldown{std::string(entry.key()),
        text_or(table, "name", entry.key()),
        text_or(table, "profession", "Trade Skill"),
        readyAt > 0 ? since_now(corrected(readyAt, noted), noted, now) : 0,
        std::min(whole(table, "duration"), longestCooldown),
        recordedAt};
    cooldown.group = text_or(table, "group", beginning_of(cooldown.name));
    cooldown.craft = text_or(table, "craft", "");
    return cooldown.readyAt > 0 ? std::optional(std::move(cooldown)) : std::nullopt;
}

bool is_unknown(std::string_view key, std::string_view name) {
    return trim(name).empty() || equal_ignoring_case(name, "unknown") || key.ends_with(" - Unknown");
}

// Crafts with a shared cooldown are ready at the same time. That is the latest time that was recorded for any
// of them.
void align_groups(std::vector<TradeskillCooldown>& cooldowns) {
    std::map<std::string, std::uint64_t> readyAt;
    for (const auto& cooldown : cooldowns) {
        auto& latest = readyAt[cooldown.group];
        latest = std::max(latest, cooldown.readyAt);
    }
    for (auto& cooldown : cooldowns) {
        if (!cooldown.group.empty()) cooldown.readyAt = readyAt[cooldown.group];
    }
}

// If several cooldowns have the same name, the one that ends last is kept.
void put_in_order(std::vector<TradeskillCooldown>& cooldowns) {
    std::map<std::string, TradeskillCooldown> latest;
    for (auto& cooldown : cooldowns) {
        const auto [known, isNew] = latest.try_emplace(ascii_lower(trim(cooldown.name)), std::move(cooldown));
        if (!isNew && known->second.readyAt < cooldown.readyAt) known->second = std::move(cooldown);
    }
    cooldowns.clear();
    for (auto& [name, cooldown] : latest) cooldowns.push_back(std::move(cooldown));
    align_groups(cooldowns);
    sort_by(cooldowns, [](const TradeskillCooldown& cooldown) {
        return std::pair(cooldown.readyAt, folded(cooldown.name));
    });
}

// The characters in one of the companion's files, without any correction.
std::vector<TradeskillCharacter> read_companion_cooldowns(
    std::string savedVariables, Flavor flavor, std::string_view account, std::uint64_t now) {
    const auto database = parse_recordings(std::move(savedVariables), {"characters", "game", "elsewhere"});
    std::vector<TradeskillCharacter> characters;
    if (!database) return characters;
    for (const auto& entry : recordings_of(**database, flavor).table("characters")) {
        const auto& table = entry.table();
        TradeskillCharacter character{.key = std::string(entry.key()),
            .name = text_or(table, "name", entry.key()),
            .realm = text_or(table, "realm", ""),
            .classFile = text_or(table, "class", "UNKNOWN"),
            .level = static_cast<std::uint32_t>(whole(table, "level")),
            .account = std::string(account),
            .lastSeen = whole(table, "lastSeen")};
        if (!entry.is_table() || is_unknown(character.key, character.name)) continue;
        const auto seen = character.lastSeen > 0 ? character.lastSeen : now;
        for (const auto& cooldown : table.table("cooldowns")) {
            if (auto read = cooldown.is_table() ? read_cooldown(cooldown, seen, now) : std::nullopt)
                character.cooldowns.push_back(std::move(*read));
        }
        character.guid = text_or(table, "guid", "");
        character.lastSeen = std::min(character.lastSeen, now);  // the clock may have been ahead
        characters.push_back(std::move(character));
    }
    return characters;
}

std::vector<TradeskillCharacter> characters_in(const CompanionSavedVariables& found, Flavor flavor) {
    static MadeOfFiles<std::vector<TradeskillCharacter>> known;
    return known.get(found.file, [&]() -> std::optional<std::vector<TradeskillCharacter>> {
        auto text = read_saved_variables(found.file);
        if (!text) return std::nullopt;
        return read_companion_cooldowns(std::move(*text), flavor, found.account, unix_time_secs());
    });
}

// A copied account folder contains the same characters in an old state, perhaps under a former name.
void keep_newest(std::vector<TradeskillCharacter>& characters) {
    sort_by(characters, [](const auto& character) { return std::pair(~character.lastSeen, character.key); });
    std::set<std::string> known;
    std::erase_if(characters, [&](const TradeskillCharacter& character) {
        const bool isNewKey = known.insert(character.key).second;
        const bool isNewGuid = character.guid.empty() || known.insert(character.guid).second;
        return !isNewKey || !isNewGuid;
    });
}

}  // namespace

std::vector<TradeskillCharacter> recorded_cooldowns(const WowClient& client) {
    std::vector<TradeskillCharacter> characters;
    for (const auto& found : find_companion_saved_variables(client)) {
        for (auto& character : characters_in(found, client.flavor))
            characters.push_back(std::move(character));
    }
    keep_newest(characters);
    for (auto& character : characters) put_in_order(character.cooldowns);
    sort_by(characters, [](const TradeskillCharacter& character) {
        return std::pair(character.cooldowns.empty(), folded(character.name));
    });
    return characters;
}

}  // namespace tallowick
