#pragma once

#include <map>
#include <optional>
#include <vector>

#include "app_config.h"
#include "catalogue_check.h"
#include "findings.h"

// Whose each folder among the add-ons is. The first line that fits decides:
//
//   a record has it                                           that add-on's
//   its `.toc` file has another name: put aside, or copied    the player's
//   a file of CurseForge has it                               that file's add-on's
//   the file of its main folder is known, and lacks it        the player's
//   it is a part of a main folder that no record has yet      that add-on's
//   it is the first that names the number of an add-on        that add-on's
//   none of these                                             the player's
//
// What is a part stands in addon_parts.h. An update or a removal takes only what a record has, and a record
// gains only what a file of CurseForge has. Of an add-on without a record, its number and its parts decide.
namespace tallowick {

// All that is known of a client's add-ons.
struct ScanFacts {
    const Findings& findings;
    const CatalogueAnswers& answers;
    const AppConfig& config;
    Flavor flavor;
};

// The folders that no record has, by the add-on to which they belong.
struct Owners {
    std::map<std::uint32_t, Folders> projects;       // of CurseForge, new ones
    std::map<const TrackedAddon*, Folders> tracked;  // whose record lacks them
    Folders rest;                                    // the player's, or another catalogue's by their number
};

Owners owners_of_untracked(const ScanFacts& facts);

// What looks like a part of an add-on and is the player's own, or copied its number. An update of the add-on
// must not take it away, though a record may have it.
Folders folders_of_player(const Findings& findings, const CatalogueAnswers& answers);

// Whether the number that the add-on is tracked by was copied: its files are those of another project.
bool is_another_project(const TrackedAddon& addon, const Findings& findings, const CatalogueAnswers& answers);

// An add-on as one of the catalogues but CurseForge knows it.
struct Identity {
    const Catalogue* catalogue;
    std::string id;
};

// The one that a folder names; the first by rank of several.
std::optional<Identity> identity_of(const TocInfo& folder);

// The project of CurseForge that a folder belongs to by itself, unless the player prefers another catalogue
// for it.
std::optional<std::uint32_t> project_of(const TocInfo& folder, const ScanFacts& facts);

// The tracked add-on that a folder names.
const TrackedAddon* named_addon(const TocInfo& folder, const ScanFacts& facts);

// The file of CurseForge that a folder was installed from.
const CatalogueAnswers::Match* match_of(const std::string& folder, const CatalogueAnswers& answers);

// The file of its project that the add-on came from. Of a mixture it is the oldest, so that an update mends
// it.
const CatalogueAnswers::Match* file_of(
    const TrackedAddon& addon, const Findings& findings, const CatalogueAnswers& answers);

// Puts recognised add-ons among the tracked ones. Folders that another one lists stay its own, and an add-on
// that is there already only gains folders.
void adopt_recognised(std::vector<TrackedAddon>& tracked, const std::vector<TrackedAddon>& recognised);

}  // namespace tallowick
