#pragma once

#include "files.h"

// A file of the player's that does not parse is never lost, and never put aside in silence.
namespace tallowick {

// Renames the file to "<name>.bad", so that the next write does not destroy it.
std::error_code keep_damaged_file(const fs::path& path);

// Writes a file in the place of one that did not parse, which is kept as above. On failure that one stays.
std::error_code replace_damaged_file(const fs::path& path, std::string_view bytes);

// What was kept since the last call, under the names that it has now: the player has to hear of it.
std::vector<fs::path> take_kept_files();

}  // namespace tallowick
