#pragma once

#include <filesystem>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "silent_disks.h"

// The game is a Windows program. On this system Wine plays Windows for it, in a prefix: a folder whose
// `dosdevices` holds a link for each drive.
namespace tallowick {

// The prefix that a launcher's folder is, or holds as `pfx`. Nothing when there is none.
std::optional<std::filesystem::path> prefix_at(
    const std::filesystem::path& folder, const SilentDisks& silent);

// Every prefix that a launcher lists, or that is found where players keep them, the likeliest first.
std::vector<std::filesystem::path> wine_prefixes(const SilentDisks& silent);

// The file or folder that Windows programs in the prefix know by this path, whatever its letter case and
// slashes. Without a drive it lies on C:. Nothing when it does not exist or lies on a silent disk.
std::optional<std::filesystem::path> find_in_prefix(
    const std::filesystem::path& prefix, std::string_view windowsPath, const SilentDisks& silent);

// What starts Windows programs in a prefix: their path and arguments follow.
struct WineCommand {
    std::string program;
    std::map<std::string, std::string> environment;
};

// For a prefix that no launcher lists. Nothing when its Wine is not known: another one must not touch it.
std::optional<WineCommand> wine_for(const std::filesystem::path& prefix);

}  // namespace tallowick
