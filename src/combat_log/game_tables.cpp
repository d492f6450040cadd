#include "game_tables.h"

#include <algorithm>
#include <initializer_list>
#include <span>

#include "consumables.h"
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
    {5'000, {689, 699, 709, 7651, 11699, 11700, 27219, 27220, 47857}},    // Drain Life
};

struct Boss {
    std::uint32_t npc_id;
    BossPlace place;
};

constexpr Boss bosses[] = {
    {1853, {450, "Scholomance"}},
    {9019, {228, "Blackrock Depths"}},
    {10184, {1084, "Onyxia's Lair"}},
    {10363, {284, "Blackrock Spire"}},
    {10440, {456, "Stratholme"}},
    {10813, {448, "Stratholme"}},
    {11501, {368, "Dire Maul"}},
    {11502, {672, "Molten Core"}},
    {11583, {617, "Blackwing Lair"}},
    {11982, {664, "Molten Core"}},
    {12056, {668, "Molten Core"}},
    {12435, {610, "Blackwing Lair"}},
    {13020, {611, "Blackwing Lair"}},
    {14834, {793, "Zul'Gurub"}},
    {15339, {723, "Ruins of Ahn'Qiraj"}},
    {15727, {717, "Temple of Ahn'Qiraj"}},
    {15990, {1114, "Naxxramas"}},
    {16011, {1115, "Naxxramas"}},
    {16028, {1118, "Naxxramas"}},
    {250657, {90001, "Ruins of Lordaeron"}},
    // Bosses in the open world. The game does not write their names when a fight starts.
    {6109, {101109, "Azshara"}},
    {12397, {107397, "Blasted Lands"}},
    {14887, {109887, ""}},
    {14888, {109888, ""}},
    {14889, {109889, ""}},
    {14890, {109890, ""}},
    {17711, {112711, "Shadowmoon Valley"}},
    {18728, {113728, "Hellfire Peninsula"}},
    {72057, {117057, "Timeless Isle"}},
};

struct BossNames {
    std::initializer_list<Game> games;
    std::initializer_list<std::string_view> keywords;
    BossPlace place;
    std::uint32_t ids;  // its creatures have so many encounter ids
};

using enum Game;
const BossNames bossNames[] = {
    {{burning_crusade, era, forever},
        {"archimonde", "kaz'rogal", "azgalor", "anetheron", "rage winterchill"},
        {91000, "Hyjal Summit"},
        900},
    {{forever}, {"barrow", "corrupted ancient", "shade of"}, {92000, "The Barrow Deeps"}, 900},
    {{forever}, {"mugg"}, {93001, "Krol'dok Stronghold"}, 1},
    {{forever}, {"atrexis", "grave knight"}, {93002, "City of Dalaran"}, 1},
    {{forever}, {"questioner"}, {93003, "Alcaz Prison"}, 1},
};

bool names_any(std::string_view lowerCaseName, std::span<const std::string_view> keywords) {
    return std::ranges::any_of(keywords, [&](auto keyword) { return contains(lowerCaseName, keyword); });
}

}  // namespace

SpellUse classify_spell(std::optional<Game> game, std::uint32_t spellId, std::string_view spell) {
    using enum Consumable::Kind;
    if (const auto* known = find_consumable(game, spellId)) {
        if (known->kind == worldBuff) return {.worldBuff = true};
        const bool savesLives = known->kind == healing || known->kind == protection;
        return {.consumable = true, .swallowed = true, .savesLives = savesLives};
    }
    const auto name = ascii_lower(spell);
    if (name.starts_with("create ")) return {};  // making a healthstone is not using it
    if (names_any(name, worldBuffs)) return {.worldBuff = true};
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
    for (const auto& boss : bosses) {
        if (boss.npc_id == npc_id) return boss.place;
    }
    const auto lowerCaseName = ascii_lower(name);
    for (const auto& [games, keywords, place, ids] : bossNames) {
        if (game && std::ranges::find(games, *game) == games.end()) continue;
        if (names_any(lowerCaseName, std::span(keywords.begin(), keywords.size()))) {
            return BossPlace{place.encounterId + npc_id % ids, place.zone};
        }
    }
    return std::nullopt;
}

}  // namespace tallowick
