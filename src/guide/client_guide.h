#pragma once

#include <optional>

#include "games.h"
#include "leveling_pack.h"

// A guide is made for one game. Which others it serves, and what of it holds there.
namespace tallowick {

// The guide as the players of a game follow it; without a game it stays as it was written. The old world is
// nearly the same in WoW Forever, Classic Era and Burning Crusade; the other games have rebuilt it since. A
// guide for WoW Forever goes without the quests that are new there, and without talents where there are other
// ones.
ActiveGuide adapt_to_game(ActiveGuide guide, std::optional<Game> game);

}  // namespace tallowick
