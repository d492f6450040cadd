#pragma once

#include <vector>

#include "pull.h"

namespace tallowick {

// Tells for each player of these fights, which are in their order and closed, the class, and what he was in
// each of them: specialization and role. What the game says of him counts most, then his spells and deeds in
// the fight, then those of the rest of the log. What is told most often counts, not what is told first.
void tell_who_is_who(std::vector<Pull>& pulls, std::optional<Game> game);

}  // namespace tallowick
