/*
 * Words the notices and tidies the version and picture lists that catalogue records carry.
 */
#include "catalogue_records.h"

#include <algorithm>

#include "flavors.h"
#include "version.h"

namespace tallowick {

std::string no_build_notice(Flavor flavor) { return "No build for " + std::string(traits_of(flavor).label); }

std::string no_build(std::string_view addon, Flavor flavor) {
    return std::string(addon) + " does not have a compatible release for " +
           std::string(traits_of(flavor).label) + " yet.";
}

std::vector<std::string> versions_to_show(std::vector<std::string> versions, Flavor flavor) {
    // Pairs compare acceptance first, so an accepted 1.15.0 comes before an unaccepted 11.0.2; the
    // version number only decides within a group.
    const auto rank = [&](const std::string& version) {
        return std::pair(flavor_accepts_version(flavor, version), parse_version(version));
    };
    std::ranges::stable_sort(versions, std::greater(), rank);
    // Without this check, a shorter list would be padded with empty texts.
    if (versions.size() > versionsShown) versions.resize(versionsShown);
    return versions;
}

std::vector<AddonScreenshot> usable_screenshots(std::vector<AddonScreenshot> screenshots) {
    // Runs before the loop, so the address copied below is never empty.
    std::erase_if(screenshots, [](const auto& screenshot) { return screenshot.url.empty(); });
    for (auto& screenshot : screenshots) {
        if (screenshot.thumbnailUrl.empty()) screenshot.thumbnailUrl = screenshot.url;
    }
    return screenshots;
}

}  // namespace tallowick
