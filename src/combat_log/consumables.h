#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

#include "games.h"

// What raiders prepare with, and what they swallow in a fight.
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

    std::uint32_t spellId = 0;  // of its buff, or of its use where it leaves none
    Kind kind = Kind::other;
    std::string_view name;   // that a client in English writes for the spell
    std::string_view item;   // as the auction house calls it; empty where many give the buff, or none
    bool hidesItem = false;  // its name is that of other items' spells, too, or nothing like the item's

    // Whether one takes it for a certain fight or moment, and not before each.
    bool isForOccasions() const {
        return kind == Kind::healing || kind == Kind::protection || kind == Kind::utility;
    }
};

// Whether nobody has both at a time.
bool exclude_each_other(Game game, const Consumable& one, const Consumable& two);

// What to call a consumable that a client calls by this name, so that one can buy it. All healing potions are
// called "Healing Potion", and a Grilled Squid "Increased Agility": then it is the item's own name.
std::string_view name_of_consumable(std::optional<Game> game, std::uint32_t spellId, std::string_view name);

// Clients of every language know a spell by its id; nullptr for any other spell.
const Consumable* find_consumable(std::optional<Game> game, std::uint32_t spellId);

// Whether an aura is called as the game calls those of flasks, elixirs, potions and food. For what is newer
// than the table.
bool sounds_like_consumable(std::string_view aura);

}  // namespace tallowick
