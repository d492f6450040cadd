#pragma once

#include <cstdint>
#include <string>

namespace tallowick {

// The English name of the zone that a map of the game shows, whatever the player's language; nullptr for
// other maps.
const std::string* english_zone_name(std::int64_t map);

}  // namespace tallowick
