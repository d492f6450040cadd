#pragma once

#include <optional>
#include <string>

#include "guide_progress.h"

// A text with every character's route, progress and notes, which players keep and bring to other machines.
namespace tallowick {

std::string build_guide_backup(const GuidePersistedState& state);

// The characters in such a text. Throws a Failure when it is none; `host` is named in it as the one that
// makes them.
JsonValue::List read_guide_backup(std::string_view text, const std::string& host);

// Adds them as new characters, under names and ids of their own, and selects the last.
void restore_guide_backup(GuidePersistedState& state, const JsonValue::List& characters,
    const std::optional<std::string>& clientId);

}  // namespace tallowick
