#include "installed_versions.h"

#include <algorithm>
#include <map>
#include <tuple>
#include <unordered_set>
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

TocInfo main_of(const std::vector<TocInfo>& found) {
    if (found.empty()) return {};
    Folders all;
    for (const auto& folder : found) all.push_back(&folder);
    return main_folder(all, AddonParts(found));
}

// Whether all of these folders are the main one, need it, directly or through others, or are among the
// `needed`. `folders` are those of the add-on.
bool are_parts(const std::vector<std::string>& names, const std::vector<TocInfo>& folders,
    const TocInfo& main, const std::vector<std::string>& needed) {
    std::vector<std::string> parts{main.folder};
    for (std::size_t known = 0; known != parts.size();) {
        known = parts.size();
        for (const auto& folder : folders) {
            if (!has_ignoring_case(parts, folder.folder) && have_common(folder.needs, parts))
                parts.push_back(folder.folder);
        }
    }
    return std::ranges::all_of(folders, [&](const TocInfo& folder) {
        if (!has_ignoring_case(names, folder.folder)) return true;
        // The main folder may have given up the number of another catalogue.
        const bool isOfProject = folder.curseProjectId && folder.curseProjectId == main.curseProjectId;
        return (has_ignoring_case(parts, folder.folder) || has_ignoring_case(needed, folder.folder)) &&
               (isOfProject || !names_another_project(folder, main));
    });
}

// Whether the folder is a part of an add-on that is in none of these places. The game does not load it.
bool lacks_main(const TocInfo& folder, const std::vector<fs::path>& places) {
    return std::ranges::any_of(folder.needs, [&](const std::string& name) {
        return is_named_after(folder.folder, name) &&
               std::ranges::none_of(places,
                   [&](const fs::path& place) { return child_ignoring_case(place, name).has_value(); });
    });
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
    const auto lacking = without(installed.folders, addon.folders);
    auto leaving = lacking;
    bool isMainShared = false;
    for (const auto& other : tracked) {
        if (other.is(installed.provider, installed.externalId) || other.is(addon.provider, addon.externalId))
            continue;
        leaving = without(std::move(leaving), other.folders);
        isMainShared |= has_ignoring_case(other.folders, main.folder);
    }
    const auto oldMain = main_folder_in({client.addonsPath}, client.flavor, {main.folder});
    const auto folders = folders_in({client.addonsPath}, client.flavor, installed.folders);
    auto needed = without(oldMain.needs, main.needs);
    for (const auto& folder : folders) {
        if (lacks_main(folder, {place, client.addonsPath})) needed.push_back(folder.folder);
    }
    // If a third add-on has taken over both, nothing would leave, and they can still be two.
    return are_parts(isMainShared ? lacking : leaving, folders, main, needed);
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

std::vector<std::string> shared_folders(const std::vector<TrackedAddon>& tracked) {
    std::unordered_set<std::string> known;
    std::vector<std::string> shared;
    for (const auto& addon : tracked) {
        std::ranges::copy_if(addon.folders, std::back_inserter(shared), [&](const std::string& name) {
            return !known.insert(ascii_lower(name)).second;
        });
    }
    return shared;
}

std::vector<TrackedAddon> with_joined_versions(
    const std::vector<TocInfo>& all, std::vector<TrackedAddon> tracked) {
    if (shared_folders(tracked).empty()) return tracked;  // saves comparing each with all others
    const auto folders_of = [&](const std::vector<std::string>& names) {
        std::vector<TocInfo> folders;
        std::ranges::copy_if(all, std::back_inserter(folders), [&](const TocInfo& folder) {
            return has_ignoring_case(names, folder.folder);
        });
        return folders;
    };
    const auto isOlder = [&](const TrackedAddon& older, const TrackedAddon& addon) {
        if (older.change >= addon.change || !have_common(older.folders, addon.folders)) return false;
        const auto folders = folders_of(addon.folders);
        const auto main = main_of(folders);
        // If a folder is missing, a library could be taken for the main one.
        if (folders.size() != addon.folders.size() ||
            main_of(folders_of(older.folders)).folder != main.folder)
            return false;
        auto both = without(older.folders, addon.folders);
        both.insert(both.end(), addon.folders.begin(), addon.folders.end());
        return are_parts(both, folders_of(both), main, main.needs);
    };
    const auto records = tracked;
    for (const auto& addon : records) {
        for (const auto& older : records) {
            auto* joined = find_addon(tracked, addon.provider, addon.externalId);
            if (joined == nullptr || !isOlder(older, addon)) continue;
            std::ranges::move(without(older.folders, joined->folders), std::back_inserter(joined->folders));
            std::erase_if(
                tracked, [&](const TrackedAddon& one) { return one.is(older.provider, older.externalId); });
        }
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
    return main_of(folders_in(places, flavor, folders));
}

void take_version_from_folders(TrackedAddon& addon, const WowClient& client) {
    addon.installedVersion = addon.folderVersion =
        main_folder_in({client.addonsPath}, client.flavor, addon.folders).version;
    addon.installedFileId.reset();
}

}  // namespace tallowick
