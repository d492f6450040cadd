#include "catalogue_records.h"

namespace tallowick {

std::vector<AddonScreenshot> usable_screenshots(std::vector<AddonScreenshot> screenshots) {
    std::erase_if(screenshots, [](const auto& screenshot) { return screenshot.url.empty(); });
    for (auto& screenshot : screenshots) {
        if (screenshot.thumbnailUrl.empty()) screenshot.thumbnailUrl = screenshot.url;
    }
    return screenshots;
}

}  // namespace tallowick
