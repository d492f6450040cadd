#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

#include "games.h"

// The enchants and oils that raiders should have, for each game.
namespace tallowick {

struct EnchantedSlot {
    std::size_t place;  // the place in the list of gear at Warcraft Logs
    std::string name;
};

// Slots that every player can enchant, whatever the item is.
std::vector<EnchantedSlot> enchanted_slots(Game game);

// The best weapon oil for casters or healers. Empty if the game has no oils.
std::string_view weapon_oil_for(Game game, bool heals);

}  // namespace tallowick
