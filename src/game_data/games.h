#pragma once

#include <array>
#include <concepts>
#include <utility>

#include "record.h"

namespace tallowick {

// The rules of the game. Each game has its own items and spells, and what is true in one is usually wrong in
// the others. A client has one game at a time. Some clients move on to the next expansion after a year or
// two, but the files that they wrote before still belong to the old game.
enum class Game { retail, mists, burning_crusade, era, forever };

constexpr auto describe(Type<Game>) {
    return choices<Game>("retail", "mists", "burning_crusade", "era", "forever");
}

inline constexpr auto allGames = [] {
    std::array<Game, describe(Type<Game>{}).texts.size()> games{};
    for (std::size_t place = 0; place != games.size(); ++place) games[place] = Game(place);
    return games;
}();

// A value for each game, as in ByGame<int>{.retail = 90, .mists = 90, …}. If a game is missing, it does not
// compile.
template <class Value>
struct ByGame {
    struct Given {
        template <std::convertible_to<Value> From>
        constexpr Given(From&& from) : value(std::forward<From>(from)) {}

        Value value;
    };

    Given retail;
    Given mists;
    Given burning_crusade;
    Given era;
    Given forever;

    constexpr const Value& operator[](Game game) const {
        switch (game) {
            case Game::retail:
                return retail.value;
            case Game::mists:
                return mists.value;
            case Game::burning_crusade:
                return burning_crusade.value;
            case Game::era:
                return era.value;
            case Game::forever:
                return forever.value;
        }
        __builtin_unreachable();
    }
};

}  // namespace tallowick
