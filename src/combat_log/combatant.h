#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "classes.h"
#include "log_fields.h"

namespace tallowick {

// What the game tells of each player when a boss is pulled.
struct Combatant {
    struct Buff {
        std::uint32_t spellId;
        bool isOwn;  // cast by this player
    };

    std::string_view guid;
    std::uint32_t spec = 0;    // the number where many clients write that of a specialization or a class
    TalentPoints points = {};  // none where the client writes something else in their place
    std::vector<Buff> buffs;
};

Combatant read_combatant(LogFields& fields);

}  // namespace tallowick
