/*
 * Finds out what is installed in a client, and what a new version of an add-on replaces, leaves
 * alone or has to keep. The stored records come first, and a scan of the folders adds what has no
 * record. In older_versions this comes together: it separates the folders of older versions from
 * those of other add-ons, and unneeded_folders then holds back what the remaining folders need.
 * hold_addon gives out one mutex for each add-on of a client; the other functions here do not take
 * it themselves.
 */
#include "installed_versions.h"

#include <algorithm>
#include <map>
#include <tuple>
#include <unordered_set>
#include <utility>

#include "app_config.h"
#include "client_folders.h"
#include "failure.h"
#include "older_records.h"
#include "owners.h"
#include "text.h"
#include "version.h"

namespace tallowick {
namespace {

std::mutex& lock_of(const std::string& addonsPath, Provider provider, const std::string& externalId) {
    static std::mutex lock;
    static std::map<std::tuple<std::string, Provider, std::string>, std::mutex> all;
    // This only guards the map. The returned reference stays valid afterwards, because a map's
    // elements do not move and none is erased here. The first use of a key creates its mutex.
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

// The folders of this other add-on that an archive only has as copies, as DBM's has a voice pack: those that
// are older, or all if the player has pinned the other one. If the author has taken the other add-on over,
// its main folder says the same as the archive's, and it is a new version.
std::vector<std::string> copied_folders(
    const TrackedAddon& other, const WowClient& client, const TrackedAddon& addon, const fs::path& arriving) {
    const auto read = [&](const fs::path& folders, const std::string& name) {
        const auto folder = child_ignoring_case(folders, name);
        return folder ? read_addon_folder(*folder, client.flavor) : std::nullopt;
    };
    const auto main = read(arriving, addon.mainFolder), copy = read(arriving, other.mainFolder);
    if (other.provider == Provider::local || !main || !copy) return {};
    if (!names_another_project(*copy, *main) && copy->version == main->version) return {};
    const auto stays = [&](const std::string& name) {
        // With 1.5 installed and 1.4 arriving, the folder stays; 1.6 replaces it, unless the other
        // add-on is pinned. A folder that is missing on either side does not count as staying.
        const auto present = read(client.addonsPath, name), arrives = read(arriving, name);
        return present && arrives && (other.pinned || !is_newer_version(present->version, arrives->version));
    };
    std::vector<std::string> staying;
    // If the main folder is replaced, no other folder is held back, whatever its own version.
    if (stays(other.mainFolder)) std::ranges::copy_if(other.folders, std::back_inserter(staying), stays);
    return staying;
}

}  // namespace

std::unique_lock<std::mutex> hold_addon(
    const AppStore& store, const WowClient& client, Provider provider, const std::string& externalId) {
    std::unique_lock held(lock_of(client.addonsPath, provider, externalId));
    // Checked after the wait for the lock, as the disk may have gone in the meantime. If this
    // throws, `held` releases the mutex.
    refuse_absent_addons(store, client);
    return held;
}

InstalledVersion installed_version(
    const AppStore& store, const WowClient& client, Provider provider, const std::string& externalId) {
    const auto tracked = known_addons(store, client);
    if (const auto* own = find_addon(tracked, provider, externalId)) return {*own, true};
    // Only an add-on without a record costs a scan. If that does not find it either, the result
    // has no folders.
    auto all = scan_addon_folders(client.addonsPath, client.flavor);
    return {recognised_addon(store, client, std::move(all), provider, externalId), false};
}

std::vector<std::string> unshared_folders(const AppStore& store, const WowClient& client, Provider provider,
    const std::optional<std::string>& externalId, std::vector<std::string> folders) {
    const auto ofOthers = store.tracked_addon_index(client.addonsPath, provider, externalId);
    std::erase_if(folders, [&](const std::string& name) { return ofOthers.contains(ascii_lower(name)); });
    return folders;
}

std::vector<std::string> folders_needing(
    std::vector<std::string> names, const std::vector<TocInfo>& folders) {
    // Repeats until a round adds nothing, so the order of `folders` does not matter. With {A}
    // given, and C needing B listed before B needing A, the first round adds B and the second C.
    // The given names are part of the result, and an empty list stays empty.
    for (std::size_t known = 0; known != names.size();) {
        known = names.size();
        for (const auto& folder : folders) {
            if (!has_ignoring_case(names, folder.folder) && have_common(folder.needs, names))
                names.push_back(folder.folder);
        }
    }
    return names;
}

std::vector<std::string> unneeded_folders(const WowClient& client, std::vector<std::string> leaving,
    const std::vector<std::string>& mains, const fs::path& arriving) {
    // If only main folders leave, none of them could be held back below, so the scans are spared.
    if (without(leaving, mains).empty()) return leaving;
    auto folders = scan_addon_folders(client.addonsPath, client.flavor);
    auto newer = scan_addon_folders(arriving, client.flavor);
    // Installed folders that arrive anew give way to the arriving ones, so that the needs are
    // those after the change.
    std::erase_if(folders, [&](const TocInfo& folder) {
        return std::ranges::any_of(
            newer, [&](const TocInfo& other) { return equal_ignoring_case(other.folder, folder.folder); });
    });
    std::ranges::move(newer, std::back_inserter(folders));
    // The leaving main folders and what needs them, directly or through others. These are not held
    // back, even if a remaining folder needs them.
    const auto parts = folders_needing(mains, folders);
    std::vector<std::string> needed;
    const auto stays = [&](const std::string& name) {
        return !has_ignoring_case(leaving, name) || has_ignoring_case(needed, name);
    };
    // Starting above the size makes the first round run. If a staying X needs LibA, and LibA needs
    // LibB, both libraries are held back. A name that was added counts as staying, so it is not
    // added twice, and the loop ends.
    for (auto known = needed.size() + 1; known != needed.size();) {
        known = needed.size();  // one of them may need another
        for (const auto& folder : folders) {
            if (!stays(folder.folder)) continue;
            std::ranges::copy_if(folder.needs, std::back_inserter(needed), [&](const std::string& name) {
                return !stays(name) && !has_ignoring_case(parts, name);
            });
        }
    }
    return without(std::move(leaving), needed);
}

OlderVersions older_versions(
    const AppStore& store, const WowClient& client, const TrackedAddon& addon, const fs::path& arriving) {
    const auto isOwn = [&](const TrackedAddon& installed) {
        return installed.is(addon.provider, addon.externalId);
    };
    const auto isOlder = [&](const TrackedAddon& installed) {
        if (!isOwn(installed)) return is_same_addon(installed, addon);
        // If the add-on is only known by its number, the versions must have a folder in common: the folders
        // may belong to another add-on that has copied the number.
        return installed.installedFileId || have_common(installed.folders, addon.folders);
    };
    const auto isThere = [&](const std::string& name) {
        return child_ignoring_case(client.addonsPath, name).has_value();
    };
    OlderVersions older;
    std::vector<std::string> before, ofOthers, mains, unknown = addon.folders;
    const auto note = [&](const TrackedAddon& installed) {
        auto& folders = isOlder(installed) ? before : ofOthers;
        std::ranges::copy_if(installed.folders, std::back_inserter(folders), isThere);
        // Renewed folders count as those of others, even if they are in an older version's own
        // record, so they are not removed with it.
        std::ranges::copy(installed.renewedFolders, std::back_inserter(ofOthers));
        if (isOlder(installed))
            mains.push_back(installed.mainFolder);
        else
            std::ranges::move(
                copied_folders(installed, client, addon, arriving), std::back_inserter(older.staying));
    };
    const auto tracked = known_addons(store, client);
    for (const auto& installed : tracked) {
        note(installed);
        // The add-on's own record is not listed here, as it is updated and not replaced.
        if (isOlder(installed) && !isOwn(installed)) older.replaced.push_back(installed);
        unknown = without(std::move(unknown), installed.folders);
    }
    // A scan is only needed if an arriving folder is on disk but in no record. What it recognises
    // is noted too, but has no record that could be replaced.
    if (std::ranges::any_of(unknown, isThere)) {
        auto all = scan_addon_folders(client.addonsPath, client.flavor);
        std::ranges::for_each(recognised_addons(store, client, std::move(all), tracked), note);
    }
    // With {A, B, C, D} before, {A, B} arriving and C in another add-on, only D may leave.
    before = without(without(std::move(before), addon.folders), ofOthers);
    // A main folder that arrives again is not going away, so it is not passed on. What is held
    // back here ends up in `needed`, so no folder of `before` gets lost.
    older.leaving = unneeded_folders(client, before, without(mains, addon.folders), arriving);
    older.needed = without(std::move(before), older.leaving);
    return older;
}

std::optional<std::string> folder_with_git(const WowClient& client, const std::vector<std::string>& folders) {
    const auto hasGit = [&](const std::string& name) {
        const auto folder = child_ignoring_case(client.addonsPath, name);
        return folder && is_there(*folder / ".git");
    };
    const auto found = std::ranges::find_if(folders, hasGit);
    return found == folders.end() ? std::nullopt : std::optional(*found);
}

void refuse_git(const WowClient& client, const std::vector<std::string>& replaced) {
    const auto folder = folder_with_git(client, replaced);
    if (folder) throw Failure("You work on '" + *folder + "' with Git. Move it away to replace it.");
}

std::vector<std::string> shared_folders(const std::vector<TrackedAddon>& tracked) {
    std::unordered_set<std::string> known;
    std::vector<std::string> shared;
    for (const auto& addon : tracked) {
        std::ranges::copy_if(addon.folders, std::back_inserter(shared), [&](const std::string& name) {
            // Inserting fails for a name that was seen before in any letter case. So a folder in
            // three records is listed twice, as the second and third spell it.
            return !known.insert(ascii_lower(name)).second;
        });
    }
    return shared;
}

std::vector<TrackedAddon> known_addons(const AppStore& store, const WowClient& client) {
    auto state = store.read_state();
    auto& tracked = client_list(state, client.addonsPath);
    // `tracked` refers into the local state, so without the explicit move the list would be
    // copied. The scan below is only done if there is an older record.
    if (std::ranges::none_of(tracked, is_older_record)) return std::move(tracked);
    return with_older_records(std::move(tracked), scan_addon_folders(client.addonsPath, client.flavor));
}

std::vector<TrackedAddon> all_addons(
    const AppStore& store, const WowClient& client, std::vector<TocInfo> all) {
    auto addons = known_addons(store, client);
    std::ranges::move(recognised_addons(store, client, std::move(all), addons), std::back_inserter(addons));
    return addons;
}

TrackedAddon recognised_addon(const AppStore& store, const WowClient& client, std::vector<TocInfo> all,
    Provider provider, const std::string& externalId) {
    const auto found = recognised_addons(store, client, std::move(all), known_addons(store, client));
    const auto* addon = find_addon(found, provider, externalId);
    return addon ? *addon : TrackedAddon{.provider = provider, .externalId = externalId};
}

TocInfo main_of(const std::vector<TocInfo>& folders, const TrackedAddon& addon) {
    if (folders.empty()) return {};
    Folders all;
    for (const auto& folder : folders) all.push_back(&folder);
    // `all` points into `folders`, and the result is returned as a copy, so it does not depend on
    // them.
    return *main_folder(all, AddonParts(folders), addon);
}

void take_version_from_folders(TrackedAddon& addon, const WowClient& client) {
    const auto main = child_ignoring_case(client.addonsPath, addon.mainFolder);
    const auto info = main ? read_addon_folder(*main, client.flavor) : std::nullopt;
    // If the main folder is missing or cannot be read as an add-on, both versions become empty.
    addon.installedVersion = addon.folderVersion = info ? info->version : "";
    addon.installedFileId.reset();
}

}  // namespace tallowick
