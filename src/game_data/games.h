#pragma once

#include <array>
#include <concepts>
#include <utility>

#include "record.h"

namespace tallowick {

// What players mean by "World of Warcraft". Each game has rules, items and spells of its own, and what is
// true in one is mostly wrong in the others.
enum class Game { retail, mists, anniversary, era, forever };

// The letters that stand for them in the tables of `data/game`.
constexpr auto describe(Type<Game>) { return choices<Game>("R", "M", "A", "E", "F"); }

inline constexpr std::array allGames = {
    Game::retail, Game::mists, Game::anniversary, Game::era, Game::forever};
static_assert(allGames.size() == describe(Type<Game>{}).texts.size(), "a game is missing");

// A value for each game, as in ByGame<int>{.retail = 90, .mists = 90, …}. Where one is missing, it does not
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
    Given anniversary;
    Given era;
    Given forever;

    constexpr const Value& operator[](Game game) const {
        switch (game) {
            case Game::retail:
                return retail.value;
            case Game::mists:
                return mists.value;
            case Game::anniversary:
                return anniversary.value;
            case Game::era:
                return era.value;
            case Game::forever:
                return forever.value;
        }
        __builtin_unreachable();
    }
};

}  // namespace tallowick
