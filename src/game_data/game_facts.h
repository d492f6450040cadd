#pragma once

#include <cstdint>
#include <string_view>

#include "games.h"

namespace tallowick {

// A game's row in `data/game/games.tsv`. The interface has the same with its records, the companion with its
// build.
struct GameFacts {
    std::string_view name;         // what players call the game
    std::string_view letter;       // stands for the game in the other tables of `data/game`
    std::uint32_t expansion = 0;   // 1 has the rules of the first game, 2 those of Burning Crusade, and so on
    std::uint32_t logProject = 0;  // how combat logs name the game
    std::uint32_t lastLevel = 0;
    std::uint32_t questLog = 0;  // how many quests a character can have
    std::uint32_t elixirs = 0;   // 2: one for battle and one for protection, and a flask in place of both
};

constexpr auto describe(Type<GameFacts>) {
    return record(field<&GameFacts::name>,
        field<&GameFacts::letter>,
        field<&GameFacts::expansion>,
        field<&GameFacts::logProject>,
        field<&GameFacts::lastLevel>,
        field<&GameFacts::questLog>,
        field<&GameFacts::elixirs>);
}

// Throws std::out_of_range for a game that has no row.
const GameFacts& facts_of(Game game);

}  // namespace tallowick
