/*
 * Makes a row for the list of installed add-ons out of an add-on's record, and puts such rows in
 * order; what row_of does not set keeps its default.
 */
#include "installed_addon.h"

#include <algorithm>

#include "letters.h"
#include "sort.h"
#include "text.h"

namespace tallowick {

InstalledAddon row_of(const TrackedAddon& addon) {
    InstalledAddon row;
    row.id = std::string(provider_label(addon.provider)) + ":" + addon.externalId;
    row.provider = addon.provider;
    row.externalId = addon.externalId;
    row.name = addon.name;
    row.author = addon.author;
    row.installedVersion = addon.installedVersion;
    row.installedFileId = addon.installedFileId;
    row.folders = addon.folders;
    // Brings the main folder to the front and leaves the others in their order.
    std::ranges::stable_partition(
        row.folders, [&](const std::string& name) { return equal_ignoring_case(name, addon.mainFolder); });
    row.websiteUrl = addon.websiteUrl;
    row.thumbnailUrl = addon.thumbnailUrl;
    row.pinned = addon.pinned;
    return row;
}

void sort_installed(std::vector<InstalledAddon>& rows) {
    // Updates (0) come first, then manual downloads (1), up to date (2), pinned (3) and unknown
    // (4).
    constexpr int ranks[] = {2, 0, 3, 1, 4};  // in the same order as AddonStatus
    static_assert(std::size(ranks) == describe(Type<AddonStatus>{}).texts.size(), "a status has no rank");
    sort_by(rows, [&](const InstalledAddon& row) {
        return std::pair(ranks[static_cast<std::size_t>(row.status)], folded(row.name));
    });
}

}  // namespace tallowick
