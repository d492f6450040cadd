#include "rollback.h"

#include <algorithm>
#include <functional>
#include <utility>

#include "failure.h"
#include "installed_versions.h"
#include "installer.h"
#include "owners.h"
#include "rollback_snapshots.h"
#include "scan.h"
#include "silent_disks.h"
#include "text.h"

namespace tallowick {
namespace {

// Until the catalogues have answered, an add-on's row shows more folders than its record has: plugins by
// others that look like its parts, and folders that contain its number.
void spare_unrecorded(std::vector<std::string>& folders, const WowClient& client, const TrackedAddon& addon) {
    std::erase_if(folders, [&](const std::string& name) {
        return !has_ignoring_case(addon.folders, name) && is_plain_name(name) &&
               read_addon_folder(fs::path(client.addonsPath) / name, client.flavor);
    });
}

// An add-on that is in no catalogue is identified by its folder.
std::string name_for_rollback(
    const std::optional<std::string>& externalId, const std::vector<std::string>& folders) {
    return externalId ? *externalId : folders.empty() ? "" : folders.front();
}

// Whether a record that a change has replaced is the add-on's own, perhaps from another catalogue. A change
// may also replace others, such as the record of a needed part that a removal had left.
bool is_version_of(const TrackedAddon& addon, const TrackedAddon& replaced) {
    return replaced.is(addon.provider, addon.externalId) || is_same_addon(replaced, addon) ||
           has_ignoring_case(replaced.folders, addon.mainFolder);
}

// What a rollback finds. No other change runs from then on until it has ended.
struct Found {
    AppStore& store;
    const WowClient& client;
    InstalledVersion installed;
    std::vector<std::string> own;        // its folders that no other add-on has or needs
    ChangedAddons change;                // the one that is undone
    std::vector<std::string> returning;  // the folders in the snapshot

