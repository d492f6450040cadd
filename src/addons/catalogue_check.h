#pragma once

#include <cstdint>
#include <map>
#include <set>
#include <string>
#include <string_view>
#include <unordered_map>
#include <unordered_set>
#include <utility>

#include "catalogue.h"
#include "clients.h"
#include "findings.h"
#include "installed_addon.h"
#include "known_fingerprints.h"

namespace tallowick {

// What the catalogues tell about a client's add-ons. Whatever was not asked or not answered is missing.
struct CatalogueAnswers {
    // The CurseForge file that a folder was installed from.
    struct Match {
        std::uint32_t projectId;
        std::uint32_t fileId;
        std::string fileName;
        std::uint32_t releaseType = 1;
        std::vector<std::string> folders = {};  // all that the file brings
        bool isExact = true;                    // else it has another content there, and only the same name
    };
    std::unordered_map<std::string, Match> matches;   // by the folder's lowered name
    std::unordered_set<std::uint32_t> comparedFiles;  // those that would have matched

    // All folders that the known files of a project have, by lowered names. Anybody can copy its number.
    std::unordered_map<std::uint32_t, std::set<std::string>> foldersOf;

    std::unordered_map<std::uint32_t, CfMod> mods;
    std::set<std::uint32_t> gone;   // projects that CurseForge no longer has
    std::uint32_t versionType = 0;  // CurseForge's number for the client's flavor

    std::map<std::pair<Provider, std::string>, NewestRelease> newest;  // of the others, by identifier
};

// Asks all of them side by side. Never fails.
CatalogueAnswers ask_catalogues(
    Catalogues& catalogues, KnownFingerprints& known, const WowClient& client, const Findings& findings);

// Fills in what CurseForge has for the row's project, and whether its newest file is the installed one.
void check_curseforge(InstalledAddon& row, const std::optional<std::string>& installedFileId,
    ReleaseChannel channel, Flavor flavor, const CatalogueAnswers& answers);

// The same for the catalogues that know one newest version alone. What they called the installed one decides,
// where that is known: authors go from 20260901 to 2.0.0.
void check_newest_version(
    InstalledAddon& row, const std::optional<std::string>& installedFileId, const CatalogueAnswers& answers);

// Whether a release's file name holds the installed version.
bool matches_zip_asset(std::string_view installedVersion, std::string_view fileName);

// The same, but not "4.17" where the name says "4.17.2".
bool names_version(std::string_view installedVersion, std::string_view fileName);

}  // namespace tallowick
