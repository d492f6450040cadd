#pragma once

#include "guide_dataset.h"

namespace tallowick {

// Fills in what a guide's steps only tell in words and links, and the rules need: quest ids, a level for
// every step, and which steps nobody should miss.
GuideDataset normalize_dataset_steps(GuideDataset dataset);

}  // namespace tallowick
