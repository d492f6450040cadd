#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "archive.h"
#include "catalogues.h"
#include "clients.h"
#include "download.h"
#include "failure.h"
#include "tracked_addons.h"

namespace tallowick {

struct WantedAddon {
    Provider provider = Provider::local;
    std::string externalId;
    std::optional<std::string> fileId;       // the newest one for the client when missing
    std::optional<std::string> progressKey;  // under which the page hears of the progress
    bool isChoice = false;   // the player's own choice sets the add-on's channel, where an update keeps it
    bool isUnasked = false;  // nobody sits there: no browser opens
    // What an update finds of the add-on. It is called off once none of these folders is left.
    std::vector<std::string> updated;
};

constexpr auto describe(Type<WantedAddon>) {
    return record(field<&WantedAddon::provider>,
        field<&WantedAddon::externalId>,
        field<&WantedAddon::fileId>,
        field<&WantedAddon::progressKey>,
        field<&WantedAddon::isChoice>(mayBeNull),
        field<&WantedAddon::isUnasked>(mayBeNull),
        field<&WantedAddon::updated>(mayBeNull));
}

// What a catalogue has for an installation: an archive, and all that is to be known of it.
struct Release {
    TrackedAddon addon;  // its folders are known when it is in place
    Archive archive;
    std::string summary = {};
    std::optional<std::string> gameVersion = {};
    std::vector<std::uint32_t> needed = {};  // projects of CurseForge without which it does not work
};

// The newest version was downloaded, and is for other games only.
struct ForeignRelease : Failure {
    ForeignRelease(const Failure& failure, std::string version)
        : Failure(failure), version(std::move(version)) {}
    std::string version;
};

// Where releases for one client come from. The functions throw a Failure with the sentence for the player.
struct ReleaseSource {
    Catalogues& catalogues;
    const WowClient& client;
    const AddonProgressReporter& reporter;
    std::optional<std::uint32_t> versionType =
        {};  // what CurseForge calls the client's game, once it was asked
};

// Downloads what is wanted, for an add-on that may be `installed` already. Only CurseForge has a choice of
// files; without one it is the newest that fits, or of a pinned add-on the installed one.
Release fetch_release(
    ReleaseSource& source, const WantedAddon& wanted, const std::optional<TrackedAddon>& installed);

// The newest release of a project that another one needs; nothing when its folders are there, wherever they
// came from. The player hears nothing of it.
std::optional<Release> fetch_needed(ReleaseSource& source, std::uint32_t project);

}  // namespace tallowick
