#pragma once

#include "guide_dataset.h"

namespace tallowick {

// Fills in what the official guide's steps only tell in words and links, and the rules need: quest ids, a
// level for every step, and which steps nobody should miss.
GuideDataset normalize_dataset_steps(GuideDataset dataset);

// The same for a pack, whose steps have only the levels that their author gave them.
GuideDataset normalize_pack_steps(GuideDataset dataset);

}  // namespace tallowick
