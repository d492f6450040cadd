#pragma once

#include <optional>
#include <string_view>

#include "route.h"

// A character's statuses of steps, and the changes that a player can make and undo.
namespace tallowick {

// The step's own status; empty if it has none.
std::string_view status_in(const StepStatuses& progress, const std::string& stepId);

// The status that the page shows for a step: its own, or one that follows from other steps. Empty if the step
// is open.
std::string_view effective_step_status(const StepStatuses& progress, const GuideStep& step);

// Gives a step a status that the player did not choose: it follows from the game's data or from other marks.
void mark_step(GuideCharacterRecord& character, const std::string& stepId, std::string_view status);

// Opens the steps, together with those that their statuses follow from, and keeps them open: they are only
// marked again if a quest proves that they are done. This cannot be undone.
void open_steps(GuideCharacterRecord& character, const std::vector<const GuideStep*>& steps);

// Called after the player has changed marks, with the former statuses. The change can be undone.
void remember_change(GuideCharacterRecord& character, const StepStatuses& former);
// Only stores the difference to the former statuses for undo, and clears redo.
void remember_for_undo(GuideCharacterRecord& character, const StepStatuses& former);
// The same for a difference that is known. An empty one changes nothing.
void remember_difference(GuideCharacterRecord& character, StepChange change);

// Removes steps from undo and redo that a new version of the pack no longer has.
void forget_missing_steps(GuideCharacterRecord& character, const std::vector<GuideStep>& steps);

// Clears undo and redo, whose statuses belong to another guide.
void forget_history(GuideCharacterRecord& character);

// Each function returns whether anything has changed.

bool apply_step_status(GuideCharacterRecord& character, const GuideStep& step, const std::string& status);
bool skip_steps(GuideCharacterRecord& character, const std::vector<const GuideStep*>& steps);
// Opens the steps again, as open_steps() does.
bool reopen_steps(GuideCharacterRecord& character, const std::vector<const GuideStep*>& steps);
// Marks every step before the active one as over, and opens the active step and all after it.
bool apply_active_step(GuideCharacterRecord& character, const GuideRoute& route, std::size_t active);
bool undo_character_progress(GuideCharacterRecord& character);
bool redo_character_progress(GuideCharacterRecord& character);

}  // namespace tallowick
