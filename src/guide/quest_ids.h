#pragma once

#include <vector>

#include "guide_steps.h"

// Which quests steps name.
namespace tallowick {

// Sorts the ids and removes duplicates and 0, which means "no quest".
std::vector<std::uint32_t> sorted_quest_ids(std::vector<std::uint32_t> ids);

// Whether a step is for taking quests, doing them or turning them in. Other steps may only mention quests.
bool is_quest_step(const GuideStep& step);

// The quests in the step's own fields, for all characters. Its objectives may have more. Those that the step
// only advances on the way are left out, because they do not decide whether it is done.
std::vector<std::uint32_t> own_quest_ids(const GuideStep& step);

}  // namespace tallowick
