#pragma once

#include "leveling_pack.h"

namespace tallowick {

// The official guide with these steps.
inline ActiveGuide guide_with(std::vector<GuideStep> steps) {
    ActiveGuide guide{.packId = "official"};
    guide.dataset.id = officialGuide;
    guide.dataset.steps = std::move(steps);
    return guide;
}

inline const GuideRouteSettings orcWarrior{"orc", "warrior", "durotar", "arms"};

}  // namespace tallowick
