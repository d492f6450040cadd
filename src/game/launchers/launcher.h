#pragma once

#include "files.h"
#include "launchers.h"

// The launchers' common interface. Each file of this folder knows one launcher.
namespace tallowick {

// Where a launcher keeps its files. If it is installed as a Flatpak, these are in the Flatpak's own home
// folder.
struct LauncherFolders {
    fs::path home, data, config;
    const SilentDisks& silent;

    // The entries of a folder. Players may have moved it to any disk.
    std::vector<fs::directory_entry> list(const fs::path& folder) const;
};

struct Launcher {
    std::string_view name;
    std::string_view program;
    std::string_view flatpak;  // the Flatpak's id; empty if there is none
    // The program inside the Flatpak, if it is not the one that the Flatpak starts by default.
    std::string_view flatpakProgram;

    std::vector<LauncherEntry> (*entries)(const LauncherFolders& folders);
    // The command-line arguments with which the launcher starts the entry. Empty if it cannot: for example,
    // it no longer has the entry.
    std::vector<std::string> (*arguments)(
        const LauncherFolders& folders, const LauncherEntry& entry, const WindowsProgram& program);
};

extern const Launcher lutris, bottles, steam, heroic, faugus, playOnLinux, portProton, crossOver;

// Finds prefixes in the folder where the launcher creates them, also those that are no longer in its list.
void add_prefixes_in(
    std::vector<LauncherEntry>& entries, const LauncherFolders& folders, const fs::path& parent);

// Turns a folder from a settings file into a path. "~" means the player's home.
fs::path folder_named(const std::string& text);

}  // namespace tallowick
