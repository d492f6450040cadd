#pragma once

#include "guide_steps.h"

namespace tallowick {

// WoW Forever drew some maps anew, so the same place has other coordinates there than in the older games.
// Gives a step that has the older ones those of WoW Forever.
void move_to_redrawn_maps(GuideStep& step);

}  // namespace tallowick
