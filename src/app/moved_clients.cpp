#include "moved_clients.h"

#include <algorithm>
#include <set>

#include "app_config.h"
#include "backup_store.h"
#include "client_origins.h"
#include "discovery.h"
#include "guide_characters.h"
#include "rollback_snapshots.h"

namespace tallowick {
namespace {

// Two clients may have exchanged their places. So everything is copied from the state before the first copy.
// What a client leaves behind at its old place is not used for the next one.

// The records of clients that were at this place before belong to another game.
bool copy_characters(GuidePersistedState& state, const Origins& origins) {
    const auto before = state;
    std::set<std::string> replaced;
    for (const auto& [clientId, from] : origins) {
        const auto isOfOrigin = [&](const auto& character) { return is_at(character.clientId, from); };
        const bool areReplaced = std::ranges::any_of(before.characters, isOfOrigin) ||
                                 has_moved_on(strip_verbatim_prefix(clientId), origins);
        for (const auto& character : before.characters) {
            if (areReplaced && character.clientId == clientId) replaced.insert(character.id);
            if (!isOfOrigin(character)) continue;
            auto& copy = append_character(state, character.name, character.realm.value_or(""));
            const auto copyId = copy.id;
            copy = character;
            copy.id = copyId;
            copy.clientId = clientId;
            for (const auto& [id, chosen] : before.lastCharacterByClient) {
                if (is_at(id, from) && chosen == character.id) state.lastCharacterByClient[clientId] = copyId;
            }
        }
        for (const auto& removed : before.removed) {
            if (!isOfOrigin(removed)) continue;
            state.removed.push_back(removed);
            state.removed.back().clientId = clientId;
        }
    }
    const bool isChanged = state.characters.size() != before.characters.size() || !replaced.empty();
    std::erase_if(state.characters, [&](const auto& character) { return replaced.contains(character.id); });
    return isChanged;
}

void copy_choices(AppConfig& config, const Origins& origins) {
    const auto before = config;
    for (const auto& [clientId, from] : origins) {
        const auto isOld = [&](const std::string& id) { return is_at(id, from); };
        auto& order = config.clientOrder;
        const auto old = std::ranges::find_if(order, isOld);
        if (old != order.end() && std::ranges::find(order, clientId) == order.end())
            order.insert(old + 1, clientId);
        if (has_moved_on(strip_verbatim_prefix(clientId), origins))
            config.marketSelectedRealms.erase(clientId);
        for (const auto& [id, realm] : before.marketSelectedRealms) {
            if (isOld(id)) config.marketSelectedRealms[clientId] = realm;
        }
    }
}

void copy_backups(const AppStore& store, const KnownClients& known, const Origins& origins) {
    const auto add = [&](std::vector<std::string>& clients, const std::string& clientId, const Place& from) {
        // Two games without add-ons look the same, but their settings may be different.
        const auto& origin = known.at(from);
        if (origin.is_there() && origin.addons.empty()) return;
        if (std::ranges::find(clients, clientId) == clients.end()) clients.push_back(clientId);
    };
    backups_meta(backups_dir(store)).change([&](BackupsMeta& all) {
        for (auto& [name, meta] : all) {
            const auto before = meta.clients;
            const auto isOf = [&](const Place& place) {
                return std::ranges::any_of(before, [&](const std::string& id) { return is_at(id, place); });
            };
            std::erase_if(meta.clients,
                [&](const std::string& id) { return has_moved_on(strip_verbatim_prefix(id), origins); });
            for (const auto& [clientId, from] : origins) {
                if (isOf(from)) add(meta.clients, clientId, from);
            }
        }
    });
}

void note_origins(
    std::vector<SeenClient>& seen, const KnownClients& known, const Origins& origins, bool areBeginning) {
    for (const auto& [clientId, from] : origins) {
        const auto place = strip_verbatim_prefix(clientId);
        auto client = std::ranges::find(seen, place, &SeenClient::place);
        if (client == seen.end() && known.contains(place)) client = seen.insert(client, {.place = place});
        if (client == seen.end()) {  // the client that was replaced comes after all that were missing before
            client =
                seen.insert(std::ranges::find(seen, false, &SeenClient::isAway), known.at(from).seen.value());
            client->place = place;
            client->isAway = true;
        }
        client->origin = from;
        client->isBeginning = areBeginning;
    }
}

// If the disk of the favourite is not connected, another client is selected. The favourite is remembered and
// is selected again when it returns.
void follow_choices(AppConfig& config, const std::vector<WowClient>& clients, const KnownClients& known,
    const Origins& origins) {
    const auto isFound = [&](const std::optional<std::string>& id) {
        return std::ranges::any_of(clients, [&](const WowClient& client) { return client.id == id; });
    };
    const auto replace = [&](std::optional<std::string>& id) {
        const auto* standIn =
            id && !isFound(id) ? stand_in_for(strip_verbatim_prefix(*id), clients, known) : nullptr;
        if (standIn) id = standIn->id;
        return standIn != nullptr;
    };
    for (auto* id : {&config.selectedClientId, &config.favoriteClientId, &config.awayFavoriteId}) {
        const auto place = strip_verbatim_prefix(id->value_or(""));
        if (has_moved_on(place, origins))
            *id = std::ranges::find(origins, place, &Origins::value_type::second)->first;
    }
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
    // Usually nothing has moved, and then the guide's large file need not be read.
    if (is_as_before(store.read_state())) return;

    const std::lock_guard guard(guide.lock);
    const auto state = store.read_state();
    if (is_as_before(state)) return;  // another thread has already done it
    auto seen = seen_clients(state.seenClients, clients);
    auto known = known_clients(state, clients);
    add_characters(known, guide.progress.read());
    const auto origins = origins_of(clients, known);
    if (!origins.empty()) {
        // If copying is interrupted, for example because the disk is full, it starts again next time.
        store.update_state(
            [&](PersistedState& changed) { note_origins(changed.seenClients, known, origins, true); });
        copy_backups(store, known, origins);
        guide.progress.update(
            [&](GuidePersistedState& progress) { return copy_characters(progress, origins); });
        copy_rollback_snapshots(store, origins);
    }
    note_origins(seen, known, origins, false);
    for (const auto& client : seen) known[client.place].seen = client;
    store.update_config([&](AppConfig& config) {
        copy_choices(config, origins);
        follow_choices(config, clients, known, origins);
    });
    store.update_state([&](PersistedState& changed) {
        for (const auto& [clientId, from] : origins) client_list(changed, clientId) = known.at(from).addons;
        changed.seenClients = seen;
    });
}

std::vector<WowClient> find_clients(AppStore& store, GuideStore& guide) {
    auto clients = discover_wow_clients(store);
    try {
        follow_moved_clients(store, guide, clients);
    } catch (const std::exception&) {
        // The list of clients is right even if this fails. The records are copied next time.
    }
    return clients;
}

std::vector<WowClient> add_game_folder(AppStore& store, GuideStore& guide, const std::string& path) {
    add_custom_wow_path(store, path);
    return find_clients(store, guide);
}

}  // namespace tallowick
