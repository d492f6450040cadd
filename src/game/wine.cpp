#include "wine.h"

#include <algorithm>
#include <cstdlib>

#include "files.h"
#include "silent_disks.h"
#include "system.h"
#include "text.h"

namespace tallowick {
namespace {

// A folder that one of a program's settings names, from a file of lines such as "key: value".
std::optional<fs::path> folder_setting(const fs::path& file, std::string_view key) {
    const auto settings = read_file(file).value_or("");
    for (const auto line : split(settings, '\n')) {
        auto value = trim(line);
        if (!value.starts_with(key)) continue;
        value = trim(value.substr(key.size()));
        if (value.size() > 1 && (value.front() == '"' || value.front() == '\'')) {
            value = value.substr(1, value.size() - 2);
        }
        if (value.starts_with("~/")) return home_folder() / value.substr(2);
        if (value.starts_with('/')) return value;
    }
    return std::nullopt;
}

std::vector<fs::path> possible_prefixes() {
    const auto home = home_folder(), data = data_home();
    std::vector<fs::path> places;
    if (const char* chosen = std::getenv("WINEPREFIX"); chosen != nullptr && *chosen == '/')
        places.push_back(chosen);
    places.push_back(home / ".wine");

    struct Collection {
        fs::path folder;
        std::string_view inner = ".";  // of each child
    };
    std::vector<Collection> collections = {
        {home / "Games"},
        {home / "Games/Heroic/Prefixes/default"},
        {home / "Games/Heroic/Prefixes/default", "pfx"},
        {home / "Games/umu"},
        {home / "Faugus"},
        {home / ".PlayOnLinux/wineprefix"},
    };
    const auto flatpaks = home / ".var/app";
    const auto lutris = flatpaks / "net.lutris.Lutris";
    for (const auto& settings : {config_home(), data, lutris / "config", lutris / "data"}) {
        const auto games = folder_setting(settings / "lutris/system.yml", "game_path:");
        if (games) collections.push_back({*games});
    }
    for (const auto& programs : {data, flatpaks / "com.usebottles.bottles/data"}) {
        const auto own = folder_setting(programs / "bottles/data.yml", "custom_bottles_path:");
        collections.push_back({programs / "bottles/bottles"});
        if (own) collections.push_back({*own});
    }
    for (const auto& steam : {home / ".steam/steam",
             data / "Steam",
             flatpaks / "com.valvesoftware.Steam/.local/share/Steam",
             home / "snap/steam/common/.local/share/Steam"}) {
        collections.push_back({steam / "steamapps/compatdata", "pfx"});
    }
    const SilentDisks silent;
    for (const auto& [folder, inner] : collections) {
        if (silent.hold(folder)) continue;
        for (const auto& child : entries_of(folder)) places.push_back(child.path() / inner);
    }
    std::erase_if(places, [&](const fs::path& place) { return silent.hold(place / "dosdevices"); });
    return places;
}

// How many folders deep the prefix's innermost drive lies that holds the place; 0 when none does.
std::ptrdiff_t depth_of_drive(const fs::path& prefix, const fs::path& place, const SilentDisks& silent) {
    std::ptrdiff_t deepest = 0;
    for (const auto& link : entries_of(prefix / "dosdevices")) {
        if (silent.hold(link)) continue;
        std::error_code error;
        const auto drive = fs::canonical(link, error);
        if (std::mismatch(drive.begin(), drive.end(), place.begin(), place.end()).first == drive.end())
            deepest = std::max(deepest, std::distance(drive.begin(), drive.end()));
    }
    return deepest;
}

}  // namespace

std::vector<fs::path> wine_prefixes() {
    std::vector<fs::path> prefixes;
    for (const auto& place : possible_prefixes()) {
        std::error_code error;
        const auto prefix = fs::canonical(place, error);
        if (error || !fs::is_directory(prefix / "dosdevices", error)) continue;
        if (std::find(prefixes.begin(), prefixes.end(), prefix) == prefixes.end()) prefixes.push_back(prefix);
    }
    return prefixes;
}

std::optional<fs::path> find_in_prefix(const fs::path& prefix, std::string_view windowsPath) {
    std::string path(windowsPath);
    std::replace(path.begin(), path.end(), '\\', '/');
    std::string drive = "c:";
    if (path.size() > 1 && path[1] == ':') {
        drive = ascii_lower(path.substr(0, 2));
        path.erase(0, 2);
    }
    path.erase(0, path.find_first_not_of('/'));
    return child_ignoring_case(prefix / "dosdevices" / drive, path);
}

std::optional<fs::path> prefix_of(const fs::path& place) {
    const SilentDisks silent;
    std::optional<fs::path> nearest;
    std::ptrdiff_t deepest = 1;  // that is the whole file system, which nearly every prefix has as Z:
    for (const auto& prefix : wine_prefixes()) {
        const auto depth = depth_of_drive(prefix, place, silent);
        if (depth > deepest) nearest = prefix, deepest = depth;
    }
    return nearest;
}

}  // namespace tallowick
