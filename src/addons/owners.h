#pragma once

#include <map>
#include <optional>
#include <vector>

#include "app_config.h"
#include "catalogue_check.h"
#include "findings.h"

// Decides to which add-on each folder belongs. The first matching line decides:
//
//   a record has it                                         to that add-on
//   its `.toc` file has another name: renamed or copied     to the player
//   it is left over from a CurseForge file                  to the player
//   a CurseForge file has it                                to that file's add-on
//   it is the main folder of parts that a record has        to that add-on
//   the main folder's files are known and do not have it    to the player
//   it is a part of a main folder                           to the same add-on as that
//   it is the first one with an add-on's number             to that add-on
//   none of these                                           to the player
//
// addon_parts.h decides what a part is. If a record does not know its file, it may list too many folders, and
// the other lines remove those of the player. If its project number was copied from another add-on, the
// record is ignored.
//
// Add-ons share libraries, so a folder can be in the records of several add-ons. What an add-on left behind
// when the player put it aside belongs to the player until it is back.
namespace tallowick {

// All data about a client's add-ons.
struct ScanFacts {
    const Findings& findings;
    const CatalogueAnswers& answers;
    const AppConfig& config;
    Flavor flavor;
};

// An add-on as its catalogue identifies it. If it is in no catalogue, the name of its main folder identifies
// it, even if that folder is missing.
struct AddonId {
    Provider provider;
    std::string id;
    auto operator<=>(const AddonId&) const = default;
};

struct Owner {
    // Folders that the player made may look like parts of an add-on and contain a copied number.
    enum Certainty {
        certain,  // the folder is replaced or removed together with the add-on
        likely,   // the folder is shown with the add-on until CurseForge tells more
        open      // neither of the two above
    };
    AddonId id;
    Certainty certainty = certain;
    // Results that needed the catalogues. They are stored in the records, because the catalogues may not
    // answer next time.
    bool isTold = false;
};

// The folders of an add-on without a record. The main one comes first.
struct FoundFolders {
    Folders all;
    Folders certain;
    bool isTold = false;
};

struct Owners {
    std::map<AddonId, FoundFolders> found;  // for a tracked add-on, only the new folders
    Folders taken;                          // folders that a record has by mistake
};

Owners owners_of(const ScanFacts& facts);

// Whether the record's number was copied from another add-on. The files of its folders show that.
bool has_copied_number(const TrackedAddon& addon, const ScanFacts& facts);

// The project's file from which the add-on was installed. If the folders come from different files, it is the
// oldest one, so that an update repairs the add-on.
const CatalogueAnswers::Match* file_of(const TrackedAddon& addon, const ScanFacts& facts);

// Adds recognised add-ons to the tracked ones. If an add-on is already tracked, it only gets new folders. The
// folders of the add-ons in `keeping` are never taken away.
void adopt_recognised(std::vector<TrackedAddon>& tracked, const std::vector<TrackedAddon>& recognised,
    const std::vector<TrackedAddon>& keeping);

}  // namespace tallowick
