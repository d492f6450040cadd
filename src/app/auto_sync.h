#pragma once

#include "cloud_backups.h"
#include "events.h"
#include "market.h"
#include "sync.h"

namespace tallowick {

constexpr Event<CodexSyncStatus> codexUploaded{"codex-auto-uploaded"};
// Backups of the settings were uploaded that had waited for the server.
constexpr Event<std::nullptr_t> backupsSent{"wtf-backups-sent"};

// Uploads what is new in the companion's recordings, and tells the page if something was sent.
CodexSyncStatus sync_codex_from_client(Market& market, const Events& events, const WowClient& client);

// The commands that restore a backup of the settings. The restored recordings were counted before, so the
// codex notes that before the player goes on playing.
void restore_settings(Market& market, const Events& events, const WowClient& client,
    const std::string& backupId, std::optional<bool> withoutCopy);
LocalWtfBackup restore_cloud_settings(Market& market, const Events& events, const WowClient& client,
    const CloudWtfBackupSummary& cloudBackup, std::optional<bool> restoreNow,
    std::optional<bool> withoutCopy);

// From now on, uploads what is new in every client of the game every ten minutes, with a lower priority than
// everything else, and tells the page. Also deletes what nobody needs any more. Backups that wait for the
// server are sent within a minute after its return.
void start_auto_sync(Market& market, const Events& events);

}  // namespace tallowick