    bool is_itself(const TrackedAddon& addon) const {
        return addon.is(installed.addon.provider, installed.addon.externalId);
    }
};

// The other add-ons that stay as they are.
struct Others {
    std::vector<TrackedAddon> records;
    std::vector<std::string> folders;
    // The names of those that have some of the returning folders, too, and were changed since.
    std::vector<std::string> unchanged;
};

// What it does with that.
struct Decision {
    Exchange exchange;
    std::vector<std::string> renewed;  // its folders that others have brought again, which stay, too
    Others others;
    // Whether another version is replaced. The only folders left may be plugins that the player made. They do
    // not count as one.
    bool isReplaced = false;
    // Whether nothing is left for another rollback.
    bool isUsedUp = false;
};

Found find(AppStore& store, const WowClient& client, const TrackedAddon& id,
    const std::optional<ChangedAddons>& change, const std::vector<std::string>& returning) {
    auto installed = installed_version(store, client, id.provider, id.externalId);
    const auto& addon = installed.addon;
    auto own = unneeded_folders(client,
        unshared_folders(store, client, id.provider, id.externalId, addon.folders),
        {addon.mainFolder});
    // Snapshots from older versions of the program only tell to which add-on they belong.
    auto undone = change.value_or(ChangedAddons{.arriving = own});
    return {store, client, std::move(installed), std::move(own), std::move(undone), returning};
}

bool is_present(const WowClient& client, const std::string& name) {
    return is_plain_name(name) && child_ignoring_case(client.addonsPath, name);
}

// Whether a .zip only brought a folder that is a part of this add-on here.
bool is_of_part(const Found& found) {
    const auto& arriving = found.change.arriving;
    const auto& main = found.installed.addon.mainFolder;
    return !arriving.empty() && is_present(found.client, main) && !has_ignoring_case(arriving, main);
}

// The folders that others have brought again since they came with this add-on.
std::vector<std::string> renewed_folders(const Found& found) {
    const auto& [addon, isTracked] = found.installed;
    auto renewed = addon.renewedFolders;
    // The change may have been the one that renewed a part of this add-on.
    if (is_of_part(found)) renewed = without(std::move(renewed), found.change.arriving);
    if (found.change.arriving.empty()) {
        std::ranges::copy_if(without(found.returning, addon.folders),
            std::back_inserter(renewed),
            [&](const std::string& name) { return is_present(found.client, name); });
    }
    return renewed;
}

// The folders of other add-ons that were still there after the change: the player has removed them since.
std::vector<std::string> removed_since(const Found& found) {
    const auto& addon = found.installed.addon;
    auto removed = without(found.returning, addon.folders);
    for (const auto& replaced : found.change.replaced) {
        if (is_version_of(addon, replaced)) removed = without(std::move(removed), replaced.folders);
    }
    std::erase_if(removed, [&](const std::string& name) {
        return is_present(found.client, name) || !has_ignoring_case(found.change.present, name);
    });
    return removed;
}

// The other add-ons that came with this one. A rollback brings none: it leaves those of the .zip alone.
std::vector<std::string> came_beside(const Found& found, std::vector<TocInfo> folders) {
    const auto& change = found.change;
    if (change.isRollback) return {};
    if (change.beside) return *change.beside;
    // An older version of the program made the snapshot. What is there now tells most of it.
    std::erase_if(
        folders, [&](const TocInfo& folder) { return !has_ignoring_case(change.arriving, folder.folder); });
    const auto main = std::ranges::find(folders, found.installed.addon.mainFolder, &TocInfo::folder);
    return addons_outlasting(main == folders.end() ? main_of(folders) : *main, folders);
}

// If another add-on was changed since, it keeps its state, including the folders that both share. One that
// came in the same .zip and was not there before stays, too, with all folders that may be its parts.
Others staying_others(const Found& found) {
    const auto& [store, client, installed, _, change, returning] = found;
    const auto& own = installed.addon.folders;
    const auto all = scan_addon_folders(client.addonsPath, client.flavor);
    const auto beside = without(without(came_beside(found, all), returning), own);
    Others others{.folders = beside};
    for (auto& addon : all_addons(store, client, all)) {
        if (found.is_itself(addon)) continue;
        const bool isChanged = addon.change > change.number;
        if (!isChanged && !has_ignoring_case(beside, addon.mainFolder)) continue;
        if (isChanged && have_common(addon.folders, returning)) others.unchanged.push_back(addon.name);
        // Its record may lack some of its parts.
        auto parts = without(without(folders_needing({addon.mainFolder}, all), own), addon.folders);
        std::ranges::move(parts, std::back_inserter(addon.folders));
        std::ranges::copy(addon.folders, std::back_inserter(others.folders));
        others.records.push_back(std::move(addon));
    }
    return others;
}

Decision decide(const Found& found) {
    const auto& [store, client, installed, own, change, returning] = found;
    const auto renewed = renewed_folders(found);
    const auto others = staying_others(found);
    auto staying = removed_since(found);
    for (const auto* folders : {&renewed, &others.folders})
        staying.insert(staying.end(), folders->begin(), folders->end());
    const bool isReplaced = have_common(own, returning) || have_common(own, change.arriving);
    auto leaving = change.arriving;
    if (isReplaced)  // including folders that were added to the add-on since
        std::ranges::copy(without(own, change.present), std::back_inserter(leaving));
    leaving = without(std::move(leaving), staying);
    const auto arriving = without(returning, staying);
    refuse_git(client, leaving);
    refuse_git(client, arriving);
    // Nothing is left if no other version is replaced, and the snapshot has no folders that stay in it. After
    // a removal, these are not missed, because a newer version is there.
    const auto isThere = [&](const std::string& name) { return is_present(client, name); };
    const bool isExchanged = std::ranges::any_of(leaving, isThere) || std::ranges::any_of(arriving, isThere);
    const bool isUsedUp = !isExchanged && (change.arriving.empty() || others.unchanged.empty());
    return {
        {.leaving = leaving, .staying = staying, .isRestKept = true}, renewed, others, isReplaced, isUsedUp};
}

// The records to restore: first that of the add-on itself or of the one that it had replaced, then all
// others.
std::vector<TrackedAddon> returning_records(const Found& found, const Others& others) {
    auto records = found.change.replaced;
    std::erase_if(records, [&](const TrackedAddon& addon) {
        return find_addon(others.records, addon.provider, addon.externalId) != nullptr;
    });
    std::ranges::stable_sort(records, std::greater(), [&](const TrackedAddon& addon) {
        return std::pair(found.is_itself(addon), is_version_of(found.installed.addon, addon));
    });
    return records;
}

// A removal leaves the libraries that other add-ons have. Such a library may have left with one of these
// since, and only an update brings it back. If the add-on is pinned, installing it again also does that.
void offer_repairs(std::vector<TrackedAddon>& back, const std::vector<std::string>& left) {
    for (auto& addon : back) {
        if (!addon.pinned && have_common(addon.folders, left)) addon.installedFileId = "";
    }
}

// Updates the records when the folders are exchanged. Returns the add-on's folders.
std::vector<std::string> record(
    const Found& found, const Decision& decision, PersistedState& state, ChangedAddons& rollback) {
    const auto& [store, client, installed, _, change, returning] = found;
    const auto& own = installed.addon;
    auto back = returning_records(found, decision.others);
    bool wasThere = !back.empty() && is_version_of(own, back.front());
    auto& list = client_list(state, client.addonsPath);
    // The player may have removed others since. Their records only return together with their folders.
    std::erase_if(back, [&](const TrackedAddon& addon) {
        const bool isThere =
            is_version_of(own, addon) || find_addon(list, addon.provider, addon.externalId) != nullptr;
        return !isThere && !has_ignoring_case(rollback.arriving, addon.mainFolder);
    });
    rollback.isRollback = true;
    auto folders = rollback.arriving;
    if (!wasThere) {
        // Perhaps only folders of others return, or a library that it needs.
        for (const auto& other : list) {
            if (!found.is_itself(other)) folders = without(std::move(folders), other.folders);
        }
        if (!own.mainFolder.empty() && !has_ignoring_case(folders, own.mainFolder)) folders.clear();
        const bool isOfPart = is_of_part(found);
        wasThere = installed.isTracked && (isOfPart || !folders.empty());
        if (wasThere) back.insert(back.begin(), own);
        if (wasThere && !isOfPart) {  // without a record, the player had unpacked it by hand
            back.front().folders = rollback.arriving;
            take_version_from_folders(back.front(), client);
        }
    }
    // The add-on is pinned, because the next update would otherwise undo the rollback.
    if (wasThere) back.front().pinned |= decision.isReplaced;
    if (!decision.isUsedUp) {
        const auto& addon = wasThere ? back.front() : own;
        rollback.snapshot =
            rollback_snapshot_path(store, client.addonsPath, addon.provider, addon.externalId);
    }
    if (!decision.others.unchanged.empty())
        rollback.number = change.number;  // the other add-ons must also count as changed
    if (change.arriving.empty()) offer_repairs(back, without(change.present, rollback.present));
    // What others had renewed before comes with this rollback, and leaves with the next one.
    for (auto& addon : back)
        addon.renewedFolders = without(std::move(addon.renewedFolders), rollback.arriving);
    if (wasThere) {
        auto& renewed = back.front().renewedFolders;
        std::ranges::copy(without(decision.renewed, renewed), std::back_inserter(renewed));
    }
    std::erase_if(list, [&](const TrackedAddon& addon) { return found.is_itself(addon); });
    for (const auto& addon : back) upsert_tracked_addon(list, addon);
    return folders;
}

// If the other place is gone, the snapshot still has a copy of what was there.
std::map<std::string, std::string> links_back(const WowClient& client, const ChangedAddons& change) {
    auto links = change.links;
    std::erase_if(links, [&](const auto& link) {
        std::error_code ignored;
        const auto place = fs::path(client.addonsPath) / link.second;
        return SilentDisks().hold(place) || !fs::is_directory(place, ignored);
    });
    return links;
}

struct Restored {
    std::vector<std::string> folders;
    std::vector<std::string> unchanged;  // the names of other add-ons that have kept some of its folders
};

// Restores an add-on from its snapshot, together with its records.
Restored restore_addon(
    AppStore& store, const WowClient& client, Provider provider, const std::string& externalId) {
    const auto held = hold_addon(store, client, provider, externalId);
    const auto path = rollback_snapshot_path(store, client.addonsPath, provider, externalId);
    const auto snapshot = open_rollback_snapshot(path);
    const auto change = change_in(snapshot);
    const auto plan = plan_rollback(snapshot.entries(), links_back(client, change.value_or(ChangedAddons())));
    std::optional<Found> found;
    Decision decision;
    std::vector<std::string> folders;
    change_addon_folders(store,
        client.addonsPath,
        {.archive = &snapshot,
            .plan = plan,
            .decide =
                [&](const fs::path&) {
                    found.emplace(find(store,
                        client,
                        {.provider = provider, .externalId = externalId},
                        change,
                        plan.addons));
                    decision = decide(*found);
                    return decision.exchange;
                },
            .record = [&](PersistedState& state,
                          ChangedAddons& own) { folders = record(*found, decision, state, own); }});
    if (decision.isUsedUp) drop_rollback_snapshot(path);
    return {folders, decision.others.unchanged};
}

}  // namespace

std::vector<std::string> rollback_addon(
    AppStore& store, const WowClient& client, Provider provider, const std::string& externalId) {
    const auto [folders, unchanged] = restore_addon(store, client, provider, externalId);
    if (!unchanged.empty())
        throw Failure("Rolled back all but " + join(unchanged, ", ") + ", which changed since.");
    return folders;
}

bool is_of_first_version(
    const fs::path& snapshot, const TrackedAddon& addon, const std::vector<std::string>& shared) {
    try {
        const auto archive = open_rollback_snapshot(snapshot);
        const auto isInMain = [&](const ArchiveEntry& entry) {
            return equal_ignoring_case(entry.name.substr(0, entry.name.find('/')), addon.mainFolder);
        };
        const bool isShared = has_ignoring_case(shared, addon.mainFolder);
        if (!isShared && std::ranges::any_of(archive.entries(), isInMain)) return false;
        const auto change = change_in(archive);
        return change && std::ranges::none_of(change->replaced,
                             [&](const TrackedAddon& replaced) { return is_version_of(addon, replaced); });
    } catch (const std::runtime_error&) {
        return false;
    }
}

bool is_of_folders(const fs::path& snapshot, const std::vector<std::string>& folders) {
    try {
        const auto change = change_in(open_rollback_snapshot(snapshot));
        return change && !change->arriving.empty() && without(change->arriving, folders).empty();
    } catch (const std::runtime_error&) {
        return false;
    }
}

bool uninstall_addon(AppStore& store, const WowClient& client, Provider provider,
    const std::optional<std::string>& externalId, std::vector<std::string> folders,
    std::optional<bool> withoutCopy) {
    const auto name = name_for_rollback(externalId, folders);
    std::unique_lock<std::mutex> held;
    if (externalId) held = hold_addon(store, client, provider, *externalId);
    std::vector<std::string> needed;
    const auto decide = [&](const fs::path&) {
        auto main = folders.empty() ? "" : folders.front();
        bool isTracked = false;
        if (externalId) {
            const auto installed = installed_version(store, client, provider, *externalId);
            const auto& addon = installed.addon;
            isTracked = installed.isTracked;
            if (isTracked) spare_unrecorded(folders, client, addon);
            folders.insert(folders.end(), addon.folders.begin(), addon.folders.end());
            if (!addon.mainFolder.empty()) main = addon.mainFolder;
        }
        // What another add-on has left behind can be removed, although that one may come back.
        folders = unshared_folders(
            store, client, provider, isTracked ? externalId : std::nullopt, std::move(folders));
        // Removes what the player has chosen, even if other add-ons need it.
        const auto leaving = unneeded_folders(client, folders, {main});
        if (withoutCopy != true && !has_room_for_snapshot(store, client.addonsPath, leaving))
            throw Failure("There is no room to keep a copy of it.", Failure::Kind::no_copy);
        needed = without(folders, leaving);
        return Exchange{.leaving = leaving};
    };
    const auto record = [&](PersistedState& state, ChangedAddons& change) {
        auto& tracked = client_list(state, client.addonsPath);
        std::erase_if(tracked,
            [&](const TrackedAddon& addon) { return externalId && addon.is(provider, *externalId); });
        // Without records of their own, they would be recognised as the removed add-on, and updated to it.
        for (const auto& folder : scan_addon_folders(client.addonsPath, client.flavor)) {
            if (has_ignoring_case(needed, folder.folder) && !names_another_project(folder, {}))
                tracked.push_back(record_of({&folder}, AddonParts({folder}), Provider::local, folder.folder));
        }
        change.snapshot = rollback_snapshot_path(store, client.addonsPath, provider, name);
    };
    return change_addon_folders(store, client.addonsPath, {.decide = decide, .record = record});
}

std::vector<std::string> undo_uninstall(AppStore& store, const WowClient& client, Provider provider,
    const std::optional<std::string>& externalId, const std::vector<std::string>& folders) {
    const auto name = name_for_rollback(externalId, folders);
    const auto snapshot = rollback_snapshot_path(store, client.addonsPath, provider, name);
    const auto removal = is_there(snapshot) ? change_in(open_rollback_snapshot(snapshot)) : std::nullopt;
    // An earlier removal found the disk full, so the old copy from an update is still there.
    if (!removal || !removal->arriving.empty()) throw Failure("There was no room to keep a copy of it.");
    return restore_addon(store, client, provider, name).unchanged;
}

bool toggle_pin_addon(
    AppStore& store, const WowClient& client, Provider provider, const std::string& externalId, bool pinned) {
    if (pinned) {  // an add-on that is only recognised has no record yet
        const auto addon = recognised_addon(store, client, read_folders(store, client), provider, externalId);
        store.update_state([&](PersistedState& state) {
            auto& tracked = client_list(state, client.addonsPath);
            adopt_recognised(tracked, {addon}, std::vector(tracked));
        });
    }
    return store.set_addon_pinned(client.addonsPath, provider, externalId, pinned);
}

}  // namespace tallowick
