#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "silent_disks.h"

// The game's launcher inside a Wine prefix.
namespace tallowick {

std::optional<std::filesystem::path> find_battlenet(
    const std::filesystem::path& prefix, const SilentDisks& silent);

// The folders of installed games in the database of Battle.net, as Windows paths.
std::vector<std::string> install_paths(std::string_view productDatabase);

// The folders of the games that Battle.net has installed, as paths of this system. Those that do not exist
// are left out.
std::vector<std::filesystem::path> installed_games(
    const std::filesystem::path& prefix, const SilentDisks& silent);

// The prefix in which the game at this path runs. First choice: the prefix that contains the game; then one
// whose Battle.net lists it; then one that has the game's disk as a drive, preferably with Battle.net
// installed.
std::optional<std::filesystem::path> prefix_of(const std::filesystem::path& path);

}  // namespace tallowick
