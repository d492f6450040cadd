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
//   it is the main folder of parts that a record has          that add-on's
//   the file of its main folder is known, and lacks it        the player's
//   it is a part of a main folder                             whose that one is
//   it is the first that names the number of an add-on        that add-on's
//   none of these                                             the player's
//
// What is a part stands in addon_parts.h. An update or a removal takes only what a record has, and a record
// gains only what a file of CurseForge has or what its own parts wait for. Of an add-on without a record, its
// number and its parts decide. A record that does not know its file may have too much: for what it has, the
// other lines hold, too.
namespace tallowick {

// All that is known of a client's add-ons.
struct ScanFacts {
    const Findings& findings;
    const CatalogueAnswers& answers;
    const AppConfig& config;
    Flavor flavor;
};

// An add-on that nobody keeps track of, as its catalogue knows it. One of no catalogue is known by the name
// of its main folder, which may be gone.
struct AddonId {
    Provider provider;
    std::string id;
    auto operator<=>(const AddonId&) const = default;
};

// The folders that no record has, by the add-on to which they belong, its main folder first. Parts of tracked
// add-ons that CurseForge does not know are left out: nobody can tell whose they are.
struct Owners {
    std::map<const TrackedAddon*, Folders> tracked;
    std::map<AddonId, Folders> untracked;
};

Owners owners_of_rest(const ScanFacts& facts);

// Those folders of an untracked add-on that are certainly its own: of several that name the same number only
// the first may be.
Folders certain_folders(Folders folders, const ScanFacts& facts);

// What looks like a part of an add-on and is the player's own, or copied its number. An update of the add-on
// must not take it away, though a record may have it.
Folders folders_of_player(const ScanFacts& facts);

// The project that the add-on's files are of, where the number that it is tracked by was copied.
std::optional<std::uint32_t> right_project(const TrackedAddon& addon, const ScanFacts& facts);

// The file of its project that the add-on came from. Of a mixture it is the oldest, so that an update mends
// it.
const CatalogueAnswers::Match* file_of(const TrackedAddon& addon, const ScanFacts& facts);

// Puts recognised add-ons among the tracked ones. Folders that another one lists stay its own, and an add-on
// that is there already only gains folders.
void adopt_recognised(std::vector<TrackedAddon>& tracked, const std::vector<TrackedAddon>& recognised);

}  // namespace tallowick
