#pragma once

#include <optional>
#include <string>

#include "clients.h"
#include "guide_progress.h"

// Backups of the guide: a text with the route, progress and notes of every character. Players keep it and
// take it to other machines.
namespace tallowick {

std::string build_guide_backup(const GuidePersistedState& state);

// Reads the characters of such a text. Throws a Failure if it is something else; the message tells that
// backups are made on `host`.
JsonValue::List read_guide_backup(std::string_view text, const std::string& host);

// Restores the characters, each for its own game among the `clients`, and selects the last one. Characters
// that are already there get the backup's marks. Others are added with new ids, and with new names if theirs
// are taken.
void restore_guide_backup(GuidePersistedState& state, const JsonValue::List& characters,
    const std::optional<WowClient>& selected, const std::vector<WowClient>& clients);

}  // namespace tallowick
