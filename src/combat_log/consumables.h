#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

#include "games.h"

// The consumables that raiders use before and during a fight.
namespace tallowick {

struct Consumable {
    enum class Kind {
        healing,
        protection,
        utility,
        flask,
        battleElixir,
        guardianElixir,
        food,
        worldBuff,
        other
    };

    std::uint32_t spellId = 0;  // the id of its buff, or of its use if it has no buff
    Kind kind = Kind::other;
    std::string_view name;   // the name of the spell in English clients
    std::string_view item;   // its name at the auction house; empty if several items or none have this effect
    bool hidesItem = false;  // its name is that of other items' spells, too, or nothing like the item's

    // Whether it is only used for some fights or at some moments, and not before each fight.
    bool isForOccasions() const {
        return kind == Kind::healing || kind == Kind::protection || kind == Kind::utility;
    }
};

// Whether a player can only have one of the two at a time.
bool exclude_each_other(Game game, const Consumable& one, const Consumable& two);

// The name under which a player can buy a consumable. Clients write "Healing Potion" for all healing potions
// and "Increased Agility" for a Grilled Squid, so these have the item's own name.
std::string_view name_of_consumable(std::optional<Game> game, std::uint32_t spellId, std::string_view name);

// Finds a consumable by its spell's id, which is the same in all languages. nullptr for all other spells.
const Consumable* find_consumable(std::optional<Game> game, std::uint32_t spellId);

// Whether an aura's name looks like that of a flask, elixir, potion or food. This finds consumables that are
// newer than the table.
bool sounds_like_consumable(std::string_view aura);

}  // namespace tallowick
