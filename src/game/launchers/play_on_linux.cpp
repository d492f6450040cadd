/*
 * Reads prefixes from PlayOnLinux's shortcut scripts and starts a shortcut by its file name.
 */
#include "launcher.h"
#include "text.h"

namespace tallowick {
namespace {

// The text between the first quotes after `words`.
std::string quoted_after(std::string_view script, std::string_view words) {
    const auto at = script.find(words);
    // `export WINEPREFIX="/games/wow"` gives "/games/wow". Without the words or any quotes after
    // them, the result is empty.
    const auto parts = split(at == script.npos ? "" : script.substr(at), '"');
    return parts.size() > 1 ? std::string(parts[1]) : std::string();
}

std::vector<LauncherEntry> entries(const LauncherFolders& folders) {
    std::vector<LauncherEntry> entries;
    for (const auto& file : folders.list(folders.home / ".PlayOnLinux/shortcuts")) {
        const auto script = read_file(file).value_or("");
        entries.push_back({.prefix = quoted_after(script, "export WINEPREFIX="),
            .command = script,
            .key = file.path().filename()});
    }
    // A prefix with a shortcut is found again here, but without a command, so only the shortcut's
    // entry can start the game.
    add_prefixes_in(entries, folders, folders.home / ".PlayOnLinux/wineprefix");
    return entries;
}

std::vector<std::string> arguments(
    const LauncherFolders&, const LauncherEntry& entry, const WindowsProgram&) {
    return {"--run", entry.key};
}

}  // namespace

const Launcher playOnLinux = {"PlayOnLinux", "playonlinux", {}, {}, entries, arguments};

}  // namespace tallowick
