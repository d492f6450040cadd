#pragma once

#include "collect.h"

namespace tallowick {

// Gives the zones in records their English names, so that players of all languages tell of the same ones. The
// companion's zone maps say which zone has which name. Zones without a map keep theirs.
void translate_zones(const LuaTable& zoneMaps, CodexRecords& records);

}  // namespace tallowick
