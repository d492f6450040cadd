#pragma once

#include <cstdint>
#include <vector>

#include "fight_records.h"

namespace tallowick {

// Advice on one fight, from its finished players and deaths.
std::vector<CoachTip> build_coach_tips(const std::vector<PlayerSummary>& players,
    const std::vector<DeathRecord>& deaths, std::uint64_t durationMs, bool isBoss);

}  // namespace tallowick
