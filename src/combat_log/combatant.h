#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "log_fields.h"

namespace tallowick {

// What the game tells of each player when a boss is pulled.
struct Combatant {
    std::string_view guid;
    std::uint32_t spec = 0;            // its number; only some clients write it
    std::vector<std::uint32_t> buffs;  // ids of spells
};

Combatant read_combatant(LogFields& fields);

}  // namespace tallowick
