#include "installed_versions.h"

#include <algorithm>
#include <map>
#include <tuple>
#include <utility>

#include "app_config.h"
#include "client_folders.h"
#include "owners.h"
#include "text.h"

namespace tallowick {
namespace {

std::mutex& lock_of(const std::string& addonsPath, Provider provider, const std::string& externalId) {
    static std::mutex lock;
    static std::map<std::tuple<std::string, Provider, std::string>, std::mutex> all;
    const std::lock_guard guard(lock);
    return all[{strip_verbatim_prefix(addonsPath), provider, externalId}];
}

// The add-ons that a scan would find in folders without a record.
std::vector<TrackedAddon> recognised_addons(const AppStore& store, const WowClient& client,
    std::vector<TocInfo> all, const std::vector<TrackedAddon>& tracked) {
    const Findings findings(std::move(all), tracked);
    const auto config = store.read_config();
    const ScanFacts facts{findings, {}, config, client.flavor};
    std::vector<TrackedAddon> addons;
    for (const auto& [id, folders] : owners_of(facts).found)
        addons.push_back(record_of(folders.certain, findings.parts(), id.provider, id.id));
    return addons;
}

// Whether an installed add-on is the same as the new one, but from another catalogue. Then it has the same
// main folder, and everything that would leave with it is a part of that or was needed by it. Otherwise, it
// is a collection of several add-ons, or an add-on that has taken over the new one.
bool is_same_addon(const WowClient& client, const TrackedAddon& installed, const NewVersion& arriving,
    const std::vector<TrackedAddon>& tracked) {
    const auto& [addon, main, place] = arriving;
    if (!has_ignoring_case(installed.folders, main.folder)) return false;
    const auto ownMain = main_folder_in({place, client.addonsPath}, client.flavor, installed.folders);
    if (ownMain.folder != main.folder) return false;
    auto leaving = without(installed.folders, addon.folders);
    for (const auto& other : tracked) {
        if (!other.is(installed.provider, installed.externalId))
            leaving = without(std::move(leaving), other.folders);
    }
    const auto read = [&](const std::string& name) {
        return main_folder_in({client.addonsPath}, client.flavor, {name});
    };
    const auto needed = without(read(main.folder).needs, main.needs);
    return std::ranges::all_of(leaving, [&](const std::string& name) {
        const auto folder = read(name);
        const bool isPart = has_ignoring_case(folder.needs, main.folder) || has_ignoring_case(needed, name);
        return folder.folder.empty() || (isPart && !names_another_project(folder, main));
    });
}

}  // namespace

std::unique_lock<std::mutex> hold_addon(
    const AppStore& store, const WowClient& client, Provider provider, const std::string& externalId) {
    std::unique_lock held(lock_of(client.addonsPath, provider, externalId));
    refuse_absent_addons(store, client);
    return held;
}

InstalledVersion installed_version(
    const AppStore& store, const WowClient& client, Provider provider, const std::string& externalId) {
    const auto tracked = store.tracked_addons_for_client(client.addonsPath);
    if (const auto* own = find_addon(tracked, provider, externalId)) return {*own, own->folders};
    auto all = scan_addon_folders(client.addonsPath, client.flavor);
    return {{}, recognised_addon(store, client, std::move(all), provider, externalId).folders};
}

std::vector<std::string> unshared_folders(const AppStore& store, const WowClient& client, Provider provider,
    const std::optional<std::string>& externalId, std::vector<std::string> folders) {
    const auto ofOthers = store.tracked_addon_index(client.addonsPath, provider, externalId);
    std::erase_if(folders, [&](const std::string& name) { return ofOthers.contains(ascii_lower(name)); });
    return folders;
}

std::vector<std::string> needed_libraries(const WowClient& client, const std::vector<std::string>& leaving) {
    const auto isOwn = [&](const std::string& name) { return is_named_after(name, leaving.front()); };
    // Usually there are none, and then no files must be read.
    if (leaving.empty() || std::ranges::all_of(leaving, isOwn)) return {};
    const auto main = main_folder_in({client.addonsPath}, client.flavor, leaving).folder;
    std::vector<std::string> needed;
    const auto isLeaving = [&](const std::string& name) {
        return has_ignoring_case(leaving, name) && !has_ignoring_case(needed, name);
    };
    const auto folders = scan_addon_folders(client.addonsPath, client.flavor);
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

OlderVersions older_versions(const AppStore& store, const WowClient& client,
    const std::vector<TrackedAddon>& tracked, const NewVersion& arriving) {
    const auto& addon = arriving.addon;
    const auto isOwn = [&](const TrackedAddon& installed) {
        return installed.is(addon.provider, addon.externalId);
    };
    const auto isOlder = [&](const TrackedAddon& installed) {
        if (!isOwn(installed)) return is_same_addon(client, installed, arriving, tracked);
        // If the add-on is only known by its number, the versions must have a folder in common: the folders
        // may belong to another add-on that has copied the number.
        return installed.installedFileId || have_common(installed.folders, addon.folders);
    };
    OlderVersions older;
    auto unknown = addon.folders;
    std::vector<std::string> replaced, staying;
    for (const auto& installed : tracked) {
        const bool isReplaced = isOlder(installed);
        if (isReplaced && !isOwn(installed)) older.replaced.push_back(installed);
        auto& folders = isReplaced ? replaced : staying;
        folders.insert(folders.end(), installed.folders.begin(), installed.folders.end());
        unknown = without(std::move(unknown), installed.folders);
    }
    const auto isThere = [&](const std::string& name) {
        return child_ignoring_case(client.addonsPath, name).has_value();
    };
    if (std::ranges::any_of(unknown, isThere)) {
        auto all = scan_addon_folders(client.addonsPath, client.flavor);
        for (const auto& installed : recognised_addons(store, client, std::move(all), tracked)) {
            if (isOlder(installed))
                replaced.insert(replaced.end(), installed.folders.begin(), installed.folders.end());
        }
    }
    older.leaving = without(without(replaced, addon.folders), staying);
    if (!older.leaving.empty())
        older.leaving = without(std::move(older.leaving), needed_libraries(client, replaced));
    return older;
}

TrackedAddon recognised_addon(const AppStore& store, const WowClient& client, std::vector<TocInfo> all,
    Provider provider, const std::string& externalId) {
    const auto tracked = store.tracked_addons_for_client(client.addonsPath);
    const auto found = recognised_addons(store, client, std::move(all), tracked);
    const auto* addon = find_addon(found, provider, externalId);
    return addon == nullptr ? TrackedAddon() : *addon;
}

TocInfo main_folder_in(
    const std::vector<fs::path>& places, Flavor flavor, const std::vector<std::string>& folders) {
    std::vector<TocInfo> found;
    for (const auto& name : folders) {
        std::optional<fs::path> folder;
        for (const auto& place : places) {
            if (!folder) folder = child_ignoring_case(place, name);
        }
        auto info = folder ? read_addon_folder(*folder, flavor) : std::nullopt;
        if (info) found.push_back(*std::move(info));
    }
    if (found.empty()) return {};
    Folders all;
    for (const auto& folder : found) all.push_back(&folder);
    return main_folder(all, AddonParts(found));
}

void take_version_from_folders(TrackedAddon& addon, const WowClient& client) {
    addon.installedVersion = addon.folderVersion =
        main_folder_in({client.addonsPath}, client.flavor, addon.folders).version;
    addon.installedFileId.reset();
}

}  // namespace tallowick
