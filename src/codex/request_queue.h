#pragma once

#include <string>

#include "clients.h"
#include "http.h"
#include "sync_records.h"

namespace tallowick {

// Tells the companion in the game which items to look up: those that the server misses and that no file of
// this flavor has yet. Only when the companion's collector is installed; never fails.
void write_codex_queue(HttpClient& http, const std::string& server, const WowClient& client,
    const std::string& flavor, const CodexSyncLedger& ledger);

}  // namespace tallowick
