/*
 * Finds a guide file by its name, which is compared with each embedded path without its first
 * character.
 */
#include "bundled_files.h"

#include <algorithm>

#include "guide_data.h"

namespace tallowick {

std::string_view bundled_guide_file(std::string_view name) {
    const auto isMeant = [&](const EmbeddedFile& file) { return file.path.substr(1) == name; };
    return std::ranges::find_if(guide_data(), isMeant)->bytes;
}

}  // namespace tallowick
