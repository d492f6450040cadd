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
    const auto isIt = [&](const TrackedAddon& addon) { return addon.is(provider, externalId); };
    if (std::ranges::any_of(tracked, isIt)) return;
    const Findings findings(read_folders(store, client), tracked);
    const auto folders = findings.recognised(provider, externalId);
    if (folders.empty()) return;
    const auto addon = record_of(folders, findings.parts(), provider, externalId);
    store.update_state(
        [&](PersistedState& state) { adopt_recognised(client_list(state, client.addonsPath), {addon}); });
}

// Until the catalogues have answered, an add-on's row lists every folder that names its identifier. Those
// that its record lacks may be the player's own.
void spare_copies(std::vector<std::string>& folders, const WowClient& client, const TrackedAddon& addon) {
    std::erase_if(folders, [&](const std::string& name) {
        if (has_ignoring_case(addon.folders, name) || !is_plain_name(name)) return false;
        const auto folder = read_addon_folder(fs::path(client.addonsPath) / name, client.flavor);
        return folder && names_addon(*folder, addon.provider, addon.externalId);
    });
}

}  // namespace

std::vector<std::string> rollback_addon(
    AppStore& store, const WowClient& client, Provider provider, const std::string& externalId) {
    const HeldAddon held(store, client, provider, externalId);
    const auto snapshot = open_rollback_snapshot(store, client.addonsPath, provider, externalId);
    const auto record = [&](PersistedState& state, const std::vector<std::string>& folders) {
        if (!held.tracked()) return;
        auto addon = *held.tracked();
        // What it shares with others was not replaced, and stays a part of it.
        std::erase_if(addon.folders, [&](const std::string& name) {
            const auto& replaced = held.folders();
            return std::find(replaced.begin(), replaced.end(), name) != replaced.end() ||
                   std::find(folders.begin(), folders.end(), name) != folders.end();
        });
        addon.folders.insert(addon.folders.begin(), folders.begin(), folders.end());
        take_version_from_folders(addon, client);
        addon.pinned = true;
        upsert_tracked_addon(client_list(state, client.addonsPath), addon);
    };
    return install_addon_zip(store, snapshot, client.addonsPath, held.folders(), record);
}

void uninstall_addon(AppStore& store, const WowClient& client, Provider provider,
    const std::optional<std::string>& externalId, std::vector<std::string> folders) {
    std::optional<HeldAddon> held;
    if (externalId) held.emplace(store, client, provider, *externalId);
    const bool tracked = held && held->tracked();
    if (tracked) spare_copies(folders, client, *held->tracked());
    if (held) {
        const auto& own = tracked ? held->tracked()->folders : held->folders();
        folders.insert(folders.end(), own.begin(), own.end());
    }
    const auto claimed = store.tracked_addon_index(client.addonsPath, provider, externalId);
    std::erase_if(folders, [&](const std::string& name) { return claimed.contains(ascii_lower(name)); });
    remove_addon_folders(store, client.addonsPath, folders);
    if (!tracked) return;
    try {
        store.remove_tracked_addon(client.addonsPath, provider, *externalId);
    } catch (const Failure&) {
        // Without its folders the add-on is not listed either.
    }
}

bool toggle_pin_addon(
    AppStore& store, const WowClient& client, Provider provider, const std::string& externalId, bool pinned) {
    if (pinned) adopt(store, client, provider, externalId);
    return store.set_addon_pinned(client.addonsPath, provider, externalId, pinned);
}

}  // namespace tallowick
