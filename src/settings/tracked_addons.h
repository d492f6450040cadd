#pragma once

#include <algorithm>
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "flavor.h"
#include "record.h"

namespace tallowick {

// The catalogue of an add-on. `local` means that it is in no catalogue and is never updated.
enum class Provider { curse_forge, wow_interface, tuk_ui, git_hub, local };

constexpr auto describe(Type<Provider>) {
    return choices<Provider>("curse_forge", "wow_interface", "tuk_ui", "git_hub", "local");
}

// The provider's name in file names and in the ids of rows.
constexpr std::string_view provider_label(Provider provider) {
    constexpr std::string_view labels[] = {"CurseForge", "WowInterface", "TukUi", "GitHub", "Local"};
    static_assert(
        std::size(labels) == static_cast<std::size_t>(Provider::local) + 1, "a provider has no name");
    return labels[static_cast<std::size_t>(provider)];
}

enum class ReleaseChannel { release, beta, alpha };

constexpr auto describe(Type<ReleaseChannel>) { return choices<ReleaseChannel>("release", "beta", "alpha"); }

// An add-on that the program has installed or recognised, and that it updates.
struct TrackedAddon {
    Provider provider = Provider::local;
    std::string externalId;
    std::string name;
    std::string author;
    std::string installedVersion;
    std::optional<std::string> installedFileId;  // empty if the add-on lacks folders of its file
    std::vector<std::string> folders;            // those that its installation brought
    std::optional<std::string> websiteUrl;
    std::optional<std::string> thumbnailUrl;
    ReleaseChannel releaseChannel = ReleaseChannel::release;
    bool pinned = false;
    std::string folderVersion;  // the version in its folders; if it changes, somebody else has replaced them
    std::string change;         // the number of the last change that installed it
    std::string mainFolder;     // the folder that makes it this add-on
    bool isAway = false;        // the player has put it aside, and may bring it back
    // Those of its folders that the player has brought again with another add-on. They stay when this one
    // leaves.
    std::vector<std::string> renewedFolders;
    // The number at CurseForge that its main folder has; empty if it has none. Only older records
    // lack it, see older_records.h.
    std::optional<std::string> project;

    bool is(Provider otherProvider, std::string_view otherId) const {
        return provider == otherProvider && externalId == otherId;
    }
    bool operator==(const TrackedAddon&) const = default;
};

constexpr auto describe(Type<TrackedAddon>) {
    return record(field<&TrackedAddon::provider>,
        field<&TrackedAddon::externalId>,
        field<&TrackedAddon::name>,
        field<&TrackedAddon::author>,
        field<&TrackedAddon::installedVersion>,
        field<&TrackedAddon::installedFileId>,
        field<&TrackedAddon::folders>,
        field<&TrackedAddon::websiteUrl>,
        field<&TrackedAddon::thumbnailUrl>,
        field<&TrackedAddon::releaseChannel>,
        field<&TrackedAddon::pinned>(or_default),
        field<&TrackedAddon::folderVersion>(or_default | left_out),
        field<&TrackedAddon::change>(or_default | left_out),
        field<&TrackedAddon::mainFolder>(or_default | left_out),
        field<&TrackedAddon::isAway>(or_default),
        field<&TrackedAddon::renewedFolders>(or_default | left_out),
        field<&TrackedAddon::project>(or_default | left_out));
}

// The add-on's record in a list; nothing if there is none.
template <class Addons>
auto* find_addon(Addons& addons, Provider provider, std::string_view externalId) {
    const auto found = std::ranges::find_if(
        addons, [&](const TrackedAddon& addon) { return addon.is(provider, externalId); });
    return found == addons.end() ? nullptr : &*found;
}

// An add-ons folder in which a client was found, and when the folder was made. Next time, the folder of
// another client may be at the same place.
struct SeenClient {
    std::string place;  // the client's key in `clients`
    std::uint64_t born = 0;
    bool isAway = false;       // the client was missing at the last search
    std::string origin;        // if its records were copied from another client: that client's key
    bool isBeginning = false;  // the copying is not complete yet

    bool operator==(const SeenClient&) const = default;
};

constexpr auto describe(Type<SeenClient>) {
    return record(field<&SeenClient::place>,
        field<&SeenClient::born>(or_default),
        field<&SeenClient::isAway>(or_default),
        field<&SeenClient::origin>(or_default | left_out),
        field<&SeenClient::isBeginning>(or_default));
}

// A CurseForge key that has worked. CurseForge refuses too many requests in the same way as a wrong key, so
// this tells which of the two is the reason.
struct AcceptedKey {
    std::string digest;
    std::uint64_t refusedSince = 0;  // in seconds since 1970
};

constexpr auto describe(Type<AcceptedKey>) {
    return record(field<&AcceptedKey::digest>, field<&AcceptedKey::refusedSince>(or_default));
}

// The whole content of state.json: the tracked add-ons of each client, by the path of its add-ons folder.
struct PersistedState {
    std::map<std::string, std::vector<TrackedAddon>> clients;
    std::string lastInstallation;  // the number of the last installation that is in these records
    // Versions that turned out to be for other games after their download. The keys come from
    // foreign_release().
    std::map<std::string, std::string> foreignReleases;
    std::vector<SeenClient> seenClients;  // the client that was found last comes last
    std::optional<AcceptedKey> curseforgeKey;
};

// The key for an add-on's newest release in the list of releases that have nothing for the flavor.
inline std::string foreign_release(Flavor flavor, Provider provider, std::string_view externalId) {
    return std::string(text_of(flavor)) + " " + std::string(text_of(provider)) + " " +
           std::string(externalId);
}

constexpr auto describe(Type<PersistedState>) {
    return record(field<&PersistedState::clients>,
        field<&PersistedState::lastInstallation>(or_default | left_out),
        field<&PersistedState::foreignReleases>(or_default | left_out),
        field<&PersistedState::seenClients>(or_default | left_out),
        field<&PersistedState::curseforgeKey>(or_default | left_out));
}

}  // namespace tallowick
