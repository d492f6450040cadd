#pragma once

#include <cstdint>
#include <string_view>

#include "games.h"

namespace tallowick {

// A game's row in `data/game/games.tsv`. The interface and the companion have copies of the same table.
struct GameFacts {
    std::string_view name;    // the name that players use
    std::string_view letter;  // stands for the game in the other tables of `data/game`
    // The game's rules: 1 for those of the first game, 2 for Burning Crusade, and so on.
    std::uint32_t expansion = 0;
    std::uint32_t logProject = 0;  // the game's name in combat logs
    std::uint32_t lastLevel = 0;
    std::uint32_t questLog = 0;       // how many quests a character can have
    std::uint32_t logsExpansion = 0;  // its number at Warcraft Logs; 0 if the game goes on to the next ones
};

constexpr auto describe(Type<GameFacts>) {
    return record(field<&GameFacts::name>,
        field<&GameFacts::letter>,
        field<&GameFacts::expansion>,
        field<&GameFacts::logProject>,
        field<&GameFacts::lastLevel>,
        field<&GameFacts::questLog>,
        field<&GameFacts::logsExpansion>);
}

// Throws std::out_of_range if the game has no row.
const GameFacts& facts_of(Game game);

}  // namespace tallowick
