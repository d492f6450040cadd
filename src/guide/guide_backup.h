#pragma once

#include <optional>
#include <string>

#include "clients.h"
#include "guide_progress.h"

// A text with every character's route, progress and notes, which players keep and bring to other machines.
namespace tallowick {

std::string build_guide_backup(const GuidePersistedState& state);

// The characters in such a text. Throws a Failure when it is none; `host` is named in it as the one that
// makes them.
JsonValue::List read_guide_backup(std::string_view text, const std::string& host);

// Brings them back, each to its own game among the `clients`, and selects the last. Those that the game knows
// take the backup's marks. The others are added as new ones, under names and ids of their own.
void restore_guide_backup(GuidePersistedState& state, const JsonValue::List& characters,
    const std::optional<WowClient>& selected, const std::vector<WowClient>& clients);

}  // namespace tallowick
