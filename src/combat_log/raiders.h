#pragma once

#include <vector>

#include "pull.h"

namespace tallowick {

// Finds the class of each player, and the specialization and role in each fight. The fights must be in order
// and finished. The game's own description of a player counts most, then the spells and actions in the fight,
// then those in the rest of the log. If signs differ, the most frequent one counts, not the first.
void tell_who_is_who(std::vector<Pull>& pulls, std::optional<Game> game);

}  // namespace tallowick
