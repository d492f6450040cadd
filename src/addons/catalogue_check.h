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

// The catalogues' data about a client's add-ons. If a catalogue was not asked or did not answer, its data are
// missing.
struct CatalogueAnswers {
    // The CurseForge file from which a folder was installed.
    struct Match {
        std::uint32_t projectId;
        std::uint32_t fileId;
        std::string fileName;
        std::uint32_t releaseType = 1;
        std::vector<std::string> folders = {};  // all folders in the file
        // The folder has exactly the file's content; otherwise only its name fits.
        bool isExact = true;
    };
    std::unordered_map<std::string, Match> matches;   // the keys are folder names in lower case
    std::unordered_set<std::uint32_t> comparedFiles;  // those that would have matched

    // All folder names, in lower case, in the known files of a project. They are needed because a project's
    // number can be copied into any folder.
    std::unordered_map<std::uint32_t, std::set<std::string>> foldersOf;

    std::unordered_map<std::uint32_t, CfMod> mods;
    std::set<std::uint32_t> gone;   // projects that no longer exist on CurseForge
    std::uint32_t versionType = 0;  // CurseForge's number for the client's kind of game

    // The projects of the other catalogues, by identifier.
    std::map<std::pair<Provider, std::string>, NewestRelease> newest;
};

// Asks all catalogues at the same time. Never fails.
CatalogueAnswers ask_catalogues(
    Catalogues& catalogues, KnownFingerprints& known, const WowClient& client, const Findings& findings);

// Adds CurseForge's data about the project to the row, and whether its newest file is the installed one.
void check_curseforge(InstalledAddon& row, const std::optional<std::string>& installedFileId,
    ReleaseChannel channel, Flavor flavor, const CatalogueAnswers& answers);

// Adds the data of a catalogue that only has one newest version, and whether that is installed. If the
// catalogue's name for the installed version is known, it is used for comparing: some authors change from
// versions like 20260901 to 2.0.0.
void check_newest_version(
    InstalledAddon& row, const std::optional<std::string>& installedFileId, const CatalogueAnswers& answers);

// Whether the file name of a release contains the installed version.
bool matches_zip_asset(std::string_view installedVersion, std::string_view fileName);

// Whether the file name of a release contains exactly the installed version: "4.17" does not match a name
// with "4.17.2".
bool names_version(std::string_view installedVersion, std::string_view fileName);

}  // namespace tallowick
