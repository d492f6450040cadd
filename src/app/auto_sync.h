#pragma once

#include "events.h"
#include "market.h"
#include "sync.h"

namespace tallowick {

// Sends what is new in the companion's recordings, and tells the page when something was uploaded.
CodexSyncStatus sync_codex_from_client(Market& market, const Events& events, const WowClient& client);

// Sends what is new in every client of the game to the server from now on every ten minutes, behind
// everything else on the machine, and tells the page of it.
void start_auto_sync(Market& market, const Events& events);

}  // namespace tallowick
