#include "moved_clients.h"

#include <algorithm>
#include <map>

#include "app_config.h"
#include "client_origins.h"
#include "discovery.h"
#include "failure.h"
#include "guide_characters.h"
#include "rollback_snapshots.h"
#include "settings_backups.h"

namespace tallowick {
namespace {

void copy_rollbacks(
    AppStore& store, const std::vector<TrackedAddon>& addons, const Place& from, const WowClient& to) {
    auto before = from;
    std::ranges::replace(before, '\\', '/');
    for (const auto& addon : addons) {
        const auto snapshot = [&](const std::string& addonsPath) {
            return rollback_snapshot_path(store, addonsPath, addon.provider, addon.externalId);
        };
        copy_rollback_snapshot(store, snapshot(before), snapshot(to.addonsPath));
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

void copy_characters(GuideStore& guide, const Place& from, const WowClient& to) {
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

// What the client had before was of another game in its place.
void begin_with(AppStore& store, GuideStore& guide, const WowClient& client, const Place& from,
    const KnownClient& origin) {
    copy_characters(guide, from, client);
    store.update_config([&](AppConfig& config) { copy_choices(config, from, client); });
    // Two games without add-ons are alike, and yet their settings may differ.
    if (!origin.isFound || !origin.addons.empty()) share_backups(store, from, client);
    copy_rollbacks(store, origin.addons, from, client);
    store.update_state([&](PersistedState& state) {
        client_list(state, client.addonsPath) = std::vector(client_list(state, from));
    });
}

// The favourite comes back with its disk.
void follow_choices(AppConfig& config, const std::vector<WowClient>& clients, const KnownClients& known) {
    const auto isFound = [&](const std::optional<std::string>& id) {
        return std::ranges::any_of(clients, [&](const WowClient& client) { return client.id == id; });
    };
    const auto replace = [&](std::optional<std::string>& id) {
        const auto* standIn =
            id && !isFound(id) ? stand_in_for(strip_verbatim_prefix(*id), clients, known) : nullptr;
        if (standIn) id = standIn->id;
        return standIn != nullptr;
    };
    replace(config.selectedClientId);
    const auto favorite = config.favoriteClientId;
    if (isFound(config.awayFavoriteId)) {
        config.favoriteClientId = std::exchange(config.awayFavoriteId, std::nullopt);
    } else if (replace(config.favoriteClientId)) {
        config.awayFavoriteId = favorite;
    }
}

}  // namespace

void follow_moved_clients(AppStore& store, GuideStore& guide, const std::vector<WowClient>& clients) {
    const auto is_as_before = [&](const PersistedState& state) {
        return seen_clients(state.seenClients, clients) == state.seenClients;
    };
    if (is_as_before(store.read_state())) return;  // most often; the guide's file is large

    const std::lock_guard guard(guide.lock);
    const auto state = store.read_state();
    if (is_as_before(state)) return;  // another look was faster
    auto seen = seen_clients(state.seenClients, clients);
    auto known = known_clients(state, clients);
    add_characters(known, guide.progress.read());
    for (const auto& client : clients) {
        const auto origin = origin_of(client, known);
        if (!origin) continue;
        begin_with(store, guide, client, *origin, known.at(*origin));
        std::ranges::find(seen, place_of(client), &SeenClient::place)->origin = *origin;
    }
    for (const auto& client : seen) known[client.place].seen = client;
    store.update_config([&](AppConfig& config) { follow_choices(config, clients, known); });
    // Last: until then the next look tries again.
    store.update_state([&](PersistedState& changed) { changed.seenClients = seen; });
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
