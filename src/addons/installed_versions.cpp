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

// The data of these folders. Each one is read in the first of the places that has it.
std::vector<TocInfo> folders_in(
    const std::vector<fs::path>& places, Flavor flavor, const std::vector<std::string>& names) {
    std::vector<TocInfo> found;
    for (const auto& name : names) {
        std::optional<fs::path> folder;
        for (const auto& place : places) {
            if (!folder) folder = child_ignoring_case(place, name);
        }
        auto info = folder ? read_addon_folder(*folder, flavor) : std::nullopt;
        if (info) found.push_back(*std::move(info));
    }
    return found;
}

// The folders that need the main one, directly or through others, and the main one itself.
std::vector<std::string> parts_of(const std::string& main, const std::vector<TocInfo>& folders) {
    std::vector<std::string> parts{main};
    for (std::size_t known = 0; known != parts.size();) {
        known = parts.size();
        for (const auto& folder : folders) {
            if (!has_ignoring_case(parts, folder.folder) && have_common(folder.needs, parts))
                parts.push_back(folder.folder);
        }
    }
    return parts;
}

// Whether an installed add-on is the same as the new one, but from another catalogue. Then it has the same
// main folder, and everything that would leave with it is a part of that or was needed by it. Otherwise, it
// is a collection of several add-ons, or an add-on that has taken over the new one.
bool is_same_addon(const WowClient& client, const TrackedAddon& installed, const NewVersion& arriving,
    const std::vector<TrackedAddon>& tracked) {
    const auto& [addon, main, place] = arriving;
    if (!has_ignoring_case(installed.folders, main.folder)) return false;
    // Its own main folder. The new one may have given up a catalogue's number that the old folders have.
    const auto oldMain = main_folder_in({client.addonsPath, place}, client.flavor, installed.folders);
    if (oldMain.folder != main.folder) return false;
    auto leaving = without(installed.folders, addon.folders);
    for (const auto& other : tracked) {
        if (!other.is(installed.provider, installed.externalId))
            leaving = without(std::move(leaving), other.folders);
    }
    const auto folders = folders_in({client.addonsPath}, client.flavor, installed.folders);
    auto own = parts_of(main.folder, folders);
    std::ranges::move(without(oldMain.needs, main.needs), std::back_inserter(own));
    return std::ranges::all_of(folders, [&](const TocInfo& folder) {
        return !has_ignoring_case(leaving, folder.folder) ||
               (has_ignoring_case(own, folder.folder) && !names_another_project(folder, oldMain));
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

std::vector<TrackedAddon> with_joined_versions(const WowClient& client, std::vector<TrackedAddon> tracked) {
    const auto all = tracked;
    for (const auto& addon : all) {
        const auto isOlder = [&](const TrackedAddon& other) {
            if (other.change >= addon.change || !have_common(other.folders, addon.folders)) return false;
            const auto main = main_folder_in({client.addonsPath}, client.flavor, addon.folders);
            return is_same_addon(client, other, {addon, main, client.addonsPath}, all);
        };
        auto folders = addon.folders;
        for (const auto& other : all) {
            if (!isOlder(other)) continue;
            std::ranges::move(without(other.folders, folders), std::back_inserter(folders));
            std::erase_if(
                tracked, [&](const TrackedAddon& one) { return one.is(other.provider, other.externalId); });
        }
        if (auto* joined = find_addon(tracked, addon.provider, addon.externalId))
            joined->folders = std::move(folders);
    }
    return tracked;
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
    const auto found = folders_in(places, flavor, folders);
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
