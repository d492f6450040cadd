#include "older_records.h"

#include <algorithm>
#include <utility>

#include "addon_parts.h"
#include "github.h"
#include "installed_versions.h"
#include "store.h"
#include "text.h"

namespace tallowick {
namespace {

bool has_main_folder(const TrackedAddon& addon) { return has_ignoring_case(addon.folders, addon.mainFolder); }

// The data of an add-on's folders, in their order.
std::vector<TocInfo> folders_of(const TrackedAddon& addon, const std::vector<TocInfo>& all) {
    std::vector<TocInfo> own;
    for (const auto& name : addon.folders) {
        std::ranges::copy_if(all, std::back_inserter(own), [&](const TocInfo& folder) {
            return equal_ignoring_case(folder.folder, name);
        });
    }
    return own;
}

// An add-on had all that was in the same .zip. After this, only a scan with CurseForge can find its file
// again.
void free_others(TrackedAddon& addon, const std::vector<std::string>& others) {
    const bool isInstalled = addon.installedFileId && addon.provider != Provider::curse_forge;
    if (isInstalled || !have_common(addon.folders, others)) return;
    addon.folders = without(std::move(addon.folders), others);
    addon.installedFileId.reset();  // the next such scan adds what really is in the file
}

// One add-on could have two records from two catalogues. The later one stays, with the folders of both. If a
// .zip has changed both since, it is the one further back.
std::vector<TrackedAddon> with_joined_versions(const std::vector<TrackedAddon>& tracked) {
    const auto replaces = [](const TrackedAddon& later, const TrackedAddon& older) {
        const bool isLater = older.change == later.change ? !older.change.empty() && &older < &later
                                                          : older.change < later.change;
        return isLater && is_same_addon(older, later);
    };
    std::vector<TrackedAddon> joined;
    for (const auto& addon : tracked) {
        if (std::ranges::any_of(tracked, [&](const auto& later) { return replaces(later, addon); })) continue;
        auto& folders = joined.emplace_back(addon).folders;
        for (const auto& older : tracked) {
            if (replaces(addon, older))
                std::ranges::move(without(older.folders, folders), std::back_inserter(folders));
        }
    }
    return joined;
}

}  // namespace

bool is_older_record(const TrackedAddon& addon) { return !has_main_folder(addon) || !addon.project; }

std::vector<TrackedAddon> with_older_records(
    std::vector<TrackedAddon> tracked, const std::vector<TocInfo>& all) {
    if (std::ranges::none_of(tracked, is_older_record)) return tracked;
    const auto shared = shared_folders(tracked);
    for (auto& addon : tracked) {
        // They had the whole tag of a release at GitHub.
        if (!addon.project && addon.provider == Provider::git_hub)
            addon.installedVersion = version_in_tag(addon.installedVersion);
        auto own = folders_of(addon, all);
        if (!addon.project && !own.empty()) addon.project = project_in(main_of(own, addon));
        if (has_main_folder(addon) || own.empty()) continue;
        // The main folder may be among those that the player has put aside.
        for (const auto& name : addon.folders) {
            if (std::ranges::none_of(
                    own, [&](const TocInfo& it) { return equal_ignoring_case(it.folder, name); }))
                own.push_back({.folder = name, .title = name, .version = addon.folderVersion});
        }
        const auto main = main_of(own, addon);
        addon.mainFolder = main.folder;
        if (addon.folderVersion.empty()) addon.folderVersion = main.version;
        free_others(addon, without(addons_beside(main, own), shared));
    }
    return with_joined_versions(tracked);
}

}  // namespace tallowick
