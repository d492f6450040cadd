#pragma once

#include <string>

#include "http.h"
#include "sync_store.h"

namespace tallowick {

// Sends the closed batches and the characters to the server at this address. `token` is the player's session.
// What the server accepts is removed from the spool; everything else stays for the next time. Adds to the
// counts of uploaded things. Batches of `flavor` are sent first. Throws a Failure if the server accepted
// nothing.
void upload_spool(HttpClient& http, const std::string& server, const std::string& token,
    const std::string& battletag, const std::string& flavor, SyncStore& store, CodexSyncStatus& status);

}  // namespace tallowick
