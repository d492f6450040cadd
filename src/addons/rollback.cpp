#include "rollback.h"

#include <algorithm>

#include "failure.h"
#include "held_addon.h"
#include "installer.h"
#include "rollback_snapshots.h"
#include "scan.h"
#include "text.h"

namespace tallowick {
namespace {

// One that is only recognised has no record yet.
void adopt(AppStore& store, const WowClient& client, Provider provider, const std::string& externalId) {
    const auto tracked = store.tracked_addons_for_client(client.addonsPath);
    if (find_addon(tracked, provider, externalId)) return;
    const auto addon = recognised_addon(store, client, provider, externalId);
    store.update_state(
        [&](PersistedState& state) { adopt_recognised(client_list(state, client.addonsPath), {addon}); });
}

// Until the catalogues have answered, an add-on's row lists more folders than its record has: plugins of
// others that call themselves its parts, and whatever names its number.
void spare_unrecorded(std::vector<std::string>& folders, const WowClient& client, const TrackedAddon& addon) {
    std::erase_if(folders, [&](const std::string& name) {
        return !has_ignoring_case(addon.folders, name) && is_plain_name(name) &&
               read_addon_folder(fs::path(client.addonsPath) / name, client.flavor);
    });
}

using Addons = std::vector<TrackedAddon>;

const TrackedAddon* find(const Addons& addons, const TrackedAddon& wanted) {
    return find_addon(addons, wanted.provider, wanted.externalId);
}

bool has_changed_since(const ChangedAddons& change, const TrackedAddon& addon, const Addons& now) {
    const auto* present = find(now, addon);
    return present ? present->change > change.change : find(change.after, addon) != nullptr;
}

// The records after a change was taken back, and the add-on whose row can bring back what that takes.
struct Restored {
    Addons records;
    TrackedAddon offering;
};

// `own` is the add-on that the change was made for, and `isReplaced` whether another version of it leaves
// now.
Restored restored_records(
    const ChangedAddons& change, const Addons& now, const TrackedAddon& own, bool isReplaced) {
    const auto is_own = [&](const TrackedAddon& addon) { return addon.is(own.provider, own.externalId); };
    const bool wasTracked = find(change.before, own) != nullptr;
    Restored restored{now, own};
    std::erase_if(restored.records, is_own);
    for (auto addon : change.before) {
        const auto* after = find(change.after, addon);
        const bool isUntouched = after != nullptr && *after == addon;
        if (!is_own(addon) && (isUntouched || has_changed_since(change, addon, now))) continue;
        const bool isPrevious = is_own(addon) || (!wasTracked && after == nullptr);
        if (isPrevious) restored.offering = addon;
        addon.pinned |= isPrevious && isReplaced;      // or the next update would undo it
        if (addon.change.empty()) addon.change = "0";  // earlier than all others
        std::erase_if(restored.records,
            [&](const TrackedAddon& other) { return other.is(addon.provider, addon.externalId); });
        restored.records.push_back(std::move(addon));
    }
    return restored;
}

// What came back and was in no record before: the player had unpacked it by hand.
void add_unrecorded(Addons& records, TrackedAddon own, const std::vector<std::string>& arrived,
    const std::vector<std::string>& folders, const WowClient& client) {
    std::erase_if(own.folders, [&](const std::string& name) { return has_ignoring_case(arrived, name); });
    const auto isRecorded = [&](const std::string& name) {
        return std::ranges::any_of(
            records, [&](const TrackedAddon& addon) { return has_ignoring_case(addon.folders, name); });
    };
    if (find(records, own) != nullptr || std::ranges::all_of(folders, isRecorded)) return;
    std::ranges::remove_copy_if(folders, std::back_inserter(own.folders), isRecorded);
    take_version_from_folders(own, client);
    own.pinned = true;
    records.push_back(std::move(own));
}

// What no catalogue has is known by its folder.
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
    const auto snapshot = open_rollback_snapshot(store, client.addonsPath, provider, externalId);
    // Of a snapshot that an older version of the program made, only the add-on is known.
    const auto change = change_in(snapshot).value_or(ChangedAddons{.arrived = held.folders()});

