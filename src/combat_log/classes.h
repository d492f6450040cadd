#pragma once

#include <cstdint>
#include <string_view>

#include "text_table.h"

namespace tallowick {

struct ClassSpecRole {
    std::string_view className;
    std::string_view specName;
    std::string_view role;  // "tank", "healer" or "dps"
};

// What a log tells about a player. Where the game does not write the specialization, it follows from the
// spells seen.
struct UnitInfo {
    std::string_view name;
    std::string_view realm;
    std::string_view className = "Unknown";
    std::string_view specName;
    std::string_view role = "dps";
    bool specLocked = false;
    const ClassSpecRole* described = nullptr;  // by the game itself, when a boss was last pulled
};

// What a spell says about whoever casts it; nullptr for spells that many classes share.
const ClassSpecRole* infer_class_spec(std::string_view spell);
bool is_tank_spell(std::string_view spell);

// What the two above call a spell that a classic client names in another language; empty for most.
std::string_view english_name(std::uint32_t spellId);

// The first spell fixes the class, the first spell of a real spec fixes spec and role for the rest of the
// log.
void note_signature_spell(UnitInfo& player, const ClassSpecRole* signature);

struct FightFigures {
    std::uint32_t tankSpellUses;
    std::uint64_t damageDone;
    std::uint64_t healingDone;
    std::uint64_t damageTaken;
    std::uint64_t raidDamage;
};

// The spec that has this number in a client of this flavor; nullptr for any other number.
const ClassSpecRole* find_spec(std::uint32_t number, std::string_view flavor);

// Ends all guessing from spells.
void set_spec(UnitInfo& player, const ClassSpecRole& spec);

// Adds what a later part of the log tells on its own.
void learn_more(UnitInfo& player, const UnitInfo& later, TextStore& store);

// What a player was in one fight: deeds can turn the learned role to tank or healer.
ClassSpecRole resolve_player_role(const UnitInfo& player, const FightFigures& figures);

}  // namespace tallowick
