/*
 * Reads the games from Lutris's YAML files and looks up their numbers in its database only when
 * one is started. The link between the two is the file's name without its extension, which is the
 * entry's key and the database's `configpath`.
 */
#include <sqlite3.h>

#include <memory>

#include "launcher.h"
#include "yaml.h"

namespace tallowick {
namespace {

// The prefix that contains the program on its drive C:.
fs::path prefix_around(const fs::path& program) {
    // Climbs from the program towards the root: "/games/wow/drive_c/wow.exe" gives "/games/wow".
    for (auto folder = program; folder.has_relative_path(); folder = folder.parent_path()) {
        if (folder.filename() == "drive_c") return folder.parent_path();
    }
    return {};
}

std::vector<LauncherEntry> entries(const LauncherFolders& folders) {
    std::error_code error;
    const bool isInConfig = fs::is_directory(folders.config / "lutris", error);
    std::vector<LauncherEntry> entries;
    for (const auto& file : folders.list((isInConfig ? folders.config : folders.data) / "lutris/games")) {
        if (!has_extension(file.path(), ".yml")) continue;
        const auto game = read_file(file).value_or("");
        const auto prefix = folder_named(yaml_text(game, {"game", "prefix"}).value_or(""));
        // An absolute program path replaces the prefix here, and a relative one is taken from it.
        const auto program = prefix / folder_named(yaml_text(game, {"game", "exe"}).value_or(""));
        entries.push_back({.prefix = prefix.empty() ? prefix_around(program) : prefix,
            .command = program.native() + " " + yaml_text(game, {"game", "args"}).value_or(""),
            .key = file.path().stem()});
    }
    return entries;
}

// Lutris needs a game's number in its database to start it.
std::vector<std::string> arguments(
    const LauncherFolders& folders, const LauncherEntry& entry, const WindowsProgram&) {
    sqlite3* opened = nullptr;
    const auto file = folders.data / "lutris/pga.db";
    const int failure = sqlite3_open_v2(file.c_str(), &opened, SQLITE_OPEN_READONLY, nullptr);
    // SQLite can return a handle even when opening fails, so it gets its owner before the check.
    const std::unique_ptr<sqlite3, int (*)(sqlite3*)> database(opened, sqlite3_close);
    if (failure) return {};
    sqlite3_busy_timeout(opened, 1000);

    sqlite3_stmt* prepared = nullptr;
    sqlite3_prepare_v2(opened, "SELECT id FROM games WHERE configpath = ?", -1, &prepared, nullptr);
    // Declared after the database and so destroyed before it: SQLite does not close a database
    // that still has statements.
    const std::unique_ptr<sqlite3_stmt, int (*)(sqlite3_stmt*)> question(prepared, sqlite3_finalize);
    // SQLITE_STATIC makes no copy of the key, so the entry must live as long as the statement.
    sqlite3_bind_text(prepared, 1, entry.key.c_str(), -1, SQLITE_STATIC);
    if (!prepared || sqlite3_step(prepared) != SQLITE_ROW) return {};
    return {"lutris:rungameid/" + std::to_string(sqlite3_column_int64(prepared, 0))};
}

}  // namespace

const Launcher lutris = {"Lutris", "lutris", "net.lutris.Lutris", {}, entries, arguments};

}  // namespace tallowick
