#pragma once

#include <string>

#include "http.h"
#include "sync_store.h"

namespace tallowick {

// Sends the closed batches of the spool and its characters to the server at this address, as the player whose
// token it is. What the server takes leaves the spool, anything else stays for the next time. Adds to the
// counts of what was uploaded; `flavor` goes first. Throws a Failure when the server took nothing.
void upload_spool(HttpClient& http, const std::string& server, const std::string& token,
    const std::string& battletag, const std::string& flavor, SyncStore& store, CodexSyncStatus& status);

}  // namespace tallowick
