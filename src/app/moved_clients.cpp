#include "moved_clients.h"

#include <algorithm>
#include <map>
#include <set>
#include <tuple>

#include "app_config.h"
#include "discovery.h"
#include "failure.h"
#include "files.h"
#include "guide_characters.h"
#include "rollback_snapshots.h"
#include "settings_backups.h"
#include "silent_disks.h"
#include "text.h"
#include "toc.h"

namespace tallowick {
namespace {

// Where a client is or was, as state.json writes it: the path of its add-ons folder in lower case, with "\".
using Place = std::string;
using Addons = std::vector<TrackedAddon>;

Place place_of(const WowClient& client) { return strip_verbatim_prefix(client.addonsPath); }

bool is_at(const std::optional<std::string>& clientId, const Place& place) {
    return clientId && strip_verbatim_prefix(*clientId) == place;
}

// The name of the flavor folder, such as "_retail_"; empty for add-ons that lie elsewhere and are linked
// there.
std::string_view kind_of(std::string_view place) {
    const auto names = split(place, '\\');
    const bool isUsual = names.size() > 3 && names.back() == "addons" && *(names.end() - 2) == "interface";
    return isUsual ? *(names.end() - 3) : std::string_view();
}

bool may_be_of_kind(const WowClient& client, const Place& place) {
    const auto kind = kind_of(place);
    return kind.empty() || equal_ignoring_case(kind, client.flavorDir);
}

// The add-ons folder to which the place leads today, by links, too. Empty when there is none.
fs::path folder_at(const Place& place) {
    const SilentDisks silent;
    fs::path folder = "/";
    for (const auto name : split(place, '\\')) {
        if (name.empty()) continue;
        const auto child = child_ignoring_case(folder, name);
        if (!child || silent.hold(*child)) return {};
        folder = *child;
    }
    return canonical_or_same(folder);
}

// What the program knows of all clients, found or not.
struct Known {
    std::map<Place, Addons> addons;  // empty for those that only the guide knows of
    std::set<Place> found;           // now
    std::set<Place> lost;            // they were not found last time
};

Known read_known(const AppStore& store, const std::vector<WowClient>& clients) {
    auto state = store.read_state();
    Known known;
    for (const auto& client : clients) known.found.insert(place_of(client));
    for (auto& [place, addons] : state.clients) {
        if (!addons.empty()) known.addons[strip_verbatim_prefix(place)] = std::move(addons);
    }
    known.lost.insert(state.lostClients.begin(), state.lostClients.end());
    return known;
}

void add_places_of_characters(Known& known, const GuidePersistedState& state) {
    for (const auto& character : state.characters) {
        if (character.clientId) known.addons.try_emplace(strip_verbatim_prefix(*character.clientId));
    }
}

std::set<Place> not_found(const Known& known) {
    std::set<Place> places;
    for (const auto& [place, addons] : known.addons) {
        if (!addons.empty() && !known.found.contains(place)) places.insert(place);
    }
    return places;
}

// Whether a client is where it was last time.
bool is_known(const WowClient& client, const Known& known) {
    const auto place = place_of(client);
    return known.addons.contains(place) && !known.lost.contains(place);
}

// How many of these add-ons the client has, and how many in the very version.
struct Likeness {
    std::size_t there = 0, same = 0;
};

Likeness likeness(const WowClient& client, const Addons& addons) {
    Likeness likeness;
    for (const auto& addon : addons) {
        std::vector<std::string> versions;
        for (const auto& name : addon.folders) {
            const auto folder = child_ignoring_case(client.addonsPath, name);
            const auto info = folder ? read_addon_folder(*folder, client.flavor) : std::nullopt;
            if (info) versions.push_back(info->version);
        }
        likeness.there += !versions.empty();
        likeness.same += std::ranges::find(versions, addon.folderVersion) != versions.end();
    }
    return likeness;
}

// Another program may have brought the one or other.
bool is_like(const Likeness& likeness, const Addons& addons) { return 2 * likeness.there >= addons.size(); }

// Whose records a client begins with.
struct Origin {
    Place place;
    bool isLinked = false;  // the place leads to the client, and will never be another one
};

// The place of the same kind that leads to the client, or most of whose add-ons it has. A client that comes
// back to where it was has its own records still, unless it was elsewhere meanwhile, where they fit better.
std::optional<Origin> origin_of(const WowClient& client, const Known& known) {
    const auto own = place_of(client);
    const bool isBack = known.addons.contains(own);
    std::optional<Origin> origin;
    std::tuple<bool, std::size_t, bool, bool> best;
    for (const auto& [place, addons] : known.addons) {
        const bool isOwn = place == own, isGone = !known.found.contains(place);
        if (!isOwn && (!may_be_of_kind(client, place) || (isBack && !isGone))) continue;
        const auto like = likeness(client, addons);
        const bool isLinked = isGone && folder_at(place) == client.addonsPath;
        const bool isLike = is_like(like, addons) && (isGone || !addons.empty());
        const std::tuple rank(isLinked, like.same, isOwn, isGone);
        if ((isOwn || isLinked || isLike) && (!origin || rank > best))
            origin = {place, isLinked}, best = rank;
    }
    if (origin && origin->place == own) origin.reset();
    return origin;
}

void copy_rollbacks(AppStore& store, const Addons& addons, const Origin& origin, const WowClient& to) {
    auto before = origin.place;
    std::ranges::replace(before, '\\', '/');
    for (const auto& addon : addons) {
        const auto snapshot = [&](const std::string& addonsPath) {
            return rollback_snapshot_path(store, addonsPath, addon.provider, addon.externalId);
        };
        copy_rollback_snapshot(store, snapshot(before), snapshot(to.addonsPath));
        std::error_code ignored;
        if (origin.isLinked) fs::remove(snapshot(before), ignored);
    }
}

template <class Record>
std::vector<Record> copies_for(
    const WowClient& client, const std::vector<Record>& records, const Place& from) {
    std::vector<Record> copies;
    for (const auto& record : records) {
        if (is_at(record.clientId, from)) copies.push_back(record), copies.back().clientId = client.id;
    }
    return copies;
}

void copy_characters(GuideStore& guide, const Origin& origin, const WowClient& to) {
    const auto& from = origin.place;
    guide.progress.update([&](GuidePersistedState& state) {
        auto characters = copies_for(to, state.characters, from);
        if (characters.empty()) return false;
        std::erase_if(state.characters, [&](const auto& older) { return older.clientId == to.id; });
        for (auto& character : characters) {
            const auto original = character.id;
            auto& added = append_character(state, character.name, character.realm.value_or(""));
            character.id = added.id;
            added = std::move(character);
            guide.packs.copy_progress(original, added.id);
            for (const auto& [clientId, chosen] : std::map(state.lastCharacterByClient)) {
                if (is_at(clientId, from) && chosen == original)
                    state.lastCharacterByClient[to.id] = added.id;
            }
        }
        std::ranges::copy(copies_for(to, state.removed, from), std::back_inserter(state.removed));
        if (origin.isLinked)
            std::erase_if(state.characters, [&](const auto& older) { return is_at(older.clientId, from); });
        return true;
    });
}

void copy_choices(AppConfig& config, const Place& from, const WowClient& to) {
    const auto isOld = [&](const std::string& clientId) { return is_at(clientId, from); };
    auto& order = config.clientOrder;
    const auto before = std::ranges::find_if(order, isOld);
    if (before != order.end() && std::ranges::find(order, to.id) == order.end())
        order.insert(before + 1, to.id);
    for (const auto& [clientId, realm] : std::map(config.marketSelectedRealms)) {
        if (isOld(clientId)) config.marketSelectedRealms[to.id] = realm;
    }
}

void begin_with(
    AppStore& store, GuideStore& guide, const WowClient& client, const Origin& origin, const Known& known) {
    const auto& from = origin.place;
    copy_characters(guide, origin, client);
    store.update_config([&](AppConfig& config) { copy_choices(config, from, client); });
    share_backups(store, from, client);
    const auto& addons = known.addons.at(from);
    copy_rollbacks(store, addons, origin, client);
    if (addons.empty()) return;
    store.update_state([&](PersistedState& state) {  // last: until then the next look tries again
        client_list(state, client.addonsPath) = addons;
    });
}

// The client that has most of one that is not found.
const WowClient* stand_in_for(
    const std::string& clientId, const std::vector<WowClient>& clients, const Known& known) {
    const auto place = strip_verbatim_prefix(clientId);
    const auto records = known.addons.find(place);
    const auto addons = records == known.addons.end() ? Addons() : records->second;
    const auto folder = folder_at(place);
    const WowClient* standIn = nullptr;
    std::pair<bool, std::size_t> best;
    for (const auto& client : clients) {
        const auto like = likeness(client, addons);
        if (!may_be_of_kind(client, place) || !is_like(like, addons)) continue;
        const std::pair rank(folder == client.addonsPath, like.same);
        if (!standIn || rank > best) standIn = &client, best = rank;
    }
    return standIn;
}

// The favourite comes back with its disk.
void follow_choices(AppConfig& config, const std::vector<WowClient>& clients, const Known& known) {
    const auto isFound = [&](const std::optional<std::string>& id) {
        return id && known.found.contains(strip_verbatim_prefix(*id));
    };
    const auto replace = [&](std::optional<std::string>& id) {
        const auto* standIn = id && !isFound(id) ? stand_in_for(*id, clients, known) : nullptr;
        if (standIn) id = standIn->id;
        return standIn != nullptr;
    };
    replace(config.selectedClientId);
    const auto favorite = config.favoriteClientId;
    if (isFound(config.awayFavoriteId)) {
        config.favoriteClientId = std::exchange(config.awayFavoriteId, std::nullopt);
    } else if (replace(config.favoriteClientId) && !config.awayFavoriteId) {
        config.awayFavoriteId = favorite;
    }
}

}  // namespace

void follow_moved_clients(AppStore& store, GuideStore& guide, const std::vector<WowClient>& clients) {
    const auto isKnown = [](const Known& known) {
        return [&](const WowClient& client) { return is_known(client, known); };
    };
    const auto before = read_known(store, clients);
    if (std::ranges::all_of(clients, isKnown(before)) && not_found(before) == before.lost)
        return;  // most often; the guide's file is large

    const std::lock_guard guard(guide.lock);
    auto known = read_known(store, clients);  // another look may have found the same
    add_places_of_characters(known, guide.progress.read());
    for (const auto& client : clients) {
        const auto origin = is_known(client, known) ? std::nullopt : origin_of(client, known);
        if (origin) begin_with(store, guide, client, *origin, known);
    }
    store.update_config([&](AppConfig& config) { follow_choices(config, clients, known); });
    // What leads to a client is that client, and never comes back with records of its own.
    auto lost = not_found(known);
    std::erase_if(lost, [&](const Place& place) {
        return known.found.contains(strip_verbatim_prefix(folder_at(place).native()));
    });
    store.update_state([&](PersistedState& state) {
        for (const auto& place : not_found(known)) {
            if (!lost.contains(place)) state.clients.erase(place);
        }
        state.lostClients.assign(lost.begin(), lost.end());
    });
}

std::vector<WowClient> find_clients(AppStore& store, GuideStore& guide) {
    auto clients = discover_wow_clients(store);
    try {
        follow_moved_clients(store, guide, clients);
    } catch (const Failure&) {
        // What cannot be saved today is copied tomorrow.
    }
    return clients;
}

std::vector<WowClient> add_game_folder(AppStore& store, GuideStore& guide, const std::string& path) {
    add_custom_wow_path(store, path);
    return find_clients(store, guide);
}

}  // namespace tallowick
