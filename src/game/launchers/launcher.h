#pragma once

#include "files.h"
#include "launchers.h"

// What the files of this folder have in common: each knows one launcher.
namespace tallowick {

// Where a launcher keeps its files. A Flatpak has a home of its own for them.
struct LauncherFolders {
    fs::path home, data, config;
    const SilentDisks& silent;

    // What lies in a folder, which players may have moved to any disk.
    std::vector<fs::directory_entry> list(const fs::path& folder) const;
};

struct Launcher {
    std::string_view name;
    std::string_view program;
    std::string_view flatpak;         // its id; none: there is no Flatpak
    std::string_view flatpakProgram;  // where the Flatpak would start another one by itself

    std::vector<LauncherEntry> (*entries)(const LauncherFolders& folders);
    // Makes the program start the entry. Empty when it no longer has it.
    std::vector<std::string> (*arguments)(
        const LauncherFolders& folders, const LauncherEntry& entry, const WindowsProgram& program);
};

extern const Launcher lutris, bottles, steam, heroic, faugus, playOnLinux;

// Prefixes that lie where the launcher makes them, whatever it still has in its list.
void add_prefixes_in(
    std::vector<LauncherEntry>& entries, const LauncherFolders& folders, const fs::path& place);

// A folder as settings write it, perhaps with "~" for the player's home.
fs::path folder_named(const std::string& text);

}  // namespace tallowick
