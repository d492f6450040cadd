#pragma once

#include <optional>

#include "games.h"
#include "leveling_pack.h"

// A guide is made for one game. This decides which other games can use it, and which parts are true there.
namespace tallowick {

// Returns the guide for the players of a game; without a game, the guide as it was written. The old world is
// nearly the same in all games before Cataclysm, which rebuilt it. A guide for WoW Forever loses the quests
// that only exist there, and its talents if the other game has different ones. Its places are those of the
// game's own maps. Only packs that authors wrote for WoW Forever keep theirs.
ActiveGuide adapt_to_game(ActiveGuide guide, std::optional<Game> game);

}  // namespace tallowick
