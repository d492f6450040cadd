#include "game_tables.h"

#include <algorithm>
#include <initializer_list>
#include <span>

#include "consumables.h"
#include "text.h"

namespace tallowick {
namespace {

// Keywords are found anywhere in a lower-case name.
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
};

struct BossNames {
    std::initializer_list<std::string_view> keywords;
    BossPlace place;
    std::uint32_t ids;  // this many encounter ids, by the creature
};

const BossNames bossNames[] = {
    {{"archimonde", "kaz'rogal", "azgalor", "anetheron", "rage winterchill"}, {91000, "Hyjal Summit"}, 900},
    {{"barrow", "corrupted ancient", "shade of"}, {92000, "The Barrow Deeps"}, 900},
    {{"mugg"}, {93001, "Krol'dok Stronghold"}, 1},
    {{"atrexis", "grave knight"}, {93002, "City of Dalaran"}, 1},
    {{"questioner"}, {93003, "Alcaz Prison"}, 1},
};

bool names_any(std::string_view lowerCaseName, std::span<const std::string_view> keywords) {
    return std::ranges::any_of(keywords, [&](auto keyword) { return contains(lowerCaseName, keyword); });
}

}  // namespace

AuraOrigin classify_aura_buff(std::string_view aura) {
    const auto name = ascii_lower(aura);
    if (names_any(name, worldBuffs)) return {.worldBuff = true};
    return {.consumable = is_consumable(name)};
}

bool classify_active_consumable(std::string_view spell) {
    return names_any(ascii_lower(spell), activeConsumables);
}

std::optional<BossPlace> zone_for_boss(std::uint32_t npc_id, std::string_view name) {
    for (const auto& boss : bosses) {
        if (boss.npc_id == npc_id) return boss.place;
    }
    const auto lowerCaseName = ascii_lower(name);
    for (const auto& [keywords, place, ids] : bossNames) {
        if (names_any(lowerCaseName, std::span(keywords.begin(), keywords.size()))) {
            return BossPlace{place.encounterId + npc_id % ids, place.zone};
        }
    }
    return std::nullopt;
}

}  // namespace tallowick
