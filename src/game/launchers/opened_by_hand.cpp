/*
 * Finds prefixes by listing one folder for each of these launchers, without reading any records.
 */
#include "launcher.h"

// Launchers that only start their programs from their own windows.
namespace tallowick {
namespace {

std::vector<std::string> arguments(const LauncherFolders&, const LauncherEntry&, const WindowsProgram&) {
    // This makes start return false, so launch_in can at best tell the player which launcher to
    // open.
    return {};
}

std::vector<LauncherEntry> prefixes_in(const LauncherFolders& folders, const char* folder) {
    std::vector<LauncherEntry> entries;
    add_prefixes_in(entries, folders, folders.home / folder);
    return entries;
}

std::vector<LauncherEntry> of_port_proton(const LauncherFolders& folders) {
    return prefixes_in(folders, "PortProton/data/prefixes");
}

std::vector<LauncherEntry> of_cross_over(const LauncherFolders& folders) {
    return prefixes_in(folders, ".cxoffice");
}

}  // namespace

// Without a Flatpak id, only the normal home folder is searched.
const Launcher portProton = {"PortProton", {}, {}, {}, of_port_proton, arguments};
const Launcher crossOver = {"CrossOver", {}, {}, {}, of_cross_over, arguments};

}  // namespace tallowick
