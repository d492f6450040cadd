#pragma once

#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

#include "silent_disks.h"

// Most players have the game from a launcher that brings a Wine of its own. Its prefixes work with that one
// alone: another Wine converts them, and as long as it runs there, the launcher's own start fails.
namespace tallowick {

struct Launcher;

// A prefix that a launcher keeps, and a program that it has in its list for it.
struct LauncherEntry {
    std::filesystem::path prefix;   // or the folder that holds it as `pfx`
    std::filesystem::path program;  // none: only the prefix is known
    std::string key;                // what the launcher itself calls the entry
    bool startsAny = false;         // any program of the prefix, with arguments
    bool inFlatpak = false;
    const Launcher* launcher = nullptr;
};

// Of all launchers that this player has or had, as their own records tell it.
std::vector<LauncherEntry> launcher_entries(const SilentDisks& silent);

std::string_view name_of(const Launcher& launcher);  // as players know it

struct WindowsProgram {
    std::filesystem::path path;
    std::string argument;
};

// Lets the launcher start what it has in its list, as its own shortcuts do it, or this program where it
// starts any. False when the launcher is not there, or no longer has the entry.
bool start(const LauncherEntry& entry, const WindowsProgram& program);

}  // namespace tallowick
