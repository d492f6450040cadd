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

// The game's folders that its database names, as Windows paths.
std::vector<std::string> install_paths(std::string_view productDatabase);

// Those that are there.
std::vector<std::filesystem::path> installed_games(
    const std::filesystem::path& prefix, const SilentDisks& silent);

// The prefix in which the game at this place runs: the one that it lies in, else the one whose Battle.net
// names it, else one that has its disk as a drive, with a Battle.net if there is such a one.
std::optional<std::filesystem::path> prefix_of(const std::filesystem::path& place);

}  // namespace tallowick
