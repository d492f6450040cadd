/*
 * Recognizes consumables by pieces of an aura's name, and separately finds the item that gives the
 * aura. Both look for lower-case keywords in the lowered name, so the keywords in the tables must
 * be written in lower case. The two tables are independent: "wizard oil" leads to an item, but is
 * no keyword of `is_consumable`.
 */
#include "consumables.h"

#include <algorithm>

#include "text.h"

namespace tallowick {
namespace {

// One match anywhere in the name is enough, so the order doesn't matter here.
constexpr std::string_view consumable_keywords[] = {
    "supreme power",
    "distilled wisdom",
    "flask of",
    "shadow power",
    "greater arcane elixir",
    "arcane elixir",
    "greater firepower",
    "fire power",
    "frost power",
    "elixir of the mongoose",
    "elixir of giants",
    "elixir of brute force",
    "greater agility",
    "mageblood",
    "major spellblasting potion",
    "potion of elemental purging",
    "destruction potion",
    "haste potion",
    "potion of speed",
    "potion of wild magic",
    "mighty rage",
    "winterfall firewater",
    "juju power",
    "juju might",
    "well fed",
    "blessed sunfruit",
    "increased intellect",
    "cerebral cortex",
    "gizzard gum",
    "roids",
    "ground scorpok",
};
// These win over the keywords above: a name that contains one of them is never a consumable.
constexpr std::string_view mere_fun[] = {"xp boost", "noggenfogger"};

// The first match wins, so a narrower keyword must stand before a broader one. "Greater Firepower"
// contains "firepower" and gives "Elixir of Greater Firepower".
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

}  // namespace tallowick
