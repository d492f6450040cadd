#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "flavor.h"
#include "games.h"

namespace tallowick {

// A game that a leveling pack can be for. Authors choose its word when they publish a pack.
struct PackFlavor {
    std::string_view word;
    std::string_view label;
    std::optional<Game> game;  // empty if no client has this game any more
};

constexpr auto describe(Type<PackFlavor>) {
    return record(field<&PackFlavor::word>, field<&PackFlavor::label>, field<&PackFlavor::game>);
}

// If a game has several words, the first one is the usual one.
inline constexpr PackFlavor packFlavors[] = {
    {"forever", "WoW Forever", Game::forever},
    {"classic_era", "Classic Era", Game::era},
    {"anniversary", "Anniversary", Game::burning_crusade},
    {"tbc", "Burning Crusade", Game::burning_crusade},
    {"wrath", "Wrath Classic", std::nullopt},
    {"cata", "Cataclysm Classic", std::nullopt},
    {"mists", "Mists Classic", Game::mists},
    {"retail", "Retail", Game::retail},
};

// Returns nothing if the word names no game, or a game that no client has any more.
std::optional<Game> game_of_pack(std::string_view packFlavor);

// All words for the game of this word: players choose different words for the same game.
std::vector<std::string> same_pack_flavors(std::string_view packFlavor);

bool is_pack_flavor(std::string_view word);

// The word for a client's game. Without a client, the word for the official guide's game.
std::string pack_flavor_of(std::optional<Flavor> client);

}  // namespace tallowick
