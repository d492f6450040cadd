#include "game_tables.h"

#include <algorithm>
#include <initializer_list>
#include <span>

#include "consumables.h"
#include "table_by_game.h"
#include "text.h"

namespace tallowick {
namespace {

// These words may be anywhere in a name in lower case.
constexpr std::string_view worldBuffs[] = {
    "rallying cry of the dragonslayer",
    "warchief's blessing",
    "songflower serenade",
    "spirit of zandalar",
    "fengus' ferocity",
    "fengus' ferocious",
    "mol'dar's moxie",
    "slip'kik's savvy",
    "sayge's dark fortune",
    "boon of blackfathom",
};

constexpr std::string_view activeConsumables[] = {
    "healing potion",
    "restore mana",
    "mana potion",
    "rejuvenation potion",
    "dark rune",
    "demonic rune",
    "healthstone",
    "goblin sapper",
    "dense dynamite",
    "thorium grenade",
    "thistle tea",
    "whipper root",
};

constexpr std::string_view lifeSavers[] = {
    "healing potion", "healthstone", "protection potion", "invulnerability"};

struct Channel {
    std::int64_t ms;
    std::initializer_list<std::uint32_t> spells;
};

// Spells that are channeled for longer than the usual pause between two casts.
const Channel channels[] = {
    {8'000, {10, 6141, 8427, 10185, 10186, 10187, 27085, 42939, 42940}},  // Blizzard
    {8'000, {5740, 6219, 11677, 11678, 27212, 47819, 47820}},             // Rain of Fire
    {10'000, {16914, 17401, 17402, 27012, 48467}},                        // Hurricane
    {6'000, {1510, 14294, 14295, 27022, 58431, 58434}},                   // Volley
    {15'000, {1949, 11683, 11684, 27213, 47823}},                         // Hellfire
    {15'000, {1120, 8288, 8289, 11675, 27217, 47855}},                    // Drain Soul
    {6'000, {1316697}},                                                   // Wrack
    {5'000, {689, 699, 709, 7651, 11699, 11700, 27219, 27220, 47857}},    // Drain Life
};

struct Boss {
    std::uint32_t npc_id;
    BossPlace place;
};

// The game writes no encounter for some bosses, such as those in the open world. They get a number of their
// own.
Boss read_boss(const TableLine& line) {
    const auto npc_id = parse_whole<std::uint32_t>(line["npc"]).value_or(0);
    const auto written = parse_whole<std::uint32_t>(line["encounter"]);
    return {npc_id, {written.value_or(95'000 + npc_id % 50'000), line["zone"]}};
}

// If the game is not known, the bosses of all games are searched.
template <class Test>
std::optional<BossPlace> find_boss(std::optional<Game> game, Test is_it) {
    static const TableByGame<Boss> table("bosses.tsv", read_boss);
    for (const auto one : allGames) {
        if (game && *game != one) continue;
        const auto bosses = table.of(one);
        if (const auto boss = std::ranges::find_if(bosses, is_it); boss != bosses.end()) return boss->place;
    }
    return std::nullopt;
}

struct BossNames {
    std::initializer_list<Game> games;
    std::initializer_list<std::string_view> keywords;
    BossPlace place;
    std::uint32_t ids;  // its creatures have so many encounter ids
};

using enum Game;
const BossNames bossNames[] = {
    {{burning_crusade, era},
        {"archimonde", "kaz'rogal", "azgalor", "anetheron", "rage winterchill"},
        {91000, "Hyjal Summit"},
        900},
    {{forever}, {"corrupted ancient"}, {92000, "The Barrow Deeps"}, 900},
    {{forever}, {"mugg"}, {93001, "Krol'dok Stronghold"}, 1},
    {{forever}, {"atrexis", "grave knight"}, {93002, "City of Dalaran"}, 1},
    {{forever}, {"questioner"}, {93003, "Alcaz Prison"}, 1},
};

bool names_any(std::string_view lowerCaseName, std::span<const std::string_view> keywords) {
    return std::ranges::any_of(keywords, [&](auto keyword) { return contains(lowerCaseName, keyword); });
}

}  // namespace

SpellUse classify_spell(std::optional<Game> game, std::uint32_t spellId, std::string_view spell) {
    const bool worldBuffsWork = game != Game::forever;  // they do nothing in its raids
    if (const auto* known = find_consumable(game, spellId, spell)) {
        const auto kind = known->kind;
        if (kind == "world buff") return {.worldBuff = worldBuffsWork};
        // Nobody eats by casting the buff. A spell with its name only serves a feast.
        return {.consumable = true,
            .swallowed = kind != "food",
            .savesLives = kind == "healing" || kind == "healthstone" || kind == "protection"};
    }
    const auto name = ascii_lower(spell);
    if (name.starts_with("create ")) return {};  // making a healthstone is not using it
    if (names_any(name, worldBuffs)) return {.worldBuff = worldBuffsWork};
    return {.consumable = sounds_like_consumable(name),
        .swallowed = names_any(name, activeConsumables),
        .savesLives = names_any(name, lifeSavers)};
}

std::int64_t length_of_channel(std::uint32_t spellId) {
    for (const auto& [ms, spells] : channels) {
        if (std::ranges::find(spells, spellId) != spells.end()) return ms;
    }
    return 0;
}

std::optional<BossPlace> zone_for_boss(
    std::optional<Game> game, std::uint32_t npc_id, std::string_view name) {
    const auto known =
        find_boss(game, [&](const Boss& boss) { return npc_id != 0 && boss.npc_id == npc_id; });
    if (known) return known;
    const auto lowerCaseName = ascii_lower(name);
    for (const auto& [games, keywords, place, ids] : bossNames) {
        if (game && std::ranges::find(games, *game) == games.end()) continue;
        if (names_any(lowerCaseName, std::span(keywords.begin(), keywords.size()))) {
            return BossPlace{place.encounterId + npc_id % ids, place.zone};
        }
    }
    return std::nullopt;
}

std::string_view zone_of_encounter(Game game, std::uint32_t encounterId) {
    const auto place =
        find_boss(game, [&](const Boss& boss) { return boss.place.encounterId == encounterId; });
    return place ? place->zone : "";
}

}  // namespace tallowick
