#pragma once

#include <vector>

#include "fight_records.h"

namespace tallowick {

// Advice on a fight whose players and deaths are complete. Only in the game at level 60 it names items and
// figures, which mean nothing elsewhere.
std::vector<CoachTip> build_coach_tips(const FightDetail& fight, bool atLevel60);

}  // namespace tallowick
