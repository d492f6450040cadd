#include "consumables.h"

#include <algorithm>

#include "text.h"

namespace tallowick {
namespace {

// Found anywhere in a lower-case name; the blank at the end of some is part of them.
constexpr std::string_view consumable_keywords[] = {
    "supreme power",
    "distilled wisdom",
    "chromatic resistance",
    "flask of",
    "elixir of ",
    "shadow power",
    "arcane elixir",
    "greater firepower",
    "fire power",
    "frost power",
    "greater agility",
    "mageblood",
    "major spellblasting potion",
    "potion of elemental purging",
    "destruction potion",
    "haste potion",
    "potion of speed",
    "potion of wild magic",
    "protection potion",
    "mighty rage",
    "great rage",
    "free action",
    "living action",
    "invulnerability",
    "firewater",
    "juju ",
    "well fed",
    "blessed sunfruit",
    "increased intellect",
    "increased stamina",
    "smoked desert",
    "tuber surprise",
    "nightfin",
    "cerebral cortex",
    "gizzard gum",
    "roids",
    "lung juice",
    "ground scorpok",
    "wizard oil",
    "mana oil",
    "sharpening stone",
    "weightstone",
};
constexpr std::string_view mere_fun[] = {"xp boost", "noggenfogger"};

constexpr std::pair<std::string_view, std::string_view> items[] = {
    {"supreme power", "Flask of Supreme Power"},
    {"distilled wisdom", "Flask of Distilled Wisdom"},
    {"shadow power", "Elixir of Shadow Power"},
    {"greater arcane elixir", "Greater Arcane Elixir"},
    {"mongoose", "Elixir of the Mongoose"},
    {"spellblasting", "Major Spellblasting Potion"},
    {"elemental purging", "Potion of Elemental Purging"},
    {"wizard oil", "Wizard Oil"},
    {"firepower", "Elixir of Greater Firepower"},
    {"giants", "Elixir of Giants"},
    {"firewater", "Winterfall Firewater"},
    {"mighty rage", "Mighty Rage Potion"},
    {"destruction potion", "Destruction Potion"},
    {"haste potion", "Haste Potion"},
};

struct Preparation {
    std::uint32_t spellId;
    std::string_view name;
};

constexpr Preparation preparations[] = {
    {17626, "Flask of the Titans"},
    {17627, "Distilled Wisdom"},
    {17628, "Supreme Power"},
    {17629, "Chromatic Resistance"},
    {11390, "Arcane Elixir"},
    {11405, "Elixir of the Giants"},
    {11474, "Shadow Power"},
    {17038, "Winterfall Firewater"},
    {17537, "Elixir of Brute Force"},
    {17538, "Elixir of the Mongoose"},
    {17539, "Greater Arcane Elixir"},
    {26276, "Greater Firepower"},
    {16323, "Juju Power"},
    {16329, "Juju Might"},
    {24799, "Well Fed"},
    {28518, "Flask of Fortification"},
    {28519, "Flask of Mighty Restoration"},
    {28520, "Flask of Relentless Assault"},
    {28521, "Flask of Blinding Light"},
    {28540, "Flask of Pure Death"},
    {15366, "Songflower Serenade"},
    {16609, "Warchief's Blessing"},
    {22817, "Fengus' Ferocity"},
    {22818, "Mol'dar's Moxie"},
    {22820, "Slip'kik's Savvy"},
    {22888, "Rallying Cry of the Dragonslayer"},
    {23768, "Sayge's Dark Fortune of Damage"},
    {24425, "Spirit of Zandalar"},
};

}  // namespace

bool is_consumable(std::string_view aura) {
    const auto name = ascii_lower(trim(aura));
    const auto names = [&](std::string_view keyword) { return contains(name, keyword); };
    return std::ranges::any_of(consumable_keywords, names) && std::ranges::none_of(mere_fun, names);
}

std::optional<std::string> consumable_display_name(std::string_view aura) {
    const auto name = ascii_lower(aura);
    for (const auto& [keyword, item] : items) {
        if (contains(name, keyword)) return std::string(item);
    }
    return std::nullopt;
}

std::string_view name_of_preparation(std::uint32_t spellId) {
    const auto known = std::ranges::find(preparations, spellId, &Preparation::spellId);
    return known == std::end(preparations) ? "" : known->name;
}

}  // namespace tallowick
