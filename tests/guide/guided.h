#pragma once

#include "guidance.h"

namespace tallowick {

// The official guide with these steps.
inline ActiveGuide guide_with(std::vector<GuideStep> steps) {
    ActiveGuide guide{.packId = "official"};
    guide.dataset.id = officialGuide;
    guide.dataset.steps = std::move(steps);
    return guide;
}

// What the game has told of a character.
inline CompanionGuideCharacter seen_as(GuideCompanionLive live) {
    CompanionGuideCharacter seen;
    seen.live = std::move(live);
    return seen;
}

inline const GuideRouteSettings orcWarrior{"orc", "warrior", "durotar", "arms"};

}  // namespace tallowick
