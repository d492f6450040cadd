#pragma once

#include "files.h"

// A file of the player's that does not parse or cannot be opened is never lost, and never left out in
// silence.
namespace tallowick {

// Renames the file to "<name>.bad", so that the next write does not destroy it.
std::error_code keep_damaged_file(const fs::path& path);

// Writes a file in the place of one that did not parse, which is kept as above. On failure that one stays.
std::error_code replace_damaged_file(const fs::path& path, std::string_view bytes);

// What was kept since the last call, under the names that it has now: the player has to hear of it.
std::vector<fs::path> take_kept_files();

// The same for files that are there and could not be opened, such as those of another user: each once.
void note_closed_file(const fs::path& path);
std::vector<fs::path> take_closed_files();

}  // namespace tallowick
