#pragma once

#include <optional>
#include <string>
#include <vector>

#include "archive.h"
#include "flavors.h"

namespace tallowick {

// What a downloaded archive shows of itself before it replaces anything.
struct AddonArchive {
    std::vector<std::string> folders;
    std::vector<std::string> interfaces;  // the "Interface" lines of its `.toc` files

    // Whether the flavor's game is among those that it was made for; yes when it names none.
    bool suits(Flavor flavor) const;
};

// Nothing when it is no archive of an add-on.
std::optional<AddonArchive> look_into_archive(std::string_view bytes);
std::optional<AddonArchive> look_into_archive_file(const fs::path& file);

}  // namespace tallowick
