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

// The best one for those who cast. Where a game has none, nobody puts anything on a weapon but by a spell.
std::string_view weapon_oil_for(Game game, bool heals);

}  // namespace tallowick
