#pragma once

#include <optional>
#include <string>
#include <vector>

#include "archive.h"
#include "curseforge_records.h"
#include "flavors.h"
#include "tracked_addons.h"

namespace tallowick {

// Checks a downloaded archive before it replaces anything.
struct AddonArchive {
    std::vector<std::string> folders;
    std::string mainFolder;
    // The "Interface" lines in the `.toc` files of the main folder. Other folders do not count, because
    // libraries are often made for every game.
    std::vector<std::string> interfaces;

    // Whether the archive is made for the flavor's game. If it does not name any game, the answer is yes.
    bool suits(Flavor flavor) const;
};

// Returns nothing if it is not an archive of an add-on. `addon` is what its catalogue tells of it, if that is
// known.
std::optional<AddonArchive> look_into_archive(const Archive& archive, const TrackedAddon& addon = {});

// Whether the folders in an archive are the same as these, comparing the content of all files that the game
// loads.
bool holds_modules(const Archive& archive, const std::vector<CfModule>& modules);

}  // namespace tallowick
