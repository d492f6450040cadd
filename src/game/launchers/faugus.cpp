/*
 * Reads Faugus's lists of games and starts a game by its id. Both settings folders are read, the
 * newer place first, and a game that is in both gives two entries. A list that is missing or
 * cannot be read counts as empty.
 */
#include "launcher.h"
#include "record.h"

namespace tallowick {
namespace {

struct FaugusGame {
    std::string gameid, path, game_arguments, prefix;
};
constexpr auto describe(Type<FaugusGame>) {
    // Only the id may not be null, because the entry is started with it.
    return record(field<&FaugusGame::gameid>,
        field<&FaugusGame::path>(mayBeNull),
        field<&FaugusGame::game_arguments>(mayBeNull),
        field<&FaugusGame::prefix>(mayBeNull));
}

std::vector<LauncherEntry> entries(const LauncherFolders& folders) {
    std::vector<LauncherEntry> entries;
    for (const auto& settings : {folders.data, folders.config}) {  // versions before 2.0 used the latter
        const auto list = read_file(settings / "faugus-launcher/games.json").value_or("");
        for (const auto& game :
            try_read_json<std::vector<FaugusGame>>(list).value_or(std::vector<FaugusGame>()))
            entries.push_back({.prefix = game.prefix,
                .command = game.path + " " + game.game_arguments,
                .key = game.gameid});
    }
    return entries;
}

std::vector<std::string> arguments(
    const LauncherFolders&, const LauncherEntry& entry, const WindowsProgram&) {
    // The wanted program is ignored: without startsAny, the caller passes an empty one.
    return {"--game", entry.key};
}

}  // namespace

const Launcher faugus = {"Faugus",
    "faugus-launcher",
    "io.github.Faugus.faugus-launcher",
    "/app/bin/faugus-launcher",
    entries,
    arguments};

}  // namespace tallowick
