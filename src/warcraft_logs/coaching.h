#pragma once

#include <string>
#include <vector>

#include "pull_analysis.h"

// The advice: what a better player would have done otherwise. The closest look is at casters, and most of all
// at warlocks.
namespace tallowick {

struct Coaching {
    std::vector<std::string> missingEnchants;
    bool compared = false;             // with a top log
    std::vector<WclFinding> findings;  // "good" alone where there is nothing to mend
};

// Also writes the notes and the missing consumables of each pull.
Coaching coach(const Raider& raider, const PlayerEvents& events, std::vector<AnalysedPull>& pulls);

}  // namespace tallowick
