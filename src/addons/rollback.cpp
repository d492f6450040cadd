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

struct Restored {
    std::vector<std::string> folders;
    // The names of the add-ons that have some of its folders, too, and were changed since. These folders
    // stay.
    std::vector<std::string> unchanged;
};

// Restores an add-on from its snapshot, together with its records.
class Restoration {
public:
    Restoration(AppStore& store, const WowClient& client, Provider provider, const std::string& externalId)
        : store_(store), client_(client), id_{.provider = provider, .externalId = externalId} {}

    Restored run() {
        const auto held = hold_addon(store_, client_, id_.provider, id_.externalId);
        const auto snapshot = open_rollback_snapshot(snapshot_of(id_));
        change_ = change_in(snapshot);
        plan_ = plan_rollback(snapshot.entries(), links_back());
        change_addon_folders(store_,
            client_.addonsPath,
            {.archive = &snapshot,
                .plan = plan_,
                .decide = [this](const fs::path&) { return decide(); },
                .record = [this](PersistedState& state, ChangedAddons& own) { record(state, own); }});
        if (isUsedUp_) drop_rollback_snapshot(snapshot_of(id_));
        return std::move(restored_);
    }

private:
    fs::path snapshot_of(const TrackedAddon& addon) const {
        return rollback_snapshot_path(store_, client_.addonsPath, addon.provider, addon.externalId);
    }
    bool is_itself(const TrackedAddon& addon) const { return addon.is(id_.provider, id_.externalId); }
    bool is_present(const std::string& name) const {
        return is_plain_name(name) && child_ignoring_case(client_.addonsPath, name);
    }

    // If the other place is gone, the snapshot still has a copy of what was there.
    std::map<std::string, std::string> links_back() const {
        auto links = change_ ? change_->links : std::map<std::string, std::string>();
        std::erase_if(links, [&](const auto& link) {
            std::error_code ignored;
            const auto place = fs::path(client_.addonsPath) / link.second;
            return SilentDisks().hold(place) || !fs::is_directory(place, ignored);
        });
        return links;
    }

    Exchange decide() {
        installed_ = installed_version(store_, client_, id_.provider, id_.externalId);
        const auto& addon = installed_.addon;
        const auto own = unneeded_folders(client_,
            unshared_folders(store_, client_, id_.provider, id_.externalId, addon.folders),
            {addon.mainFolder});
        // Snapshots from older versions of the program only tell to which add-on they belong.
        if (!change_) change_ = ChangedAddons{.arriving = own};
        // The only folders left may be plugins that the player made. They do not count as a version that is
        // replaced.
        isReplaced_ = have_common(own, plan_.addons) || have_common(own, change_->arriving);
        Exchange exchange{.leaving = change_->arriving, .isRestKept = true};
        renewed_ = addon.renewedFolders;
        // The change may have been the one that renewed a part of this add-on.
        if (is_of_part()) renewed_ = without(std::move(renewed_), change_->arriving);
        if (isReplaced_) {  // including folders that were added to the add-on since
            const auto newer = without(own, change_->present);
            exchange.leaving.insert(exchange.leaving.end(), newer.begin(), newer.end());
        }
        if (change_->arriving.empty()) {
            std::ranges::copy_if(without(plan_.addons, addon.folders),
                std::back_inserter(renewed_),
                [this](const std::string& name) { return is_present(name); });
        }
        exchange.staying = renewed_;
        std::ranges::copy(removed_since(), std::back_inserter(exchange.staying));
        find_others(exchange.staying);
        for (const auto& addon : others_)
            exchange.staying.insert(exchange.staying.end(), addon.folders.begin(), addon.folders.end());
        exchange.leaving = without(std::move(exchange.leaving), exchange.staying);
        refuse_git(client_, exchange.leaving);
        refuse_git(client_, without(plan_.addons, exchange.staying));
        isUsedUp_ = is_used_up(exchange);
        return exchange;
    }

    // Whether a .zip only brought a folder that is a part of this add-on here.
    bool is_of_part() const {
        const auto& main = installed_.addon.mainFolder;
        return !change_->arriving.empty() && is_present(main) && !has_ignoring_case(change_->arriving, main);
    }

    // The folders of other add-ons that were still there after the change: the player has removed them since.
    std::vector<std::string> removed_since() const {
        auto removed = without(plan_.addons, installed_.addon.folders);
        for (const auto& addon : change_->replaced) {
            if (is_version_of(installed_.addon, addon)) removed = without(std::move(removed), addon.folders);
        }
        std::erase_if(removed, [this](const std::string& name) {
            return is_present(name) || !has_ignoring_case(change_->present, name);
        });
        return removed;
    }

    // If another add-on was changed since, it keeps its state, including the folders that both share. One
    // that came in the same .zip and was not there before stays, too, with all folders that may be its parts.
    void find_others(std::vector<std::string>& staying) {
        const auto& own = installed_.addon.folders;
        const auto all = scan_addon_folders(client_.addonsPath, client_.flavor);
        const auto beside = without(without(came_beside(all), plan_.addons), own);
        staying.insert(staying.end(), beside.begin(), beside.end());
        for (auto& addon : all_addons(store_, client_, all)) {
            if (is_itself(addon)) continue;
            const bool isChanged = addon.change > change_->number;
            if (!isChanged && !has_ignoring_case(beside, addon.mainFolder)) continue;
            if (isChanged && have_common(addon.folders, plan_.addons))
                restored_.unchanged.push_back(addon.name);
            // Its record may lack some of its parts.
            auto parts = without(without(folders_needing({addon.mainFolder}, all), own), addon.folders);
            std::ranges::move(parts, std::back_inserter(addon.folders));
            others_.push_back(std::move(addon));
        }
    }

