#include "moved_clients.h"

#include <sys/stat.h>

#include <algorithm>
#include <array>
#include <map>
#include <set>

#include "app_config.h"
#include "discovery.h"
#include "failure.h"
#include "files.h"
#include "rollback_snapshots.h"
#include "silent_disks.h"
#include "text.h"

namespace tallowick {
namespace {

// Where a client is or was, as state.json writes it: the path of its add-ons folder in lower case, with "\".
using Place = std::string;

Place place_of(const WowClient& client) { return strip_verbatim_prefix(client.addonsPath); }

// The name of the flavor folder, such as "_retail_"; empty for a place that has none.
std::string_view kind_of(std::string_view place) {
    const auto names = split(place, '\\');
    const bool isUsual = names.size() > 3 && names.back() == "addons" && *(names.end() - 2) == "interface";
    return isUsual ? *(names.end() - 3) : std::string_view();
}

// Whether a disk may be missing here: the folder is where disks are mounted, and none is.
bool awaits_disk(const fs::path& folder) {
    const auto is_on_disk_of = [&](const char* other) {
        struct stat one, two;
        return ::stat(folder.c_str(), &one) == 0 && ::stat(other, &two) == 0 && one.st_dev == two.st_dev;
    };
    return std::ranges::any_of(std::to_array({"/media", "/run/media", "/mnt"}),
        [&](const char* disks) { return path_is_inside(folder, disks) && is_on_disk_of(disks); });
}

// Nothing is called gone on a disk that does not answer or is unplugged.
bool is_there(const Place& place) {
    const SilentDisks silent;
    fs::path folder = "/";
    for (const auto name : split(place, '\\')) {
        if (name.empty()) continue;
        const auto entries = entries_of(folder);
        const auto child = std::ranges::find_if(entries, [&](const fs::directory_entry& entry) {
            return ascii_lower(entry.path().filename().native()) == name;
        });
        if (child == entries.end()) return awaits_disk(folder);
        folder = child->path();
        if (silent.hold(folder)) return true;
    }
    return true;
}

// The places that only the guide knows of.
std::set<Place> places_of_characters(const GuidePersistedState& state) {
    std::set<Place> places;
    for (const auto& character : state.characters) {
        if (character.clientId) places.insert(strip_verbatim_prefix(*character.clientId));
    }
    for (const auto& [clientId, character] : state.lastCharacterByClient)
        places.insert(strip_verbatim_prefix(clientId));
    return places;
}

// A new installation has none of the add-ons.
bool has_its_addons(const WowClient& client, const std::vector<TrackedAddon>& addons) {
    return addons.empty() || std::ranges::any_of(addons, [&](const TrackedAddon& addon) {
        return std::ranges::any_of(addon.folders, [&](const std::string& name) {
            return child_ignoring_case(client.addonsPath, name).has_value();
        });
    });
}

void move_addon_records(AppStore& store, const Place& from, const WowClient& to) {
    auto before = from;
    std::ranges::replace(before, '\\', '/');
    for (const auto& addon : store.tracked_addons_for_client(from)) {
        const auto snapshot = [&](const std::string& addonsPath) {
            return rollback_snapshot_path(store, addonsPath, addon.provider, addon.externalId);
        };
        std::error_code none;
        fs::rename(snapshot(before), snapshot(to.addonsPath), none);
    }
    store.update_state([&](PersistedState& state) {
        client_list(state, to.addonsPath) = client_list(state, from);
        state.clients.erase(from);
    });
}

void move_guide_records(GuidePersistedState& state, const Place& from, const WowClient& to) {
    const auto follow = [&](auto& records) {
        for (auto& record : records) {
            if (record.clientId && strip_verbatim_prefix(*record.clientId) == from) record.clientId = to.id;
        }
    };
    follow(state.characters);
    follow(state.removed);
    for (const auto& [clientId, character] : std::map(state.lastCharacterByClient)) {
        if (strip_verbatim_prefix(clientId) != from) continue;
        state.lastCharacterByClient.erase(clientId);
        state.lastCharacterByClient[to.id] = character;
    }
}

void move_choices(AppConfig& config, const Place& from, const WowClient& to) {
    const auto follow = [&](std::string& clientId) {
        if (strip_verbatim_prefix(clientId) == from) clientId = to.id;
    };
    if (config.selectedClientId) follow(*config.selectedClientId);
    if (config.favoriteClientId) follow(*config.favoriteClientId);
    std::ranges::for_each(config.clientOrder, follow);
}

}  // namespace

void follow_moved_clients(AppStore& store, GuideStore& guide, const std::vector<WowClient>& clients) {
    std::set<Place> known, found;
    for (const auto& [place, addons] : store.read_state().clients) {
        if (!addons.empty()) known.insert(strip_verbatim_prefix(place));
    }
    for (const auto& client : clients) found.insert(place_of(client));
    if (std::ranges::includes(known, found)) return;  // most often; the guide's file is large

    const std::lock_guard guard(guide.lock);
    known.merge(places_of_characters(guide.progress.read()));
    for (const auto& client : clients) {
        const auto place = place_of(client);
        const auto kind = kind_of(place);
        if (kind.empty() || known.contains(place)) continue;
        std::vector<Place> gone;
        for (const auto& other : known) {
            if (kind_of(other) == kind && !found.contains(other) && !is_there(other)) gone.push_back(other);
        }
        if (gone.size() != 1) continue;  // of two that are gone nobody can tell which one this is
        const auto addons = store.tracked_addons_for_client(gone[0]);
        const auto may_be_it = [&](const WowClient& other) {
            return kind_of(place_of(other)) == kind && !known.contains(place_of(other)) &&
                   has_its_addons(other, addons);
        };
        if (!may_be_it(client) || std::ranges::count_if(clients, may_be_it) > 1) continue;
        guide.progress.update([&](GuidePersistedState& state) {
            move_guide_records(state, gone[0], client);
            return true;
        });
        store.update_config([&](AppConfig& config) { move_choices(config, gone[0], client); });
        move_addon_records(store, gone[0], client);  // last: until then the next look tries again
        known.erase(gone[0]);
        known.insert(place);
    }
}

std::vector<WowClient> find_clients(AppStore& store, GuideStore& guide) {
    auto clients = discover_wow_clients(store);
    try {
        follow_moved_clients(store, guide, clients);
    } catch (const Failure&) {
        // What cannot be saved today is moved tomorrow.
    }
    return clients;
}

std::vector<WowClient> add_game_folder(AppStore& store, GuideStore& guide, const std::string& path) {
    add_custom_wow_path(store, path);
    return find_clients(store, guide);
}

}  // namespace tallowick
