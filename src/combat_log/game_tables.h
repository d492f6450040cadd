#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

#include "games.h"

// Facts that the game's log does not contain: which auras come from consumables, and where each boss is.
namespace tallowick {

// What a spell means for a raid.
struct SpellUse {
    bool consumable = false;  // it is the buff of a consumable
    // It is the use of a potion, stone or bomb in a fight.
    bool swallowed = false;
    bool worldBuff = false;
    bool savesLives = false;
};

// Finds a spell by its id if that is known, else by its name.
SpellUse classify_spell(std::optional<Game> game, std::uint32_t spellId, std::string_view name);

// How long a player channels this spell, in milliseconds; 0 if it is not one of the long ones.
std::int64_t length_of_channel(std::uint32_t spellId);

struct BossPlace {
    std::uint32_t encounterId;
    std::string_view zone;
};

// A name can belong to different bosses in different games. If the game is not known, the names of all games
// are used.
std::optional<BossPlace> zone_for_boss(std::optional<Game> game, std::uint32_t npc_id, std::string_view name);

// The place of a boss by the number with which the game announces the fight. In WoW Forever, some of these
// fights are against creatures that are not in the table. Empty if the number is not known.
std::string_view zone_of_encounter(Game game, std::uint32_t encounterId);

}  // namespace tallowick
