#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

// The game writes what add-ons keep at each logout, up to a hundred megabytes, in pieces.
namespace tallowick {

// Whether the text has its end.
bool is_whole(std::string_view savedVariables);

// The file's text; empty when it cannot be read. Nothing as long as the game seems to write it: what was
// known before holds until then. A file that stays without its end is damaged, and read as it is.
std::optional<std::string> read_saved_variables(const std::filesystem::path& file);

}  // namespace tallowick
