#include "client_origins.h"

#include <fcntl.h>
#include <sys/stat.h>

#include <algorithm>
#include <ranges>
#include <tuple>

#include "files.h"
#include "store.h"
#include "text.h"
#include "toc.h"

namespace tallowick {
namespace {

using Addons = std::vector<TrackedAddon>;

// Some records wait for a client whose own place is used by another one. Their place begins with this text,
// so that it cannot be a folder.
constexpr std::string_view waiting = "away ";

// The name of the flavor folder, such as "_retail_". Empty for add-ons that are in another folder and linked
// there.
std::string_view kind_of(std::string_view place) {
    const auto names = split(place, '\\');
    const bool isUsual = names.size() > 3 && equal_ignoring_case(names.back(), "addons") &&
                         equal_ignoring_case(*(names.end() - 2), "interface");
    return isUsual ? *(names.end() - 3) : std::string_view();
}

// If the folder is not one of the game's flavor folders, the player has chosen its name and may change it.
bool may_be_of_kind(const WowClient& client, const Place& place) {
    const auto kind = kind_of(place);
    const bool isPlayers = client.flavor == Flavor::unknown && !flavor_from_folder_name(kind);
    return kind.empty() || isPlayers || equal_ignoring_case(kind, client.flavorDir);
}

// In nanoseconds since 1970.
std::uint64_t birth_of(const fs::path& folder) {
    struct statx about{};
    const bool isKnown =
        ::statx(AT_FDCWD, folder.c_str(), 0, STATX_BTIME, &about) == 0 && (about.stx_mask & STATX_BTIME) != 0;
    return isKnown ? about.stx_btime.tv_sec * 1'000'000'000ULL + about.stx_btime.tv_nsec : 0;
}

// How many of these add-ons the client could have, how many it has, and how many of them in the same version.
struct Likeness {
    std::size_t all = 0, there = 0, same = 0;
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
        likeness.all +=
            !addon.isAway || !versions.empty();  // the player may have put it aside before the move
        likeness.there += !versions.empty();
        likeness.same += std::ranges::find(versions, addon.folderVersion) != versions.end();
    }
    return likeness;
}

// After the client was moved, another program may have changed many add-ons.
bool may_be_moved(const Likeness& likeness) { return 2 * likeness.there >= likeness.all; }

// Many players have the same add-ons in two installations, but not all of them in the same version.
bool may_be_copied(const Likeness& likeness) { return 4 * likeness.same >= 3 * likeness.all; }

// The place where this folder was found last. If several folders were made at the same moment, their add-ons
// decide.
std::optional<Place> former_place_of(const WowClient& client, const KnownClients& known) {
    const auto own = place_of(client);
    const auto born = known.at(own).born;
    std::optional<Place> former;
    std::tuple<std::size_t, std::size_t, bool> latest;
    for (const auto& [place, other] : known) {
        const bool isOwn = place == own;
        const bool mayHaveLeft = isOwn || (!other.is_there() && may_be_of_kind(client, place));
        if (born == 0 || !other.seen || other.seen->born != born || !mayHaveLeft) continue;
        const std::tuple turn(other.turn, likeness(client, other.addons).same, isOwn);
        if (former && turn <= latest) continue;
        former = place;
        latest = turn;
    }
    return former;
}

// The place whose add-ons are most similar to those in a new folder. It may be the folder's own place, even
// if nothing of its former content is left: players remove their add-ons for a while to look for a fault.
std::optional<Place> place_like(const WowClient& client, const KnownClients& known) {
    enum Nearness { copied, replaced, moved };  // if several are equal, the last one is the most likely
    const auto own = place_of(client);
    std::optional<Place> most;
    std::tuple<std::size_t, std::size_t, Nearness> best;
    for (const auto& [place, other] : known) {
        const auto nearness = place == own ? replaced : other.isFound ? copied : moved;
        const auto like = likeness(client, other.addons);
        const bool isLike = nearness == moved ? may_be_moved(like) : may_be_copied(like);
        const bool saysNothing = other.addons.empty() && !known.at(own).addons.empty();
        if (place != own && (!may_be_of_kind(client, place) || !isLike || saysNothing)) continue;
        const std::tuple rank(like.same, other.turn, nearness);
        if (most && rank <= best) continue;
        most = place;
        best = rank;
    }
    return most;
}

// Returns nothing if the client keeps the records of its own place.
std::optional<Place> origin_of(const WowClient& client, const KnownClients& known) {
    const auto place = place_of(client);
    const auto& own = known.at(place);
    if (own.seen && own.seen->isBeginning && known.contains(own.seen->origin)) return own.seen->origin;
    // Older programs did not store when a folder was made, and not every disk can tell it.
    const bool isOfOlderProgram = !own.seen && (!own.addons.empty() || own.hasCharacters);
    const bool isUnknown = own.seen && (own.born == 0 || own.seen->born == 0);
    if (isOfOlderProgram || isUnknown) return std::nullopt;
    auto origin = former_place_of(client, known);
    if (!origin) origin = place_like(client, known);
    return origin == place ? std::nullopt : origin;
}

}  // namespace

