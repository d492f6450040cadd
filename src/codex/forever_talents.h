#pragma once

#include <string_view>

#include "armory_records.h"
#include "lua.h"

namespace tallowick {

// WoW Forever only tells where it draws a talent. If the companion's `trees` contain the talents' spells,
// each talent gets its place in the class's trees, and the trees get their English names.
void place_in_trees(const LuaTable& trees, std::string_view className, OutgoingArmoryTalents& talents);

}  // namespace tallowick
