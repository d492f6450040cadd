#include "rollback.h"

#include <algorithm>

#include "failure.h"
#include "installed_versions.h"
#include "installer.h"
#include "owners.h"
#include "rollback_snapshots.h"
#include "scan.h"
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

// Whether this is the folder that contains the add-on's number.
bool names_itself(
    const WowClient& client, const std::string& folder, Provider provider, const std::string& id) {
    const auto* catalogue = catalogue_of(provider);
    const auto place = is_plain_name(folder) ? child_ignoring_case(client.addonsPath, folder) : std::nullopt;
    const auto info = place ? read_addon_folder(*place, client.flavor) : std::nullopt;
    return info && catalogue && catalogue->identifier(*info) == id;
}

// The records to restore: first that of the add-on itself or of the one that it had replaced, then all
// others.
std::vector<TrackedAddon> returning_records(
    const ChangedAddons& change, const TrackedAddon& own, const std::vector<TrackedAddon>& changedSince) {
    const auto is_own = [&](const TrackedAddon& addon) { return addon.is(own.provider, own.externalId); };
    auto records = change.replaced;
    std::erase_if(records, [&](const TrackedAddon& addon) {
        return find_addon(changedSince, addon.provider, addon.externalId) != nullptr;
    });
    std::ranges::stable_partition(records, is_own);
    return records;
}

// An add-on that is in no catalogue is identified by its folder.
std::string name_for_rollback(
    const std::optional<std::string>& externalId, const std::vector<std::string>& folders) {
    return externalId ? *externalId : folders.empty() ? "" : folders.front();
}

// The add-ons that were changed after a change that is undone. They keep their state, including the folders
// that they share with the restored one.
std::vector<TrackedAddon> changed_since(const AppStore& store, const WowClient& client, Provider provider,
    const std::string& externalId, const std::string& change) {
    auto addons = store.tracked_addons_for_client(client.addonsPath);
    std::erase_if(addons,
        [&](const TrackedAddon& addon) { return addon.is(provider, externalId) || addon.change <= change; });
    return addons;
}

struct Restored {
    std::vector<std::string> folders;
    // The names of add-ons that were changed since, and keep folders that the restored version has, too.
    std::vector<std::string> unchanged;
};

Restored restore(AppStore& store, const WowClient& client, Provider provider, const std::string& externalId) {
    const auto snapshot_of = [&](const TrackedAddon& addon) {
        return rollback_snapshot_path(store, client.addonsPath, addon.provider, addon.externalId);
    };
    const auto held = hold_addon(store, client, provider, externalId);
    const TrackedAddon unknown{.provider = provider, .externalId = externalId};
    const auto snapshot = open_rollback_snapshot(snapshot_of(unknown));
    const auto plan = plan_rollback(snapshot.entries());
    const auto described = change_in(snapshot);
    auto change = described.value_or(ChangedAddons());
    InstalledVersion installed;
    std::vector<TrackedAddon> changedSince;
    bool isReplaced = false;
    Restored restored;
    const auto decide = [&](const fs::path&) {
        installed = installed_version(store, client, provider, externalId);
        auto folders = unshared_folders(store, client, provider, externalId, installed.folders);
        folders = without(folders, needed_libraries(client, folders));
        // Snapshots from older versions of the program only tell to which add-on they belong.
        if (!described) change.arriving = folders;
        // The only folders left may be plugins that the player made. They do not count as a version that is
        // replaced.
        isReplaced = have_common(folders, plan.addons) || have_common(folders, change.arriving);
        Exchange exchange{.leaving = change.arriving};
        if (isReplaced) {  // including folders that were added to the add-on since
            const auto newer = without(folders, change.present);
            exchange.leaving.insert(exchange.leaving.end(), newer.begin(), newer.end());
        }
        changedSince = changed_since(store, client, provider, externalId, change.number);
        for (const auto& addon : changedSince) {
            exchange.staying.insert(exchange.staying.end(), addon.folders.begin(), addon.folders.end());
            if (have_common(addon.folders, plan.addons)) restored.unchanged.push_back(addon.name);
        }
        exchange.leaving = without(std::move(exchange.leaving), exchange.staying);
        return exchange;
    };
    const auto record = [&](PersistedState& state, ChangedAddons& rollback) {
        restored.folders = rollback.arriving;
        auto& list = client_list(state, client.addonsPath);
        const auto own = installed.record.value_or(unknown);
        auto back = returning_records(change, own, changedSince);
        if (back.empty() && installed.record) {  // the player had unpacked it by hand
            back.push_back(own);
            back.front().folders = rollback.arriving;
            take_version_from_folders(back.front(), client);
        }
        // The add-on is pinned, because the next update would otherwise undo the rollback.
        if (!back.empty()) back.front().pinned |= isReplaced;
        rollback.snapshot = snapshot_of(back.empty() ? own : back.front());
        if (!restored.unchanged.empty())
            rollback.number = change.number;  // the other add-ons must also count as changed
        std::erase_if(list, [&](const TrackedAddon& addon) { return addon.is(provider, externalId); });
        for (const auto& addon : back) upsert_tracked_addon(list, addon);
    };
    const bool isExchanged = change_addon_folders(
        store, client.addonsPath, {.archive = &snapshot, .plan = plan, .decide = decide, .record = record});
    // Without another version, there is nothing for a rollback.
    if (!isExchanged && restored.unchanged.empty()) drop_rollback_snapshot(snapshot_of(unknown));
    return restored;
}

}  // namespace

