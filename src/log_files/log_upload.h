#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "clients.h"
#include "http.h"
#include "json.h"
#include "store.h"

namespace tallowick {

// Sends a log to the server and keeps what was sent among the archives. The answer is the server's, with the
// place of the archive and whether the log itself could go.
JsonValue upload_local_combat_log(const AppStore& store, HttpClient& http, const WowClient& client,
    const std::string& logPath, const std::optional<std::string>& title,
    const std::optional<std::string>& visibility, std::optional<std::int64_t> guildId,
    std::optional<bool> archiveAfterUpload, const std::optional<std::string>& reportCode,
    std::optional<bool> autoMerge);

JsonValue logs_delete_report(const AppStore& store, HttpClient& http, const std::string& code);

}  // namespace tallowick
