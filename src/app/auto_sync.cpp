/*
 * Uploads new recordings and waiting backups on two repeating threads, and syncs a client again
 * after its settings were restored. These threads keep references to `market` and `events`, which
 * must therefore outlive them. Errors in background work are swallowed, while a direct call of
 * sync_codex_from_client passes them on to its caller.
 */
#include "auto_sync.h"

#include "background.h"
#include "discovery.h"
#include "installation.h"
#include "loot_awards.h"
#include "market_upload.h"
#include "ota_ui.h"
#include "rollback_snapshots.h"
#include "settings_restore.h"
#include "system.h"

namespace tallowick {
namespace {

// If a client fails, the others are still synced. The failed one is tried again next time.
void sync_all_clients(Market& market, const Events& events) {
    const auto clients = discover_wow_clients(market.store);
    for (const auto& client : clients) {
        // Each step has its own attempt, so a failed one does not keep the following ones from
        // running.
        attempt([&] { ensure_companion_current(client, active_ui_version()); });
        attempt([&] { check_market_auto_sync(market, events, client, std::nullopt); });
        attempt([&] { sync_codex_from_client(market, events, client); });
        attempt([&] { sync_loot_awards(market.store, market.http, events, client, clients); });
        attempt([&] { forget_removed_addons(market.store, client.addonsPath); });
    }
}

void sync_in_background(Market& market, const Events& events, const WowClient& client) {
    // The client is copied, because the caller's object may be gone when the thread runs.
    in_background([&market, &events, client] { sync_codex_from_client(market, events, client); });
}

}  // namespace

CodexSyncStatus sync_codex_from_client(Market& market, const Events& events, const WowClient& client) {
    const auto marketItems = [&] { return market.scans.collect_market_item_ids(client); };
    const auto status = sync_codex(market.store, market.http, client, marketItems);
    if (status.has_uploaded() || status.uploadedCharacters > 0) events.emit(codexUploaded, status);
    return status;
}

void restore_settings(Market& market, const Events& events, const WowClient& client,
    const std::string& backupId, std::optional<bool> withoutCopy) {
    // A missing `withoutCopy` counts as false. If restoring throws, no sync is started.
    restore_local_wtf_backup(market.store, client, backupId, withoutCopy == true);
    sync_in_background(market, events, client);
}

LocalWtfBackup restore_cloud_settings(Market& market, const Events& events, const WowClient& client,
    const CloudWtfBackupSummary& cloudBackup, std::optional<bool> restoreNow,
    std::optional<bool> withoutCopy) {
    auto backup = restore_cloud_wtf_backup(
        market.store, market.http, client, cloudBackup, restoreNow, withoutCopy == true);
    // A missing `restoreNow` counts as false here, so no sync follows.
    if (restoreNow == true) sync_in_background(market, events, client);
    return backup;
}

void start_auto_sync(Market& market, const Events& events) {
    using namespace std::chrono_literals;
    repeat(8s, 10min, [&] {
        yield_to_other_programs();
        sync_all_clients(market, events);
    });
    // This has a thread of its own, so that a long pass over the clients does not delay waiting
    // backups.
    repeat(8s, 1min, [&] {
        const auto find_clients = [&] { return discover_wow_clients(market.store); };
        if (send_waiting_backups(market.store, market.http, find_clients)) events.emit(backupsSent, nullptr);
    });
}

}  // namespace tallowick
