#pragma once

#include <string>
#include <string_view>

#include "clients.h"
#include "http.h"
#include "request_queue.h"
#include "store.h"
#include "sync_records.h"

namespace tallowick {

// Sends what is new in the companion's recordings of a client to the server; what cannot be sent now waits.
// One run at a time. Throws a Failure with the reason when nothing could be kept or sent.
// The companion is asked to look up the market's items, too, where nobody has seen them yet.
CodexSyncStatus sync_codex(
    const AppStore& store, HttpClient& http, const WowClient& client, const MarketItemIds& marketItems = {});

// The server's key of a flavor. Of a client that is none of the known ones the companion tells it.
std::string normalize_codex_flavor(Flavor flavor, std::string_view companionFlavor);

}  // namespace tallowick
