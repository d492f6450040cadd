#pragma once

#include <optional>
#include <string>
#include <vector>

#include "archive.h"
#include "curseforge_records.h"
#include "flavors.h"

namespace tallowick {

// What a downloaded archive shows of itself before it replaces anything.
struct AddonArchive {
    std::vector<std::string> folders;
    // The "Interface" lines of its main folder's `.toc` files: libraries beside it are often for every game.
    std::vector<std::string> interfaces;

    // Whether the flavor's game is among those that it was made for; yes when it names none.
    bool suits(Flavor flavor) const;
};

// Nothing when it is no archive of an add-on.
std::optional<AddonArchive> look_into_archive(const Archive& archive);

// Whether an archive's folders are these, to what is written in the files that the game loads.
bool holds_modules(const Archive& archive, const std::vector<CfModule>& modules);

}  // namespace tallowick
