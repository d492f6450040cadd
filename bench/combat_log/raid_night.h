#pragma once

#include <cstdint>
#include <functional>
#include <string_view>

namespace tallowick {

// Writes the log of invented raids, with about this many bytes. It has bosses and weaker enemies, deaths,
// pets, resurrections and every kind of event that the game logs. The same seed gives the same log.
void write_raid_night(
    std::uint64_t seed, std::uint64_t bytes, const std::function<void(std::string_view text)>& write);

}  // namespace tallowick
