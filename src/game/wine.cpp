#include "wine.h"

#include <algorithm>
#include <cstdlib>

#include "files.h"
#include "launchers.h"
#include "running.h"
#include "system.h"
#include "text.h"
#include "yaml.h"

namespace tallowick {
namespace {

// The prefixes of the system's Wine: those that it uses by default, and those of winetricks.
std::vector<fs::path> own_prefixes(const SilentDisks& silent) {
    std::vector<fs::path> prefixes;
    if (const char* chosen = std::getenv("WINEPREFIX"); chosen != nullptr && *chosen == '/')
        prefixes.push_back(chosen);
    prefixes.push_back(home_folder() / ".wine");
    const auto winetricks = data_home() / "wineprefixes";
    if (silent.hold(winetricks)) return prefixes;
    for (const auto& prefix : entries_of(winetricks)) prefixes.push_back(prefix);
    return prefixes;
}

// Folders in which launchers create prefixes. Some launchers keep no list, or removed a prefix from it.
std::vector<fs::path> collections() {
    const auto home = home_folder();
    std::vector<fs::path> folders = {home / "Games",
        home / "Games/Heroic/Prefixes",
        home / "Games/Heroic/Prefixes/default",
        home / "Games/umu",
        home / "Faugus"};
    const auto lutris = home / ".var/app/net.lutris.Lutris";
    for (const auto& settings : {config_home(), data_home(), lutris / "config", lutris / "data"}) {
        const auto system = read_file(settings / "lutris/system.yml").value_or("");
        if (const auto games = yaml_text(system, {"system", "game_path"})) folders.emplace_back(*games);
    }
    return folders;
}

// The Proton that last used the prefix. The file `config_info` names a folder somewhere inside that Proton.
std::optional<fs::path> proton_of(const fs::path& folder) {
    const auto text = read_file(folder / "config_info").value_or("");
    const auto lines = split(text, '\n');
    std::error_code error;
    for (fs::path inner = lines.size() > 1 ? lines[1] : ""; inner.has_relative_path();
        inner = inner.parent_path()) {
        if (fs::is_regular_file(inner / "proton", error)) return inner;
    }
    return std::nullopt;
}

// Whether the system's Wine was the last to use the prefix. Then it has nothing to convert there.
bool is_of(const fs::path& wine, const fs::path& prefix) {
    const auto made = time_of_change(wine.parent_path().parent_path() / "share/wine/wine.inf");
    const auto used = read_file(prefix / ".update-timestamp").value_or("");
    return made && trim_ascii(used) == std::to_string(*made);
}

}  // namespace

std::optional<fs::path> prefix_at(const fs::path& folder, const SilentDisks& silent) {
    for (const auto& candidate : {folder, folder / "pfx"}) {
        std::error_code error;
        if (folder.empty() || silent.hold(candidate / "dosdevices")) continue;
        if (fs::is_directory(candidate / "dosdevices", error)) return canonical_or_same(candidate);
    }
    return std::nullopt;
}

std::vector<fs::path> wine_prefixes(const SilentDisks& silent) {
    auto candidates = own_prefixes(silent);
    for (auto& entry : launcher_entries(silent)) candidates.push_back(std::move(entry.prefix));
    for (const auto& folder : collections()) {
        if (silent.hold(folder)) continue;
        for (const auto& child : entries_of(folder)) candidates.push_back(child);
    }
    std::vector<fs::path> prefixes;
    for (const auto& candidate : candidates) {
        auto prefix = prefix_at(candidate, silent);
        if (prefix && std::ranges::find(prefixes, *prefix) == prefixes.end())
            prefixes.push_back(std::move(*prefix));
    }
    return prefixes;
}

std::optional<fs::path> find_in_prefix(
    const fs::path& prefix, std::string_view windowsPath, const SilentDisks& silent) {
    std::string path(windowsPath);
    std::replace(path.begin(), path.end(), '\\', '/');
    std::string drive = "c:";
    if (path.size() > 1 && path[1] == ':') {
        drive = ascii_lower(path.substr(0, 2));
        path.erase(0, 2);
    }
    path.erase(0, path.find_first_not_of('/'));
    const auto root = prefix / "dosdevices" / drive;
    return silent.hold(root / path) ? std::nullopt : child_ignoring_case(root, path);
}

std::optional<WineCommand> wine_for(const fs::path& prefix) {
    const auto folder = prefix.filename() == "pfx" ? prefix.parent_path() : prefix;
    const bool isInUse = wine_runs_in(prefix);
    if (const auto proton = proton_of(folder)) {
        WineCommand command{"umu-run", {{"WINEPREFIX", folder}, {"PROTONPATH", *proton}}};
        if (isInUse) command.environment["PROTON_VERB"] = "runinprefix";
        return command;
    }
    const auto wine = find_program("wine");
    const auto own = own_prefixes(SilentDisks());
    const bool isOwn =
        std::ranges::any_of(own, [&](const auto& one) { return canonical_or_same(one) == prefix; });
    // After an update, Wine converts its prefixes. It does not do so while another version of Wine runs
    // there.
    if (!wine || !(is_of(*wine, prefix) || (isOwn && !isInUse))) return std::nullopt;
    return WineCommand{"wine", {{"WINEPREFIX", prefix}}};
}

}  // namespace tallowick
