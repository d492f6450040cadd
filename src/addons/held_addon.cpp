/*
 * Works out which folders belong to one add-on and may be changed or removed with it. A HeldAddon
 * takes the add-on's lock, then looks for its record. A tracked add-on gets the recorded folders,
 * less those that free_folders finds in use by others; an untracked one gets what recognised_addon
 * finds on the disk. main_folder_of reads the folders afresh, and take_version_from_folders uses
 * it to renew a record.
 */
#include "held_addon.h"

#include <algorithm>
#include <map>
#include <tuple>
#include <utility>

#include "client_folders.h"
#include "files.h"
#include "scan.h"
#include "text.h"

namespace tallowick {
namespace {

std::mutex& lock_of(const std::string& addonsPath, Provider provider, const std::string& externalId) {
    static std::mutex lock;
    static std::map<std::tuple<std::string, Provider, std::string>, std::mutex> all;
    // Only guards the map. The mutex that is returned is locked by the caller, and the reference
    // stays valid because a std::map does not move its elements and none are erased here.
    const std::lock_guard guard(lock);
    return all[{strip_verbatim_prefix(addonsPath), provider, externalId}];
}

// Libraries in the folders to be removed that other add-ons still need, tracked or not. If a folder is named
// after the removed add-on, it is not a library: only the add-on's own plugins need it.
std::vector<std::string> needed_libraries(const WowClient& client, const std::vector<std::string>& leaving) {
    const auto isOwn = [&](const std::string& name) { return is_named_after(name, leaving.front()); };
    // Usually there are none, and then no files must be read.
    if (leaving.empty() || std::ranges::all_of(leaving, isOwn)) return {};
    const auto main = main_folder_of(client, leaving).folder;
    std::vector<std::string> needed;
    // A name that is already in `needed` no longer counts as leaving. So it is not added twice,
    // and the needs of its own folder are looked at too.
    const auto isLeaving = [&](const std::string& name) {
        return has_ignoring_case(leaving, name) && !has_ignoring_case(needed, name);
    };
    const auto folders = scan_addon_folders(client.addonsPath, client.flavor);
    // Starts with an unequal number so that the first pass takes place, and ends when a pass adds
    // nothing. If a remaining add-on needs LibA and LibA needs LibB, both are kept, even if LibB
    // is only found in the second pass.
    for (auto known = needed.size() + 1; known != needed.size();) {
        known = needed.size();  // one of them may need another
        for (const auto& folder : folders) {
            if (isLeaving(folder.folder)) continue;
            std::ranges::copy_if(folder.needs, std::back_inserter(needed), [&](const std::string& name) {
                return isLeaving(name) && !is_named_after(name, main);
            });
        }
    }
    return needed;
}

}  // namespace

HeldAddon::HeldAddon(
    const AppStore& store, const WowClient& client, Provider provider, const std::string& externalId)
    : lock_(lock_of(client.addonsPath, provider, externalId)) {
    refuse_absent_addons(store, client);
    auto tracked = store.tracked_addons_for_client(client.addonsPath);
    auto* own = find_addon(tracked, provider, externalId);
    if (own == nullptr) {
        // Without a recognised folder the list is empty.
        folders_ = recognised_addon(store, client, provider, externalId).folders;
        return;
    }
    folders_ = free_folders(store, client, provider, externalId, own->folders);
    // Moved last, because the line above still reads the record's folders.
    tracked_ = std::move(*own);
}

std::vector<std::string> free_folders(const AppStore& store, const WowClient& client, Provider provider,
    const std::optional<std::string>& externalId, std::vector<std::string> folders) {
    const auto ofOthers = store.tracked_addon_index(client.addonsPath, provider, externalId);
    // Needs the whole list, so it runs before folders are erased: the first name tells which
    // folders are the add-on's own.
    const auto needed = needed_libraries(client, folders);
    std::erase_if(folders, [&](const std::string& name) { return ofOthers.contains(ascii_lower(name)); });
    return without(std::move(folders), needed);
}

TrackedAddon recognised_addon(
    const AppStore& store, const WowClient& client, Provider provider, const std::string& externalId) {
    const Findings findings(read_folders(store, client), store.tracked_addons_for_client(client.addonsPath));
    const auto config = store.read_config();
    const ScanFacts facts{findings, {}, config, client.flavor};
    // These are pointers into `findings`, which must live until record_of has copied the data.
    const auto folders = owners_of(facts).found[{provider, externalId}].certain;
    return folders.empty() ? TrackedAddon() : record_of(folders, findings.parts(), provider, externalId);
}

TocInfo main_folder_of(const WowClient& client, const std::vector<std::string>& folders) {
    std::vector<TocInfo> found;
    for (const auto& name : folders) {
        const auto folder = child_ignoring_case(client.addonsPath, name);
        auto info = folder ? read_addon_folder(*folder, client.flavor) : std::nullopt;
        if (info) found.push_back(*std::move(info));
    }
    if (found.empty()) return {};
    // The pointers are only taken once `found` is complete, because push_back may move its
    // elements.
    Folders all;
    for (const auto& folder : found) all.push_back(&folder);
    return main_folder(all, AddonParts(found));
}

void take_version_from_folders(TrackedAddon& addon, const WowClient& client) {
    addon.installedVersion = addon.folderVersion = main_folder_of(client, addon.folders).version;
    // The version now comes from the disk, so the old file number may no longer fit. For a
    // CurseForge add-on, needs_file is true from here on.
    addon.installedFileId.reset();
}

}  // namespace tallowick
