#pragma once

#include <filesystem>
#include <optional>
#include <string_view>
#include <vector>

// The game is a Windows program. On this system Wine plays Windows for it, in a prefix: a folder whose
// `dosdevices` holds a link for each drive.
namespace tallowick {

// Every prefix that is found where players and their launchers keep them, the likeliest first.
std::vector<std::filesystem::path> wine_prefixes();

// The file or folder that Windows programs in the prefix know by this path, whatever its letter case and
// slashes. Without a drive it lies on C:. Nothing when it does not exist.
std::optional<std::filesystem::path> find_in_prefix(
    const std::filesystem::path& prefix, std::string_view windowsPath);

// The prefix in which the game at this place runs: another one may have the player's whole home as a drive.
std::optional<std::filesystem::path> prefix_of(const std::filesystem::path& place);

}  // namespace tallowick
