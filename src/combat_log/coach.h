#pragma once

#include <optional>
#include <vector>

#include "fight_records.h"
#include "games.h"

namespace tallowick {

// Whether enemies of this level are among the game's last ones. `foeLevel` is 0 if the log does not contain
// it, and then they count as such.
bool is_at_last_level(std::optional<Game> game, std::uint32_t foeLevel);

// Advice on a fight whose players and deaths are complete. Items and numbers are only mentioned in the game
// for which they are right, and not in dungeons before the last level.
std::vector<CoachTip> build_coach_tips(
    const FightDetail& fight, std::optional<Game> game, std::uint32_t foeLevel = 0);

}  // namespace tallowick
