#pragma once

#include "lua.h"
#include "sync_records.h"

// Everybody reads the codex and the armory: the codex gets no person's name, the armory only that of the
// player's own character. Older companions have recorded more.
namespace tallowick {

// Older companions wrote the name of whoever read a quest into its texts. Takes the names of a file's
// characters out of those quests that are so old.
void leave_out_readers(const LuaTable& database, std::vector<OutgoingIngestQuest>& quests);

// Does the same, once, with what an older version has kept for the server, sent or not. The ledger knows the
// player's characters.
void mend_older_spool(CodexLocalSpool& spool, const CodexSyncLedger& ledger);

// Takes all others out of what is not sent yet: owners of pets, makers of gear, and who was taken for a
// thing.
void leave_out_people(CodexLocalSpool& spool);

}  // namespace tallowick
