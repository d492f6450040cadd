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
    std::optional<std::string> fileId;       // if missing, the newest file for the client
    std::optional<std::string> progressKey;  // the key for reporting the progress to the page
    bool isChoice = false;   // the player chose this file, so its release channel is used from now on
    bool isUnasked = false;  // the player may not be at the computer, so no browser is opened
    // The add-on's folders when the update was requested. If none of them is left, the update is cancelled.
    std::vector<std::string> foldersBefore;
};

constexpr auto describe(Type<WantedAddon>) {
    return record(field<&WantedAddon::provider>,
        field<&WantedAddon::externalId>,
        field<&WantedAddon::fileId>,
        field<&WantedAddon::progressKey>,
        field<&WantedAddon::isChoice>(mayBeNull),
        field<&WantedAddon::isUnasked>(mayBeNull),
        field<&WantedAddon::foldersBefore>(mayBeNull));
}

// A release that can be installed: its archive and all data about it.
struct Release {
    TrackedAddon addon;  // its folders are only known after the installation
    Archive archive;
    std::string summary = {};
    std::optional<std::string> gameVersion = {};
    std::vector<std::uint32_t> needed = {};  // the CurseForge projects that it needs
};

// The newest version was downloaded, but it is only for other games.
struct ForeignRelease : Failure {
    ForeignRelease(const Failure& failure, std::string version)
        : Failure(failure), version(std::move(version)) {}
    std::string version;
};

// Downloads releases for one client. The functions throw a Failure with a message for the player.
struct ReleaseSource {
    Catalogues& catalogues;
    const WowClient& client;
    const AddonProgressReporter& reporter;
    std::optional<std::uint32_t> versionType =
        {};  // CurseForge's number for the client's game, after it was requested
};

// Downloads a release. The add-on may be `installed` already. Only CurseForge lets the player choose a file.
// Without a choice, it is the newest one that fits, or the installed one if the add-on is pinned.
Release fetch_release(
    ReleaseSource& source, const WantedAddon& wanted, const std::optional<TrackedAddon>& installed);

// Downloads the newest release of a project that another add-on needs. Returns nothing if its folders are
// already there, wherever they came from. No progress is reported.
std::optional<Release> fetch_needed(ReleaseSource& source, std::uint32_t project);

}  // namespace tallowick
