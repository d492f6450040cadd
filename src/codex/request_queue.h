#pragma once

#include <cstdint>
#include <functional>
#include <set>
#include <string>

#include "clients.h"
#include "http.h"
#include "sync_records.h"

namespace tallowick {

// Returns the items in the player's auction scans.
using MarketItemIds = std::function<std::set<std::uint32_t>()>;

// Tells the companion in the game which items it should look up: those of the market and those that the
// server does not have, unless a file of this flavor already has them. Does nothing if the companion's codex
// module is not installed. Never fails.
void write_codex_queue(HttpClient& http, const std::string& server, const WowClient& client,
    const std::string& flavor, const CodexSyncLedger& ledger, const MarketItemIds& marketItems);

// The numbers in the companion's file may already have been counted in another ledger, on the machine from
// which the file was copied or in a ledger that was lost. So the companion writes the name of the desktop's
// ledger into its file. If the ledger needs a name, it gets one here. Returns whether it did.
bool name_ledger(const WowClient& client, CodexSyncLedger& ledger);
void write_codex_ledger_name(const WowClient& client, const CodexSyncLedger& ledger);

}  // namespace tallowick
