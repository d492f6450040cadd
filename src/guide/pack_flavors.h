#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "flavor.h"
#include "games.h"

// The games that a leveling pack can be for, in the words that players choose from when they publish one.
namespace tallowick {

// Returns nothing if the word names no game, or a game that no client has any more.
std::optional<Game> game_of_pack(std::string_view packFlavor);

// All words for the game of this word: players choose different words for the same game.
std::vector<std::string> same_pack_flavors(std::string_view packFlavor);

bool is_pack_flavor(std::string_view word);

// The word for a client's game. Without a client, the word for the official guide's game.
std::string pack_flavor_of(std::optional<Flavor> client);

}  // namespace tallowick
