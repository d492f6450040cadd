#pragma once

#include "collect.h"

namespace tallowick {

// Gives the zones in records their English names, so that players of all languages tell of the same ones.
// What the companion recorded of maps says which zone a name stands for; the names of others stay.
void translate_zones(const LuaTable& zoneMaps, CodexRecords& records);

}  // namespace tallowick
