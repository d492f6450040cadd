#pragma once

#include "cloud_backups.h"
#include "events.h"
#include "market.h"
#include "sync.h"

namespace tallowick {

constexpr Event<CodexSyncStatus> codexUploaded{"codex-auto-uploaded"};

// Sends what is new in the companion's recordings, and tells the page when something was uploaded.
CodexSyncStatus sync_codex_from_client(Market& market, const Events& events, const WowClient& client);

// The commands that put a backup of the settings in their place. What it brings back was counted when it was
// new: the codex takes note of that before the player goes on from there.
void restore_settings(Market& market, const Events& events, const WowClient& client,
    const std::string& backupId, std::optional<bool> withoutCopy);
LocalWtfBackup restore_cloud_settings(Market& market, const Events& events, const WowClient& client,
    const CloudWtfBackupSummary& cloudBackup, std::optional<bool> restoreNow,
    std::optional<bool> withoutCopy);

// Sends what is new in every client of the game to the server from now on every ten minutes, behind
// everything else on the machine, and tells the page of it.
void start_auto_sync(Market& market, const Events& events);

}  // namespace tallowick
