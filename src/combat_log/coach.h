#pragma once

#include <optional>
#include <vector>

#include "fight_records.h"
#include "games.h"

namespace tallowick {

// Advice on a fight whose players and deaths are complete. Items and figures are only named where they are
// true.
std::vector<CoachTip> build_coach_tips(const FightDetail& fight, std::optional<Game> game);

}  // namespace tallowick