    // Other add-ons that were changed since stay as they are, with the folders that they share.
    std::vector<std::string> staying, changedSince;
    const auto taken = plan_rollback(snapshot.entries(), {}).addons;
    const auto wasTaken = [&](const std::string& name) { return has_ignoring_case(taken, name); };
    const auto now = store.tracked_addons_for_client(client.addonsPath);
    for (const auto& addon : now) {
        if (addon.is(provider, externalId) || !has_changed_since(change, addon, now)) continue;
        staying.insert(staying.end(), addon.folders.begin(), addon.folders.end());
        if (std::ranges::any_of(addon.folders, wasTaken)) changedSince.push_back(addon.name);
    }
    // What the add-on has got since leaves, too. After a removal that is all of it; but if only what the
    // player has made for it is there, and taken for it, nothing leaves.
    const auto* after = find(change.after, own);
    const bool isReplaced = after != nullptr || std::ranges::any_of(held.folders(), wasTaken);
    const bool wasRemoved = after == nullptr && change.arrived.empty();
    auto leaving = change.arrived;
    std::ranges::copy_if(held.folders(), std::back_inserter(leaving), [&](const std::string& name) {
        return after != nullptr ? !has_ignoring_case(after->folders, name) : wasRemoved && isReplaced;
    });
    std::erase_if(leaving, [&](const std::string& name) { return has_ignoring_case(staying, name); });

    const auto plan = plan_rollback(snapshot.entries(), staying);
    const auto record = [&](PersistedState& state, const std::vector<std::string>& folders) {
        auto& list = client_list(state, client.addonsPath);
        auto restored = restored_records(change, list, own, isReplaced);
        if (held.tracked()) add_unrecorded(restored.records, own, leaving, folders, client);
        list = std::move(restored.records);
        return std::vector{snapshot_of(restored.offering)};
    };
    const bool isExchanged = change_addon_folders(
        store, client.addonsPath, {.archive = &snapshot, .plan = plan, .leaving = leaving, .record = record});
    std::error_code ignored;
    if (!isExchanged) fs::remove(snapshot_of(own), ignored);  // there is no other version to go back to
    if (!changedSince.empty())
        throw Failure("Rolled back all but " + join(changedSince, ", ") + ", which changed since.");
    return plan.addons;
}

void uninstall_addon(AppStore& store, const WowClient& client, Provider provider,
    const std::optional<std::string>& externalId, std::vector<std::string> folders) {
    std::optional<HeldAddon> held;
    if (externalId) held.emplace(store, client, provider, *externalId);
    if (held && held->tracked()) spare_unrecorded(folders, client, *held->tracked());
    if (held) folders.insert(folders.end(), held->folders().begin(), held->folders().end());
    const auto ofOthers = store.tracked_addon_index(client.addonsPath, provider, externalId);
    std::erase_if(folders, [&](const std::string& name) { return ofOthers.contains(ascii_lower(name)); });
    const auto name = name_for_rollback(externalId, folders);
    const auto record = [&](PersistedState& state, const std::vector<std::string>&) {
        std::erase_if(client_list(state, client.addonsPath),
            [&](const TrackedAddon& addon) { return externalId && addon.is(provider, *externalId); });
        return std::vector{rollback_snapshot_path(store, client.addonsPath, provider, name)};
    };
    change_addon_folders(store, client.addonsPath, {.leaving = folders, .record = record});
}

void undo_uninstall(AppStore& store, const WowClient& client, Provider provider,
    const std::optional<std::string>& externalId, const std::vector<std::string>& folders) {
    const auto name = name_for_rollback(externalId, folders);
    const bool isKept = has_rollback_snapshot(store, client.addonsPath, provider, name);
    const auto removal =
        isKept ? change_in(open_rollback_snapshot(store, client.addonsPath, provider, name)) : std::nullopt;
    // A removal that found the disk full has left an update's copy there.
    if (!removal || !removal->arrived.empty()) throw Failure("There was no room to keep a copy of it.");
    rollback_addon(store, client, provider, name);
}

bool toggle_pin_addon(
    AppStore& store, const WowClient& client, Provider provider, const std::string& externalId, bool pinned) {
    if (pinned) adopt(store, client, provider, externalId);
    return store.set_addon_pinned(client.addonsPath, provider, externalId, pinned);
}

}  // namespace tallowick
