#include "rollback.h"

#include <algorithm>

#include "failure.h"
#include "held_addon.h"
#include "installer.h"
#include "owners.h"
#include "rollback_snapshots.h"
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

}  // namespace

std::vector<std::string> rollback_addon(
    AppStore& store, const WowClient& client, Provider provider, const std::string& externalId) {
    const auto snapshot_of = [&](const TrackedAddon& addon) {
        return rollback_snapshot_path(store, client.addonsPath, addon.provider, addon.externalId);
    };
    const HeldAddon held(store, client, provider, externalId);
    const auto own = held.tracked().value_or(TrackedAddon{.provider = provider, .externalId = externalId});
    const auto snapshot = open_rollback_snapshot(snapshot_of(own));
    // Snapshots from older versions of the program only tell to which add-on they belong.
    const auto change = change_in(snapshot).value_or(ChangedAddons{.arriving = held.folders()});
    auto plan = plan_rollback(snapshot.entries());
    const auto taken = plan.addons;
    // The only folders left may be plugins that the player made. They do not count as a version that is
    // replaced.
    const bool isReplaced =
        have_common(held.folders(), taken) || have_common(held.folders(), change.arriving);

    // If another add-on was changed since, it keeps its state, including the folders that both share.
    auto changedSince = store.tracked_addons_for_client(client.addonsPath);
    std::erase_if(changedSince, [&](const TrackedAddon& addon) {
        return addon.is(provider, externalId) || addon.change <= change.number;
    });
    std::vector<std::string> staying, incomplete;
    for (const auto& addon : changedSince) {
        staying.insert(staying.end(), addon.folders.begin(), addon.folders.end());
        if (have_common(addon.folders, taken)) incomplete.push_back(addon.name);
    }
    const auto record = [&](PersistedState& state, ChangedAddons& rollback) {
        auto& list = client_list(state, client.addonsPath);
        auto back = returning_records(change, own, changedSince);
        if (back.empty() && held.tracked()) {  // the player had unpacked it by hand
            back.push_back(own);
            back.front().folders = rollback.arriving;
            take_version_from_folders(back.front(), client);
        }
        // The add-on is pinned, because the next update would otherwise undo the rollback.
        if (!back.empty()) back.front().pinned |= isReplaced;
        rollback.snapshot = snapshot_of(back.empty() ? own : back.front());
        if (!incomplete.empty())
            rollback.number = change.number;  // the other add-ons must also count as changed
        std::erase_if(list, [&](const TrackedAddon& addon) { return addon.is(provider, externalId); });
        for (const auto& addon : back) upsert_tracked_addon(list, addon);
    };
    plan.addons = without(plan.addons, staying);
    auto leaving = change.arriving;
    if (isReplaced) {  // including folders that were added to the add-on since
        const auto newer = without(held.folders(), change.present);
        leaving.insert(leaving.end(), newer.begin(), newer.end());
    }
    const bool isExchanged = change_addon_folders(store,
        client.addonsPath,
        {.archive = &snapshot, .plan = plan, .leaving = without(leaving, staying), .record = record});
    if (!incomplete.empty())
        throw Failure("Rolled back all but " + join(incomplete, ", ") + ", which changed since.");
    if (!isExchanged) drop_rollback_snapshot(snapshot_of(own));  // there is no other version for a rollback
    return plan.addons;
}

void uninstall_addon(AppStore& store, const WowClient& client, Provider provider,
    const std::optional<std::string>& externalId, std::vector<std::string> folders) {
    std::optional<HeldAddon> held;
    if (externalId) held.emplace(store, client, provider, *externalId);
    if (held && held->tracked()) spare_unrecorded(folders, client, *held->tracked());
    if (held) folders.insert(folders.end(), held->folders().begin(), held->folders().end());
    const auto name = name_for_rollback(externalId, folders);
    const auto isItself = [&](const std::string& name) {
        return externalId && names_itself(client, name, provider, *externalId);
    };
    auto leaving = free_folders(store, client, provider, externalId, folders);
    // Removes what the player has chosen, even if other add-ons contain or need it. If several folders
    // contain the add-on's number, only those that nobody else needs are removed, and shared ones stay.
    const auto itself = std::ranges::find_if(folders, isItself);
    if (itself != folders.end() && std::ranges::none_of(leaving, isItself)) leaving.push_back(*itself);
    const auto record = [&](PersistedState& state, ChangedAddons& change) {
        std::erase_if(client_list(state, client.addonsPath),
            [&](const TrackedAddon& addon) { return externalId && addon.is(provider, *externalId); });
        change.snapshot = rollback_snapshot_path(store, client.addonsPath, provider, name);
    };
    change_addon_folders(store, client.addonsPath, {.leaving = leaving, .record = record});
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
        const auto addon = recognised_addon(store, client, provider, externalId);
        store.update_state([&](PersistedState& state) {
            auto& tracked = client_list(state, client.addonsPath);
            adopt_recognised(tracked, {addon}, std::vector(tracked));
        });
    }
    return store.set_addon_pinned(client.addonsPath, provider, externalId, pinned);
}

}  // namespace tallowick
