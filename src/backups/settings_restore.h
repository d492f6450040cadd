#pragma once

#include <string>

#include "clients.h"
#include "store.h"

namespace tallowick {

// Replaces the client's `WTF` folder by a backup. The folder does not change until everything is written, and
// is then exchanged as a whole. The old settings are backed up first. If that fails, nothing is changed, and
// the Failure has a kind that tells it, so that the player can decide to restore without a backup. Refuses
// while the game is running, because the game would write its own settings over the restored ones.
void restore_local_wtf_backup(
    const AppStore& store, const WowClient& client, const std::string& backupId, bool withoutCopy = false);

void refuse_while_game_runs();  // throws the Failure that asks to close it

// Cleans up after a process that was killed during a restore. Removes its files and puts settings back that
// it had only moved away.
void finish_interrupted_restore(const WowClient& client);

}  // namespace tallowick
