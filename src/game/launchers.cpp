/*
 * Gathers the entries of all launchers in one list and starts one of them on request.
 * launcher_entries asks each launcher's own functions for entries and marks these with the
 * launcher and the kind of installation. start relies on both marks to find the right folders and
 * program, so it must only get entries that came from there.
 */
#include "launchers.h"

#include <algorithm>

#include "launchers/launcher.h"
#include "system.h"

namespace tallowick {
namespace {

// The order matters: ways_to sorts stably, so among equally good entries the launcher named first
// here is tried first.
constexpr const Launcher* launchers[] = {
    &lutris, &bottles, &steam, &heroic, &faugus, &playOnLinux, &portProton, &crossOver};

// The result keeps a reference to `silent`, which must outlive it.
LauncherFolders folders_of(const Launcher& launcher, bool inFlatpak, const SilentDisks& silent) {
    if (!inFlatpak) return {home_folder(), data_home(), config_home(), silent};
    const auto home = home_folder() / ".var/app" / launcher.flatpak;
    return {home, home / "data", home / "config", silent};
}

// Checks for the program itself. A Flatpak's settings are not enough: they stay when it is removed.
bool has_flatpak(std::string_view id) {
    std::error_code error;
    return fs::exists(data_home() / "flatpak/app" / id, error) ||
           fs::exists(fs::path("/var/lib/flatpak/app") / id, error);
}

void start_flatpak(const Launcher& launcher, std::vector<std::string> arguments) {
    if (!has_flatpak(launcher.flatpak)) throw std::runtime_error("the launcher was removed");
    std::vector<std::string> all = {"run"};
    // Options for `flatpak run` must stand before the id. What follows the id goes to the
    // launcher.
    if (!launcher.flatpakProgram.empty()) all.push_back("--command=" + std::string(launcher.flatpakProgram));
    all.emplace_back(launcher.flatpak);
    std::ranges::move(arguments, std::back_inserter(all));
    start_program("flatpak", all);
}

}  // namespace

std::vector<fs::directory_entry> LauncherFolders::list(const fs::path& folder) const {
    return silent.hold(folder) ? std::vector<fs::directory_entry>() : entries_of(folder);
}

// These entries have no command, so ways_to drops them. They still tell launch_in that a launcher
// owns the prefix, which keeps it from using Wine directly.
void add_prefixes_in(
    std::vector<LauncherEntry>& entries, const LauncherFolders& folders, const fs::path& parent) {
    for (const auto& child : folders.list(parent)) entries.push_back({.prefix = child});
}

fs::path folder_named(const std::string& text) {
    // The slash is cut off with the "~", because appending an absolute path would replace the home
    // folder.
    return text.starts_with("~/") ? home_folder() / text.substr(2) : fs::path(text);
}

std::vector<LauncherEntry> launcher_entries(const SilentDisks& silent) {
    std::vector<LauncherEntry> found;
    for (const auto* launcher : launchers) {
        for (const bool inFlatpak : {false, true}) {
            // With an empty id, the folder of all Flatpaks would be taken for the launcher's home.
            if (inFlatpak && launcher->flatpak.empty()) continue;
            for (auto& entry : launcher->entries(folders_of(*launcher, inFlatpak, silent))) {
                entry.launcher = launcher;
                entry.inFlatpak = inFlatpak;
                found.push_back(std::move(entry));
            }
        }
    }
    return found;
}

std::string_view name_of(const Launcher& launcher) { return launcher.name; }

bool start(const LauncherEntry& entry, const WindowsProgram& program) {
    const auto& launcher = *entry.launcher;
    const SilentDisks silent;
    auto arguments = launcher.arguments(folders_of(launcher, entry.inFlatpak, silent), entry, program);
    // Launchers that are opened by hand leave here, before their empty program name is used.
    if (arguments.empty()) return false;
    try {
        if (entry.inFlatpak) {
            start_flatpak(launcher, std::move(arguments));
        } else if (find_program(launcher.program)) {
            start_program(launcher.program, arguments);
        } else if (!launcher.flatpak.empty() && has_flatpak(launcher.flatpak)) {
            // The player went on to the Flatpak. It has records of its own, and the same number can mean
            // another game there.
            return false;
        } else {
            // The launcher may be installed anywhere, but the desktop knows which program opens its
            // addresses.
            open_address(arguments.back());
        }
        return true;
    } catch (const std::runtime_error&) {
        // launch_in goes on to its next entry after false, so a launcher that is gone must not end
        // the search.
        return false;
    }
}

}  // namespace tallowick
