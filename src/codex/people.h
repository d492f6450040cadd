#pragma once

#include "lua.h"
#include "sync_records.h"

// Everybody can read the codex and the armory. So the codex gets no names of players, and the armory only the
// names of the player's own characters. Older companions have recorded more, and this removes it.
namespace tallowick {

// Older companions wrote the reader's name into the texts of quests. Removes the names of the file's
// characters from such quests.
void leave_out_readers(const LuaTable& database, std::vector<OutgoingIngestQuest>& quests);

// Removes the names of the player's characters from the texts of quests that an older version has stored for
// the server, both sent and unsent. The names are in the ledger. This is only done once.
void mend_older_spool(CodexLocalSpool& spool, const CodexSyncLedger& ledger);

// Removes all other players from data that were not sent yet: owners of pets, makers of gear, and players who
// were recorded as objects.
void leave_out_people(CodexLocalSpool& spool);

}  // namespace tallowick
