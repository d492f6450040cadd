#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

// Add-ons' saved variables. The game writes them at each logout, up to a hundred megabytes and in several
// steps, so they can be read when only half is there.
namespace tallowick {

// Whether the text is complete.
bool is_whole(std::string_view savedVariables);

// Returns the file's text; empty if it cannot be read. Returns nothing while the game seems to be writing the
// file: the caller keeps what it knew before. If the end is still missing after a while, the file is damaged
// and its text is returned as it is.
std::optional<std::string> read_saved_variables(const std::filesystem::path& file);

}  // namespace tallowick