    // The other add-ons that came with this one. A rollback brings none: it leaves those of the .zip alone.
    std::vector<std::string> came_beside(std::vector<TocInfo> folders) const {
        if (change_->isRollback) return {};
        if (change_->beside) return *change_->beside;
        // An older version of the program made the snapshot. What is there now tells most of it.
        std::erase_if(folders,
            [&](const TocInfo& folder) { return !has_ignoring_case(change_->arriving, folder.folder); });
        const auto found = std::ranges::find(folders, installed_.addon.mainFolder, &TocInfo::folder);
        return addons_outlasting(found == folders.end() ? main_of(folders) : *found, folders);
    }

    // Whether nothing is left for another rollback: no other version is replaced, and the snapshot has no
    // folders that stay in it. After a removal, these are not missed, because a newer version is there.
    bool is_used_up(const Exchange& exchange) const {
        auto leaving = without(plan_.addons, exchange.staying);
        leaving.insert(leaving.end(), exchange.leaving.begin(), exchange.leaving.end());
        const bool isExchanged =
            std::ranges::any_of(leaving, [this](const std::string& name) { return is_present(name); });
        const bool isRemoval = change_->arriving.empty();
        return !isExchanged && (isRemoval || restored_.unchanged.empty());
    }

    void record(PersistedState& state, ChangedAddons& rollback) {
        const auto& own = installed_.addon;
        auto back = returning_records();
        bool wasThere = !back.empty() && is_version_of(own, back.front());
        auto& list = client_list(state, client_.addonsPath);
        // The player may have removed others since. Their records only return together with their folders.
        std::erase_if(back, [&](const TrackedAddon& addon) {
            const bool isThere =
                is_version_of(own, addon) || find_addon(list, addon.provider, addon.externalId) != nullptr;
            return !isThere && !has_ignoring_case(rollback.arriving, addon.mainFolder);
        });
        rollback.isRollback = true;
        restored_.folders = rollback.arriving;
        if (!wasThere) {
            // Perhaps only folders of others return, or a library that it needs.
            for (const auto& other : list) {
                if (!is_itself(other))
                    restored_.folders = without(std::move(restored_.folders), other.folders);
            }
            if (!own.mainFolder.empty() && !has_ignoring_case(restored_.folders, own.mainFolder))
                restored_.folders.clear();
            const bool isOfPart = is_of_part();
            wasThere = installed_.isTracked && (isOfPart || !restored_.folders.empty());
            if (wasThere) back.insert(back.begin(), own);
            if (wasThere && !isOfPart) {  // without a record, the player had unpacked it by hand
                back.front().folders = rollback.arriving;
                take_version_from_folders(back.front(), client_);
            }
        }
        // The add-on is pinned, because the next update would otherwise undo the rollback.
        if (wasThere) back.front().pinned |= isReplaced_;
        if (!isUsedUp_) rollback.snapshot = snapshot_of(wasThere ? back.front() : own);
        if (!restored_.unchanged.empty())
            rollback.number = change_->number;  // the other add-ons must also count as changed
        if (change_->arriving.empty()) offer_repairs(back, rollback.present);
        // What others had renewed before comes with this rollback, and leaves with the next one.
        for (auto& addon : back)
            addon.renewedFolders = without(std::move(addon.renewedFolders), rollback.arriving);
        if (wasThere) {
            auto& renewed = back.front().renewedFolders;
            std::ranges::copy(without(renewed_, renewed), std::back_inserter(renewed));
        }
        std::erase_if(list, [this](const TrackedAddon& addon) { return is_itself(addon); });
        for (const auto& addon : back) upsert_tracked_addon(list, addon);
    }

    // A removal leaves the libraries that other add-ons have. Such a library may have left with one of these
    // since, and only an update brings it back. If the add-on is pinned, installing it again also does that.
    void offer_repairs(std::vector<TrackedAddon>& back, const std::vector<std::string>& present) const {
        const auto left = without(change_->present, present);
        for (auto& addon : back) {
            if (!addon.pinned && have_common(addon.folders, left)) addon.installedFileId = "";
        }
    }

    // The records to restore: first that of the add-on itself or of the one that it had replaced, then all
    // others.
    std::vector<TrackedAddon> returning_records() const {
        auto records = change_->replaced;
        std::erase_if(records, [this](const TrackedAddon& addon) {
            return find_addon(others_, addon.provider, addon.externalId) != nullptr;
        });
        std::ranges::stable_sort(records, std::greater(), [this](const TrackedAddon& addon) {
            return std::pair(is_itself(addon), is_version_of(installed_.addon, addon));
        });
        return records;
    }

    AppStore& store_;
    const WowClient& client_;
    const TrackedAddon id_;  // only its catalogue and identifier
    InstallPlan plan_;
    std::optional<ChangedAddons> change_;  // the change that is undone
    InstalledVersion installed_;
    std::vector<TrackedAddon> others_;  // those that stay as they are
    std::vector<std::string> renewed_;  // its folders that others have brought again, which stay, too
    bool isReplaced_ = false, isUsedUp_ = false;
    Restored restored_;
};

}  // namespace

std::vector<std::string> rollback_addon(
    AppStore& store, const WowClient& client, Provider provider, const std::string& externalId) {
    const auto [folders, unchanged] = Restoration(store, client, provider, externalId).run();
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
    return Restoration(store, client, provider, name).run().unchanged;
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
