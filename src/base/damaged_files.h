#pragma once

#include "files.h"

// A file of the player's that does not parse or cannot be opened is never lost, and never left out in
// silence.
namespace tallowick {

// Renames the file to "<name>.bad", so that the next write does not destroy it.
std::error_code keep_damaged_file(const fs::path& path);

// Replaces a file that did not parse with this text and keeps the old file as "<name>.bad". If that fails,
// the old file stays where it is.
std::error_code replace_damaged_file(const fs::path& path, std::string_view bytes);

// The ".bad" files that were kept since the last call, so that the player can be told.
std::vector<fs::path> take_kept_files();

// The files that exist but could not be opened, such as those of another user. Each is told once.
void note_closed_file(const fs::path& path);
std::vector<fs::path> take_closed_files();

}  // namespace tallowick
