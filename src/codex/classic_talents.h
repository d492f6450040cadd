#pragma once

#include <string_view>

#include "armory_records.h"
#include "lua.h"

namespace tallowick {

// WoW Forever draws the classic talent trees in a way of its own. Where the companion's `trees` name the
// talents' spells, the talents get their places in the classic trees of the class, and these their names.
void place_in_classic_trees(
    const LuaTable& trees, std::string_view className, OutgoingArmoryTalents& talents);

}  // namespace tallowick
