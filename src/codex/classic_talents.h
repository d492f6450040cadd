#pragma once

#include <string_view>

#include "armory_records.h"
#include "lua.h"

namespace tallowick {

// WoW Forever draws the classic talent trees in another way. If the companion's `trees` contain the talents'
// spells, each talent gets its place in the class's classic tree, and the trees get their classic names.
void place_in_classic_trees(
    const LuaTable& trees, std::string_view className, OutgoingArmoryTalents& talents);

}  // namespace tallowick
