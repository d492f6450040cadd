/*
 * Gathers folders that may hold the game, turns them into clients and gives namesakes different
 * names. The player's own folders are searched before the usual places, and one Search object goes
 * through both, so its set of taken add-ons folders keeps a client from being listed twice. Disks
 * that do not answer are recognized before a folder is read, since reading there would block. The
 * result is sorted and then told apart by name. The commands at the end change the stored folders
 * and repeat the whole search.
 */
#include "discovery.h"

#include <algorithm>
#include <tuple>

#include "app_config.h"
#include "battlenet.h"
#include "files.h"
#include "silent_disks.h"
#include "text.h"
#include "wine.h"

namespace tallowick {
namespace {

// A folder in which to look for the game.
struct Root {
    fs::path folder;
    bool manual = false;  // the player added this folder
};

// The same installation may appear here more than once, from a usual place and from the launcher's
// list. That does no harm, since Search drops what is already taken.
std::vector<Root> usual_roots(const SilentDisks& silent) {
    std::vector<Root> roots;
    for (const auto& prefix : wine_prefixes(silent)) {
        for (const std::string drive : {"C:", "D:", "E:", "F:", "G:"}) {
            for (const auto* folder : {"/Program Files (x86)", "/Program Files", "", "/Games"}) {
                auto game = find_in_prefix(prefix, drive + folder + "/World of Warcraft", silent);
                if (game) roots.push_back({std::move(*game)});
            }
        }
        for (auto& folder : installed_games(prefix, silent)) roots.push_back({std::move(folder)});
    }
    return roots;
}

// Names that are not valid UTF-8 are left out, so flavor folders with such names are not found.
std::vector<std::string> names_in(const fs::path& folder) {
    std::vector<std::string> names;
    for (const auto& entry : entries_of(folder)) {
        std::string name = entry.path().filename();
        if (is_utf8(name)) names.push_back(std::move(name));
    }
    return names;
}

// One search through all folders. A client that is found from two of them belongs to the first.
class Search {
public:
    // Keeps a reference, so the SilentDisks object has to live longer than the search.
    explicit Search(const SilentDisks& silent) : silent_(silent) {}

    // Tries the folder itself as a flavor folder, then the folders inside it, and last, if the
    // player added it, as a bare add-ons folder. A folder whose client is already taken gets as
    // far as the last step, which checks `taken_` as well.
    void probe(const Root& root) {
        if (!is_reachable(root.folder)) return;
        const auto name = root.folder.filename().native();
        const auto flavor = flavor_from_folder_name(name);
        if (flavor && add(root.folder, *flavor, name, root.manual)) return;
        const bool found = probe_flavor_folders(root);
        if (!found && root.manual) add_custom_folder(root.folder);
    }

    std::vector<WowClient> clients;

private:
    // The add-ons folder may be on another disk, so that disk has to answer, too.
    bool is_reachable(const fs::path& folder) const {
        std::error_code error;
        // The disk is asked about first: is_directory on a silent disk would not return.
        return !silent_.hold(folder / "Interface/AddOns") && fs::is_directory(folder, error);
    }

    bool add(const fs::path& folder, Flavor flavor, std::string flavorDir, bool manual) {
        // Checked again because a flavor folder can be a link to another disk than the folder
        // around it.
        if (!is_reachable(folder)) return false;
        auto client = build_wow_client(folder, flavor, std::move(flavorDir), manual, taken_);
        if (client) clients.push_back(std::move(*client));
        // Moving the client out leaves the optional filled, so this still tells whether one was
        // built.
        return client.has_value();
    }

    bool probe_flavor_folders(const Root& root) {
        auto names = names_in(root.folder);
        bool found = false;
        // Known folders come first, in the order of the flavor table. Their names are then erased
        // in every letter case, or the loop below would add them again as unknown flavors. The
        // path keeps the spelling on the disk, while the client gets the table's spelling.
        for (const auto& known : flavor_folders()) {
            const auto same = [&](const std::string& name) { return equal_ignoring_case(name, known.name); };
            const auto name = std::find_if(names.begin(), names.end(), same);
            if (name == names.end()) continue;
            found |= add(root.folder / *name, known.flavor, std::string(known.name), root.manual);
            std::erase_if(names, same);
        }
        for (const auto& name : names) {
            // At least one character has to stand between the underscores: "_x_" passes, "__" does
            // not.
            if (name.size() < 3 || !name.starts_with('_') || !name.ends_with('_')) continue;
            found |= add(root.folder / name, Flavor::unknown, name, root.manual);
        }
        return found;
    }

    // The player chose an add-ons folder without a game around it. Nothing is created there.
    void add_custom_folder(const fs::path& folder) {
        const auto name = folder.filename().native();
        const auto found = equal_ignoring_case(name, "AddOns") ? folder : addons_folder(folder);
        std::error_code error;
        if (!fs::is_directory(found, error)) return;
        // Resolved like the add-ons folder of a normal client, so that both kinds can be compared
        // in `taken_`.
        const auto addons = fs::canonical(found, error);
        if (error || !taken_.insert(addons).second) return;
        clients.push_back({.id = addons,
            .name = "Custom (" + name + ")",
            .flavor = Flavor::unknown,
            .flavorDir = name,
            .path = folder,
            .addonsPath = addons,
            .manual = true});
    }

