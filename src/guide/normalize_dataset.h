#pragma once

#include "guide_dataset.h"

namespace tallowick {

// Adds what the rules need and the official guide only tells in texts and links: quest ids, a level for every
// step, and which steps are essential.
GuideDataset normalize_dataset_steps(GuideDataset dataset);

// Adds to a pack's steps what the rules need. They only have a level if the author gave them one.
GuideDataset normalize_pack_steps(GuideDataset dataset);

}  // namespace tallowick
