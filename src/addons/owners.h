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
//   the files of its main folder are known, and lack it       the player's
//   it is a part of a main folder                             whose that one is
//   it is the first that names the number of an add-on        that add-on's
//   none of these                                             the player's
//
// What is a part stands in addon_parts.h. A record that does not know its file may list too many folders: the
// other lines take away those that are the player's. If its project number was copied from another add-on,
// the record does not count at all.
//
// Add-ons share libraries, so a folder may be in several records: in those of all whose files have it.
namespace tallowick {

// All that is known of a client's add-ons.
struct ScanFacts {
    const Findings& findings;
    const CatalogueAnswers& answers;
    const AppConfig& config;
    Flavor flavor;
};

// An add-on as its catalogue knows it. One of no catalogue is known by the name of its main folder, which may
// be gone.
struct AddonId {
    Provider provider;
    std::string id;
    auto operator<=>(const AddonId&) const = default;
};

struct Owner {
    // The player's own things look like parts, and copy numbers.
    enum Certainty {
        certain,  // an update or a removal of the add-on takes the folder, too
        likely,   // the add-on is listed with it, until CurseForge tells more
        open      // not even that
    };
    AddonId id;
    Certainty certainty = certain;
    // Only the catalogues could tell this. The records keep it, since they may not answer next time.
    bool isTold = false;
};

// The folders of an add-on that no record has, the main one first.
struct FoundFolders {
    Folders all;
    Folders certain;
    bool isTold = false;
};

struct Owners {
    std::map<AddonId, FoundFolders> found;  // for a tracked add-on those that it gains
    Folders taken;                          // those that a record has by mistake
};

Owners owners_of(const ScanFacts& facts);

// Whether the record's number was copied from another add-on, as the files of its folders tell.
bool has_copied_number(const TrackedAddon& addon, const ScanFacts& facts);

// The file of its project that the add-on came from. Of a mixture it is the oldest, so that an update mends
// it.
const CatalogueAnswers::Match* file_of(const TrackedAddon& addon, const ScanFacts& facts);

// Puts recognised add-ons among the tracked ones. One that is there already only gains folders. Those of the
// `keeping` ones stay theirs.
void adopt_recognised(std::vector<TrackedAddon>& tracked, const std::vector<TrackedAddon>& recognised,
    const std::vector<TrackedAddon>& keeping);

}  // namespace tallowick
