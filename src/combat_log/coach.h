#pragma once

#include <optional>
#include <vector>

#include "fight_records.h"
#include "games.h"

namespace tallowick {

// Advice on a fight whose players and deaths are complete. Items and figures are only named where they are
// true: in their game, and not in the dungeons on the way to its last level. `foeLevel` is 0 where the log
// does not tell it.
std::vector<CoachTip> build_coach_tips(
    const FightDetail& fight, std::optional<Game> game, std::uint32_t foeLevel = 0);

}  // namespace tallowick