    const SilentDisks& silent_;
    std::set<fs::path> taken_;
};

// Removes slashes at the end, so that the path has a file name. If the player chose the add-ons folder of a
// client, the client's folder is used.
fs::path custom_folder(std::string_view path) {
    while (path.size() > 1 && path.ends_with('/')) path.remove_suffix(1);
    // For "/games/_retail_/Interface/AddOns" the loop removes "AddOns", then "Interface", and
    // "_retail_" is a known flavor, so the client's folder is returned. For "/backup/AddOns" it
    // arrives at "backup", which is none, so the player's path is kept.
    fs::path client = path;
    for (const auto* inner : {"AddOns", "Interface"}) {
        if (equal_ignoring_case(client.filename().native(), inner)) client = client.parent_path();
    }
    return flavor_from_folder_name(client.filename().native()) ? client : fs::path(path);
}

bool has_component(const fs::path& path, const fs::path& name) {
    return std::find(path.begin(), path.end(), name) != path.end();
}

// A folder name that tells this client from others with the same name: the innermost one that only this
// client's path contains. Names that every Wine prefix has are not used.
std::string telling_folder(const WowClient& client, const std::vector<WowClient>& clients) {
    // The path is walked from the outside in, so the last match is the innermost. For
    // "/a/one/drive_c/World of Warcraft" and "/a/two/drive_c/World of Warcraft" the result is
    // "one" for the first. It is empty if nothing differs. `client` has to be an element of
    // `clients`, because it is left out of the comparison by its address.
    constexpr std::string_view usual[] = {"drive_c", "pfx", "Program Files (x86)", "Program Files"};
    std::string telling;
    for (const auto& folder : fs::path(client.path)) {
        const auto isShared = [&](const WowClient& other) {
            return &other != &client && other.name == client.name && has_component(other.path, folder);
        };
        if (!has_ignoring_case(usual, folder.native()) && std::ranges::none_of(clients, isShared))
            telling = folder;
    }
    return telling;
}

// Two installations of the same flavor would have the same name.
void tell_apart(std::vector<WowClient>& clients) {
    // The folders are found for all clients before a name changes. Otherwise, once the first of
    // two namesakes was renamed, the second would seem to be alone and get no folder.
    std::vector<std::string> folders;
    for (const auto& client : clients) {
        const auto isNamesake = [&](const WowClient& other) { return other.name == client.name; };
        const bool isAlone = std::ranges::count_if(clients, isNamesake) == 1;
        folders.push_back(isAlone ? "" : telling_folder(client, clients));
    }
    for (std::size_t i = 0; i != clients.size(); ++i) {
        if (!folders[i].empty()) clients[i].name += " (" + to_utf8(folders[i]) + ")";
    }
}

}  // namespace

std::vector<WowClient> discover_wow_installs(const std::vector<std::string>& customPaths) {
    const SilentDisks silent;
    Search search(silent);
    // The player's folders go first, so a client that is also in a usual place counts as added by
    // the player.
    for (const auto& path : customPaths) search.probe({custom_folder(path), true});
    for (const auto& root : usual_roots(silent)) search.probe(root);
    std::stable_sort(
        search.clients.begin(), search.clients.end(), [](const WowClient& one, const WowClient& other) {
            return std::tie(one.name, one.path) < std::tie(other.name, other.path);
        });
    tell_apart(search.clients);
    // A member of a local object is not moved by itself on return; without the move, the list
    // would be copied.
    return std::move(search.clients);
}

std::vector<WowClient> discover_wow_clients(const AppStore& store) {
    return discover_wow_installs(store.read_config().customPaths);
}

std::vector<WowClient> add_custom_wow_path(AppStore& store, const std::string& path) {
    const auto paths = store.read_config().customPaths;
    // Compared as text, so "/games" and "/games/" are stored as two entries, though the search
    // finds their clients once.
    if (std::find(paths.begin(), paths.end(), path) == paths.end()) {
        store.update_config([&](AppConfig& config) { config.customPaths.push_back(path); });
    }
    return discover_wow_clients(store);
}

std::vector<WowClient> remove_custom_wow_path(AppStore& store, const std::string& path) {
    store.update_config([&](AppConfig& config) { std::erase(config.customPaths, path); });
    return discover_wow_clients(store);
}

std::vector<std::string> silent_disks(const std::vector<std::string>& known) {
    for (;;) {
        const SilentDisks silent;
        std::vector<std::string> places;
        for (const auto& mount : silent.mounts()) places.push_back(to_utf8(mount.native()));
        // With no silent disk there is nothing to wait for, so an empty list returns at once, even
        // if the caller knows it already. The comparison depends on order, so `known` should be an
        // earlier result, unchanged.
        if (places.empty() || places != known) return places;
        silent.wait_for_one();
    }
}

}  // namespace tallowick
