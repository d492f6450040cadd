#pragma once

#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

#include "classes.h"
#include "log_fields.h"

namespace tallowick {

// What the game writes about each player at the start of a boss fight.
struct Combatant {
    struct Buff {
        std::uint32_t spellId;
        bool isOwn;  // cast by this player
    };

    std::string_view guid;
    std::uint32_t spec = 0;    // the number in the place where many clients write the specialization or class
    TalentPoints points = {};  // empty if the client writes something else in this place
    std::vector<Buff> buffs;
    // Whether an oil, a stone, a poison or the like is on a weapon. Empty if the client writes no gear.
    std::optional<bool> hasWeaponOil;
};

Combatant read_combatant(LogFields& fields);

}  // namespace tallowick
