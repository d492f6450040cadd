#pragma once

#include <string>
#include <vector>

#include "pull_analysis.h"

// The advice: what a better player would have done differently. It is most detailed for casters, especially
// for warlocks.
namespace tallowick {

struct Coaching {
    std::vector<std::string> missingEnchants;
    bool compared = false;             // whether it was compared with a top log
    std::vector<WclFinding> findings;  // if there is nothing to improve, only "good"
};

// Makes the advice for a player. Also adds notes and the missing consumables to each of the player's pulls.
Coaching coach(const Raider& raider, const PlayerEvents& events, std::vector<AnalysedPull>& pulls);

}  // namespace tallowick
