#pragma once

#include <string>
#include <string_view>

#include "clients.h"
#include "http.h"
#include "request_queue.h"
#include "store.h"
#include "sync_records.h"

namespace tallowick {

// Uploads what is new in the companion's recordings of a client. What cannot be sent now is kept for later.
// Only one run can be active. Throws a Failure with the reason if nothing could be stored or sent. Also asks
// the companion to look up items of the market that nobody has seen yet.
CodexSyncStatus sync_codex(
    const AppStore& store, HttpClient& http, const WowClient& client, const MarketItemIds& marketItems = {});

// The server's name for a flavor. If the client is of an unknown kind, the companion's file tells it.
std::string normalize_codex_flavor(Flavor flavor, std::string_view companionFlavor);

}  // namespace tallowick
