#pragma once

#include <cstdint>
#include <string>

namespace tallowick {

// The English name of the zone on a map, independent of the player's language. nullptr for maps that are not
// in the table.
const std::string* english_zone_name(std::int64_t map);

}  // namespace tallowick
