#pragma once

#include "guide_dataset.h"
#include "guide_progress.h"

// Brings a character's progress in line with what happened in the game. Both give the number of steps that
// they marked.
namespace tallowick {

// Marks the steps that a character of this level has outgrown, but for what it should still do: the newest
// training, flight paths, the quests of its class and those in its log.
std::size_t compute_level_catch_up(GuideCharacterRecord& character, std::uint32_t level,
    const GuideCompanionLive* live, const GuideDataset& dataset);

// Marks what the quest log, the level and the hearthstone prove, then what must lie behind the character, and
// at last what it has outgrown. `catchUp` does so more eagerly.
std::size_t sync_progress_from_quest_log(GuideCharacterRecord& character, const GuideCompanionLive& live,
    const GuideDataset& dataset, bool catchUp);

}  // namespace tallowick
