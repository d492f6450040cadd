#pragma once

#include "sync_records.h"

namespace tallowick {

// Everybody reads the codex and the armory: the codex gets no person's name, the armory only that of the
// player's own character. Whatever waits for the server comes through here, also what older companions have
// recorded. The ledger knows the player's characters.
void leave_out_people(CodexLocalSpool& spool, const CodexSyncLedger& ledger);

}  // namespace tallowick
