#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "clients.h"
#include "events.h"
#include "http.h"
#include "store.h"
#include "sync_records.h"

namespace tallowick {

// Sends what is new in the companion's recordings of a client to the server; what cannot be sent now waits.
// One run at a time. Throws a Failure with the reason when nothing could be kept or sent.
CodexSyncStatus sync_codex(const AppStore& store, HttpClient& http, const WowClient& client);

// The command, which also tells the page when something was uploaded.
CodexSyncStatus sync_codex_from_client(
    const AppStore& store, HttpClient& http, const Events& events, const WowClient& client);

// The server's key of a flavor. Of a client that is none of the known ones the companion tells it.
std::string normalize_codex_flavor(Flavor flavor, std::string_view companionFlavor);

}  // namespace tallowick
