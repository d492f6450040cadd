#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

#include "games.h"

// What belongs on a raider's gear, by game.
namespace tallowick {

struct EnchantedSlot {
    std::size_t place;  // in the gear that Warcraft Logs lists
    std::string name;
};

// Where everybody can have an enchant, whatever he wears there.
std::vector<EnchantedSlot> enchanted_slots(Game game);

// The best thing to put on a weapon for a "caster", a "healer" or a "melee". Empty where the game has none.
std::string weapon_coating_for(Game game, std::string_view role);

}  // namespace tallowick
