#pragma once

#include <string>

#include "clients.h"
#include "store.h"

namespace tallowick {

// Puts a backup in the place of the client's `WTF` folder. Until the very end that folder stays as it is, and
// then it changes as a whole; what it held is backed up. Where that does not work, the Failure says so with
// its kind, and nothing is changed: the player decides whether it is done without a copy. Refuses while the
// game runs, which would write its own settings over the restored ones.
void restore_local_wtf_backup(
    const AppStore& store, const WowClient& client, const std::string& backupId, bool withoutCopy = false);

void refuse_while_game_runs();  // with the sentence that asks to close it

// Clears away what a process that was killed during a restore left beside the client's settings, and puts
// those back that it had only moved aside.
void finish_interrupted_restore(const WowClient& client);

}  // namespace tallowick
