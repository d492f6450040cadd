#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "flavor.h"
#include "games.h"

// The games that leveling packs are for, in the words that players choose from when they publish one.
namespace tallowick {

// Nothing for a word that names no game, or one that no client plays any more.
std::optional<Game> game_of_pack(std::string_view packFlavor);

// All words for the game of this one: players choose different ones for the same game.
std::vector<std::string> same_pack_flavors(std::string_view packFlavor);

bool is_pack_flavor(std::string_view word);

// The word for a client's game. Without a client it is that of the official guide.
std::string pack_flavor_of(std::optional<Flavor> client);

}  // namespace tallowick
