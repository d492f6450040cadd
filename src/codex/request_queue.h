#pragma once

#include <cstdint>
#include <functional>
#include <set>
#include <string>

#include "clients.h"
#include "http.h"
#include "sync_records.h"

namespace tallowick {

// Gives the items that the player's auction scans name.
using MarketItemIds = std::function<std::set<std::uint32_t>()>;

// Tells the companion in the game which items to look up: those of the market and those that the server
// misses, as far as no file of this flavor has them yet. Only when the companion's collector is installed;
// never fails.
void write_codex_queue(HttpClient& http, const std::string& server, const WowClient& client,
    const std::string& flavor, const CodexSyncLedger& ledger, const MarketItemIds& marketItems);

// What one of the companion's files holds may have been counted in another ledger: on the machine from which
// the file was copied, or in one that was lost. So the companion writes the name of its desktop's ledger into
// the file. Gives the ledger a name when it is to have one; tells whether it did.
bool name_ledger(const WowClient& client, CodexSyncLedger& ledger);
void write_codex_ledger_name(const WowClient& client, const CodexSyncLedger& ledger);

}  // namespace tallowick
