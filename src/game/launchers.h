#pragma once

#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

#include "silent_disks.h"

// Most players installed the game with a launcher that brings its own Wine. Its prefixes must only be used
// with that Wine: any other would convert them, and while it runs, the launcher cannot start the game.
namespace tallowick {

struct Launcher;

// A Wine prefix that a launcher made, with one program from the launcher's list.
struct LauncherEntry {
    std::filesystem::path prefix;  // or the folder that holds it as `pfx`
    std::string command;           // holds the program and its arguments; if empty, only the prefix is known
    std::string key;               // the launcher's own name for the entry
    bool startsAny = false;        // the launcher can start any program in the prefix, with arguments
    bool inFlatpak = false;
    const Launcher* launcher = nullptr;
};

// The entries of all launchers, read from the launchers' own files. A launcher may have been removed since.
std::vector<LauncherEntry> launcher_entries(const SilentDisks& silent);

std::string_view name_of(const Launcher& launcher);  // the name that players know

struct WindowsProgram {
    std::filesystem::path path;
    std::string argument;
};

// Asks the launcher to start the program, if it can start any, or else the entry itself, as the launcher's
// own shortcuts do. Returns false if the launcher or the entry no longer exists.
bool start(const LauncherEntry& entry, const WindowsProgram& program);

}  // namespace tallowick