Place place_of(const WowClient& client) { return strip_verbatim_prefix(client.addonsPath); }

bool is_at(const std::optional<std::string>& clientId, const Place& place) {
    return clientId && strip_verbatim_prefix(*clientId) == place;
}

KnownClients known_clients(const PersistedState& state, const std::vector<WowClient>& clients) {
    KnownClients known;
    for (const auto& [place, addons] : state.clients)
        std::ranges::copy(addons, std::back_inserter(known[strip_verbatim_prefix(place)].addons));
    const auto& seen = state.seenClients;
    for (std::size_t i = 0; i != seen.size(); ++i) {
        auto& client = known[seen[i].place];
        client.seen = seen[i];
        client.turn = seen[i].isAway ? i : seen.size();
    }
    for (const auto& client : clients) {
        auto& here = known[place_of(client)];
        here.isFound = true;
        here.born = birth_of(client.addonsPath);
    }
    return known;
}

void add_characters(KnownClients& known, const GuidePersistedState& state) {
    for (const auto& character : state.characters) {
        if (character.clientId) known[strip_verbatim_prefix(*character.clientId)].hasCharacters = true;
    }
}

std::vector<SeenClient> seen_clients(
    const std::vector<SeenClient>& before, const std::vector<WowClient>& clients) {
    std::map<Place, SeenClient> found;
    for (const auto& client : clients)
        found[place_of(client)] = {.place = place_of(client), .born = birth_of(client.addonsPath)};
    std::vector<SeenClient> seen;
    for (auto client : before) {
        const auto now = found.find(client.place);
        if (now != found.end()) now->second.origin = client.origin;
        client.isAway = true;
        if (now == found.end()) seen.push_back(std::move(client));
    }
    std::ranges::copy(found | std::views::values, std::back_inserter(seen));
    return seen;
}

Origins origins_of(const std::vector<WowClient>& clients, const KnownClients& known) {
    Origins origins;
    for (const auto& client : clients) {
        if (const auto origin = origin_of(client, known)) origins[client.id] = *origin;
    }
    for (const auto& [clientId, from] : Origins(origins)) {
        const auto place = strip_verbatim_prefix(clientId);
        const auto& own = known.at(place);
        const bool isReplaced = own.seen && own.seen->born != 0 && !own.is_there();
        if (isReplaced && !has_moved_on(place, origins))
            origins[std::string(waiting) + std::to_string(own.seen->born) + place] = place;
    }
    return origins;
}

bool has_moved_on(const Place& place, const Origins& origins) {
    const auto hasOther = [&](const auto& origin) { return is_at(origin.first, place); };
    const auto hasLeft = [&](const auto& origin) { return origin.second == place; };
    const bool isLeft = place.starts_with(waiting) || std::ranges::any_of(origins, hasOther);
    return isLeft && std::ranges::any_of(origins, hasLeft);
}

const WowClient* stand_in_for(
    const Place& place, const std::vector<WowClient>& clients, const KnownClients& known) {
    const auto record = known.find(place);
    const auto lost = record == known.end() ? KnownClient() : record->second;
    const WowClient* standIn = nullptr;
    std::tuple<bool, bool, std::size_t> best;
    for (const auto& client : clients) {
        const auto& seen = known.at(place_of(client)).seen;
        const bool isIt = seen && lost.seen && seen->born != 0 && seen->born == lost.seen->born;
        const bool isHeir = seen && seen->origin == place;
        const auto like = likeness(client, lost.addons);
        if (!may_be_of_kind(client, place) || !(isHeir || may_be_moved(like))) continue;
        const std::tuple rank(isIt, isHeir, like.same);
        if (standIn && rank <= best) continue;
        standIn = &client;
        best = rank;
    }
    return standIn;
}

}  // namespace tallowick
