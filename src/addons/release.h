#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "catalogues.h"
#include "clients.h"
#include "download.h"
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

// Finds releases for one client and downloads them. Throws a Failure with the sentence for the player.
class ReleaseFinder {
public:
    ReleaseFinder(Catalogues& catalogues, const WowClient& client, ReleaseChannel channel,
        const AddonProgressReporter& reporter)
        : catalogues_(catalogues), client_(client), channel_(channel), reporter_(reporter) {}

    // Only CurseForge has a choice of files; without one it is the newest that fits.
    Release fetch(Provider provider, const std::string& externalId, const std::optional<std::string>& fileId);

    // The newest release of a project that another one needs. The player hears nothing of it.
    Release fetch_needed(std::uint32_t project);

private:
    Release from_curseforge(const std::string& externalId, const std::optional<std::string>& fileId);
    Release from_wowinterface(const std::string& externalId);
    Release from_tukui(const std::string& externalId);
    Release from_github(const std::string& externalId);

    CurseForgeAccess curseforge() { return configured_curseforge_key(catalogues_); }
    std::uint32_t newest_file(const CfMod& mod);
    Release curseforge_release(CfMod mod, const CfFile& file, std::string archive) const;

    // Some authors let CurseForge give their files to browsers only, but publish them elsewhere too.
    std::string download_elsewhere(const CfMod& mod, const CfFile& file);
    std::optional<std::string> download_from_github(const CfMod& mod);
    std::optional<std::string> download_from_wowinterface(const CfMod& mod);

    std::string download(const std::string& address) {
        return download_addon_archive(catalogues_.http, address, &reporter_);
    }

    Catalogues& catalogues_;
    const WowClient& client_;
    const ReleaseChannel channel_;
    const AddonProgressReporter& reporter_;
    std::optional<std::uint32_t> versionType_;
};

}  // namespace tallowick
