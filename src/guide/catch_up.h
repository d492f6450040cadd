#pragma once

#include "guide_dataset.h"
#include "guide_progress.h"

// Updates a character's progress with what happened in the game. Both functions return how many steps they
// marked.
namespace tallowick {

// Marks the steps that are too easy for a character of this level. It keeps what is still useful: the newest
// training, flight paths, the quests of its class and those in its log.
std::size_t compute_level_catch_up(GuideCharacterRecord& character, std::uint32_t level,
    const GuideCompanionLive* live, const GuideDataset& dataset);

// Marks the steps that the quest log, the level and the hearthstone prove, then the steps that must be over
// because of these, and last those that the character has outgrown. With `catchUp` it marks more steps.
std::size_t sync_progress_from_quest_log(GuideCharacterRecord& character, const GuideCompanionLive& live,
    const GuideDataset& dataset, bool catchUp);

}  // namespace tallowick
