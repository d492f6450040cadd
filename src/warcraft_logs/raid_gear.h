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

// The best oil for the weapons of casters or healers. Empty where the game has no oils.
std::string_view weapon_oil_for(Game game, bool heals);

}  // namespace tallowick
