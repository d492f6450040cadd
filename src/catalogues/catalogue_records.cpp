#include "catalogue_records.h"

#include "flavors.h"

namespace tallowick {

std::string no_build_notice(Flavor flavor) { return "No build for " + std::string(traits_of(flavor).label); }

std::vector<AddonScreenshot> usable_screenshots(std::vector<AddonScreenshot> screenshots) {
    std::erase_if(screenshots, [](const auto& screenshot) { return screenshot.url.empty(); });
    for (auto& screenshot : screenshots) {
        if (screenshot.thumbnailUrl.empty()) screenshot.thumbnailUrl = screenshot.url;
    }
    return screenshots;
}

}  // namespace tallowick
