#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

#include "games.h"

// What the game's log does not say: which auras come from a bottle, and where a boss lives.
namespace tallowick {

// What a spell is to a raider beside a spell.
struct SpellUse {
    bool consumable = false;  // as a buff
    bool swallowed = false;   // as a cast: potions, stones and bombs used in a fight
    bool worldBuff = false;
    bool savesLives = false;
};

// By the id where it is known, else by the name.
SpellUse classify_spell(std::optional<Game> game, std::uint32_t spellId, std::string_view name);

// For how long a player channels this spell, in milliseconds; 0 where it is not among the long ones.
std::int64_t length_of_channel(std::uint32_t spellId);

struct BossPlace {
    std::uint32_t encounterId;
    std::string_view zone;
};

// The same name can be another boss in another game. Where the game is not known, the names of all count.
std::optional<BossPlace> zone_for_boss(std::optional<Game> game, std::uint32_t npc_id, std::string_view name);

}  // namespace tallowick
