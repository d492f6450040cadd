#pragma once

#include <optional>
#include <string_view>

#include "route.h"

// A character's statuses: what they say of a step, and the changes that a player makes and can take back.
namespace tallowick {

// The status that a step shows: its own, or the one that it takes from other steps. Empty while it is to be
// done.
std::string_view effective_step_status(const StepStatuses& progress, const GuideStep& step);

// Keeps for undo how the progress differs from what it was, and forgets what could be done again.
void remember_change(GuideCharacterRecord& character, const StepStatuses& former);

// A new version of a pack may lack steps that could be had back.
void forget_missing_steps(GuideCharacterRecord& character, const std::vector<GuideStep>& steps);

// Statuses of another guide cannot be had back in this one.
void forget_history(GuideCharacterRecord& character);

// Takes over what older programs have kept, and gives it in their form.
void shrink_history(GuideCharacterRecord& character);
std::vector<ProgressSnapshot> whole_history(StepStatuses progress, const std::vector<StepChange>& changes);

// Each gives whether anything changed.

// Without a status the step is to be done again, and with it the steps that it takes its status from.
bool apply_step_status(
    GuideCharacterRecord& character, const GuideStep& step, const std::optional<std::string>& status);
bool skip_steps(GuideCharacterRecord& character, const std::vector<const GuideStep*>& steps);
// Everything before the step is behind the character, the step and all that follows is to be done.
bool apply_active_step(GuideCharacterRecord& character, const GuideRoute& route, std::size_t active);
bool undo_character_progress(GuideCharacterRecord& character);
bool redo_character_progress(GuideCharacterRecord& character);

}  // namespace tallowick
