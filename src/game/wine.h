#pragma once

#include <filesystem>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "silent_disks.h"

// The game is a Windows program, and Wine runs it on this system. Wine keeps its files in a "prefix": a
// folder whose `dosdevices` has a link for each Windows drive.
namespace tallowick {

// Launchers keep a prefix either in a folder itself or in `pfx` below it. Returns nothing if neither is one.
std::optional<std::filesystem::path> prefix_at(
    const std::filesystem::path& folder, const SilentDisks& silent);

// Every prefix that a launcher lists or that lies in a usual place, the most likely one for the game first.
std::vector<std::filesystem::path> wine_prefixes(const SilentDisks& silent);

// Finds the file or folder for a Windows path, in any letter case and with either kind of slashes. A path
// without a drive is on C:. Returns nothing if it does not exist or its disk does not answer.
std::optional<std::filesystem::path> find_in_prefix(
    const std::filesystem::path& prefix, std::string_view windowsPath, const SilentDisks& silent);

// The command that starts Windows programs in a prefix. The program's path and arguments are appended.
struct WineCommand {
    std::string program;
    std::map<std::string, std::string> environment;
};

// The command that starts Windows programs in a prefix that no launcher lists. Returns nothing if it is not
// known which Wine the prefix was made with: another one could damage it.
std::optional<WineCommand> wine_for(const std::filesystem::path& prefix);

}  // namespace tallowick
