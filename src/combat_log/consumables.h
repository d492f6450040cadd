#pragma once

#include <algorithm>
#include <cstdint>
#include <iterator>
#include <optional>
#include <string_view>
#include <vector>

#include "games.h"

// The consumables that raiders use before and during a fight.
namespace tallowick {

// The kinds of consumables that raiders use for every fight. The others are only for some fights or moments,
// or a matter of taste.
inline constexpr std::string_view usualKinds[] = {
    "elixir", "flask", "food", "potion", "rune", "scroll", "weapon"};

// A row of `data/game/consumables.tsv`.
struct Consumable {
    // The id of its buff, or of its use if it has no buff. 0 if nobody knows it yet.
    std::uint32_t spellId = 0;
    std::string_view kind;
    std::vector<std::string_view> takes;  // the places that it takes
    std::string_view name;                // the name of the spell in English clients
    std::string_view item;  // its name at the auction house; empty if several items or none have this effect
    std::vector<std::uint32_t> itemIds;  // of all items with this effect
    bool hidesItem = false;  // its name is that of other items' spells, too, or nothing like the item's

    // Whether a log in any language tells who used it. Foods share their buffs, and oils are on the weapon.
    bool isVisible() const { return spellId != 0 || kind == "food" || kind == "weapon"; }

    bool isForOccasions() const { return std::ranges::find(usualKinds, kind) == std::end(usualKinds); }
};

// Whether one replaces the other, because both take the same place. For example, a player can only have one
// food, and potions share a cooldown.
bool exclude_each_other(const Consumable& one, const Consumable& two);

// The name under which a player can buy a consumable. Clients write "Healing Potion" for all healing potions
// and "Increased Agility" for a Grilled Squid, so these have the item's own name.
std::string_view name_of_consumable(std::optional<Game> game, std::uint32_t spellId, std::string_view name);

// Finds a consumable by its spell's id, which is the same in all languages. Only those whose id nobody knows
// yet are found by their English name. nullptr for all other spells.
const Consumable* find_consumable(
    std::optional<Game> game, std::uint32_t spellId, std::string_view name = "");

// Returns nullptr if the item is not a consumable of the game.
const Consumable* find_consumable_item(Game game, std::uint32_t itemId);

// Whether an aura's name looks like that of a flask, elixir, potion or food. This finds consumables that are
// newer than the table.
bool sounds_like_consumable(std::string_view aura);

}  // namespace tallowick
