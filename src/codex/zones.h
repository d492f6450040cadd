#pragma once

#include "collect.h"

namespace tallowick {

// Replaces the zones in records by their English names, so that players of all languages report the same
// ones. The companion's zone maps connect a zone's number with its name. Zones without a map keep their
// names.
void translate_zones(const LuaTable& zoneMaps, CodexRecords& records);

}  // namespace tallowick
