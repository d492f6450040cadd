#pragma once

#include <cstdint>
#include <vector>

#include "fight_records.h"

namespace tallowick {

// Advice on one fight, from its finished players and deaths.
std::vector<CoachTip> build_coach_tips(const std::vector<PlayerSummary>& players,
    const std::vector<DeathRecord>& deaths, std::uint64_t durationMs, bool isBoss);

std::uint32_t count_melee_hits(const std::vector<AbilityRow>& abilities);
std::uint32_t count_attack_attempts(const std::vector<AbilityRow>& abilities);

}  // namespace tallowick
