/*
 * Lists the bottles and the games that run without one, and builds the bottles-cli command for
 * either. Bottles are marked startsAny and get the program that the caller wants, while games can
 * only be started by their key.
 */
#include "launcher.h"
#include "yaml.h"

namespace tallowick {
namespace {

// Games that Bottles runs without a bottle. Each has a prefix of its own.
void add_umu_games(std::vector<LauncherEntry>& entries, const LauncherFolders& folders) {
    const auto umu = folders.data / "bottles/umu";
    for (const auto& game : folders.list(umu / "games")) {
        const auto about = read_file(game.path() / "game.yml").value_or("");
        const auto prefix = yaml_text(about, {"prefix", "path"});
        if (!prefix) continue;
        // An absolute prefix replaces `umu`, and a relative one is taken from there. The whole
        // file serves as the command, since detour_of only searches it for program names and
        // options.
        entries.push_back(
            {.prefix = umu / folder_named(*prefix), .command = about, .key = game.path().filename()});
    }
}

std::vector<LauncherEntry> entries(const LauncherFolders& folders) {
    const auto data = folders.data / "bottles";
    std::vector<fs::path> parents = {data / "bottles"};
    const auto settings = read_file(data / "data.yml").value_or("");
    // The player's own folder is searched in addition to the usual one, which may still hold older
    // bottles.
    if (const auto own = yaml_text(settings, {"custom_bottles_path"})) parents.push_back(folder_named(*own));

    std::vector<LauncherEntry> entries;
    for (const auto& parent : parents) {
        for (const auto& child : folders.list(parent)) {
            // If the player moved a bottle, only a small file with its new path is left here.
            const auto sign = read_file(child.path() / "placeholder.yml").value_or("");
            const fs::path bottle = yaml_text(sign, {"Path"}).value_or(child.path());
            if (folders.silent.hold(bottle)) continue;
            const auto name = yaml_text(read_file(bottle / "bottle.yml").value_or(""), {"Name"});
            // The command line addresses a bottle by this name, not by its folder, so one without
            // a name is left out.
            if (name) entries.push_back({.prefix = bottle, .key = *name, .startsAny = true});
        }
    }
    add_umu_games(entries, folders);
    return entries;
}

std::vector<std::string> arguments(
    const LauncherFolders&, const LauncherEntry& entry, const WindowsProgram& program) {
    if (!entry.startsAny) return {"umu", "run", "--game", entry.key};
    return {"run", "-b", entry.key, "-e", program.path, "--", program.argument};
}

}  // namespace

const Launcher bottles = {
    "Bottles", "bottles-cli", "com.usebottles.bottles", "bottles-cli", entries, arguments};

}  // namespace tallowick
