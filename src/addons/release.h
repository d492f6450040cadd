#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "app_config.h"
#include "catalogue.h"
#include "clients.h"
#include "download.h"
#include "failure.h"
#include "tracked_addons.h"

namespace tallowick {

// What a catalogue has for an installation: an archive, and all that is to be known of it.
struct Release {
    TrackedAddon addon;  // its folders are known when it is in place
    std::string archive;
    std::string summary;
    std::optional<std::string> gameVersion;
    std::vector<std::uint32_t> needed;  // projects of CurseForge without which it does not work
};

// The newest version was downloaded, and is for other games only.
struct ForeignRelease : Failure {
    ForeignRelease(const Failure& failure, std::string version)
        : Failure(failure), version(std::move(version)) {}
    std::string version;
};

// Finds releases for one client and downloads them. Throws a Failure with the sentence for the player.
class ReleaseFinder {
public:
    ReleaseFinder(Catalogues& catalogues, const WowClient& client, const AddonProgressReporter& reporter)
        : catalogues_(catalogues),
          client_(client),
          reporter_(reporter),
          defaultChannel_(catalogues.store.read_config().defaultChannel) {}

    // For an add-on that may be `installed` already. Only CurseForge has a choice of files; without one it is
    // the newest that fits, or of a pinned add-on the installed one.
    Release fetch(Provider provider, const std::string& externalId, const std::optional<std::string>& fileId,
        bool isChoice, const std::optional<TrackedAddon>& installed);

    // The newest release of a project that another one needs; nothing when its folders are there, wherever
    // they came from. The player hears nothing of it.
    std::optional<Release> fetch_needed(std::uint32_t project);

private:
    // The very version that is installed: it is pinned.
    Release fetch_again(const Catalogue& catalogue, const TrackedAddon& addon);

    Release from_curseforge(const std::string& externalId, const std::optional<std::string>& fileId,
        bool isChoice, const std::optional<TrackedAddon>& installed);

    // A file of a project, or without a number the newest one. What the last check told of it is not asked
    // again within minutes.
    std::pair<CfMod, CfFile> find_file(
        std::uint32_t project, std::optional<std::uint32_t> id, ReleaseChannel channel);

    CurseForgeAccess curseforge() { return configured_curseforge_key(catalogues_); }
    std::uint32_t version_type();
    std::uint32_t newest_file(const CfMod& mod, ReleaseChannel channel);
    std::string download_file(const CfFile& file, const AddonProgressReporter* reporter);

    // Some authors let CurseForge give their files to browsers only, but publish them elsewhere too. What is
    // found there may be older, or another add-on with a name that is much alike.
    std::string download_elsewhere(const CfMod& mod, const CfFile& file);
    std::optional<std::string> download_from_github(const CfMod& mod, const CfFile& file);
    std::optional<std::string> download_from_wowinterface(const CfMod& mod, const CfFile& file);
    std::optional<std::string> download_if_wanted(
        const std::string& address, const std::string& version, const CfFile& file);

    std::string download(const std::string& address) {
        return download_addon_archive(catalogues_.http, address, &reporter_);
    }
    Release download_release(const Catalogue& catalogue, const DownloadableRelease& found);
    // The first archive that is for the client's game.
    std::string download_build(const Catalogue& catalogue, const DownloadableRelease& found);
    std::string only_for_others(const std::string& addon) const;

    Catalogues& catalogues_;
    const WowClient& client_;
    const AddonProgressReporter& reporter_;
    const ReleaseChannel defaultChannel_;
    std::optional<std::uint32_t> versionType_;
};

}  // namespace tallowick