std::vector<std::string> rollback_addon(
    AppStore& store, const WowClient& client, Provider provider, const std::string& externalId) {
    const auto [folders, unchanged] = restore(store, client, provider, externalId);
    if (!unchanged.empty())
        throw Failure("Rolled back all but " + join(unchanged, ", ") + ", which changed since.");
    return folders;
}

void uninstall_addon(AppStore& store, const WowClient& client, Provider provider,
    const std::optional<std::string>& externalId, std::vector<std::string> folders) {
    const auto name = name_for_rollback(externalId, folders);
    std::unique_lock<std::mutex> held;
    if (externalId) held = hold_addon(store, client, provider, *externalId);
    const auto decide = [&](const fs::path&) {
        if (externalId) {
            const auto installed = installed_version(store, client, provider, *externalId);
            if (installed.record) spare_unrecorded(folders, client, *installed.record);
            folders.insert(folders.end(), installed.folders.begin(), installed.folders.end());
        }
        folders = unshared_folders(store, client, provider, externalId, std::move(folders));
        auto leaving = without(folders, needed_libraries(client, folders));
        // Removes what the player has chosen, even if other add-ons need it. If several folders contain the
        // add-on's number, only those that nobody else needs are removed.
        const auto isItself = [&](const std::string& folder) {
            return externalId && names_itself(client, folder, provider, *externalId);
        };
        const auto itself = std::ranges::find_if(folders, isItself);
        if (itself != folders.end() && std::ranges::none_of(leaving, isItself)) leaving.push_back(*itself);
        return Exchange{.leaving = std::move(leaving)};
    };
    const auto record = [&](PersistedState& state, ChangedAddons& change) {
        std::erase_if(client_list(state, client.addonsPath),
            [&](const TrackedAddon& addon) { return externalId && addon.is(provider, *externalId); });
        change.snapshot = rollback_snapshot_path(store, client.addonsPath, provider, name);
    };
    change_addon_folders(store, client.addonsPath, {.decide = decide, .record = record});
}

void undo_uninstall(AppStore& store, const WowClient& client, Provider provider,
    const std::optional<std::string>& externalId, const std::vector<std::string>& folders) {
    const auto name = name_for_rollback(externalId, folders);
    const auto snapshot = rollback_snapshot_path(store, client.addonsPath, provider, name);
    const auto removal = fs::exists(snapshot) ? change_in(open_rollback_snapshot(snapshot)) : std::nullopt;
    // An earlier removal found the disk full, so the old copy from an update is still there.
    if (!removal || !removal->arriving.empty()) throw Failure("There was no room to keep a copy of it.");
    rollback_addon(store, client, provider, name);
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
