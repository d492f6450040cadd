#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "clients.h"
#include "http.h"
#include "json.h"
#include "store.h"

namespace tallowick {

struct LogUpload {
    std::optional<std::string> title, visibility;
    std::optional<std::int64_t> guildId;
    bool archiveAfterUpload = true;
    std::optional<std::string> reportCode;   // of the report that the log goes on with
    std::optional<bool> autoMerge;           // sent again and again while the game still writes it
    std::optional<std::uint64_t> mostBytes;  // of the log: what comes then is left for later
    std::optional<std::uint64_t> firstByte;  // of the log: what comes before is of another evening
};

constexpr auto describe(Type<LogUpload>) {
    return record(field<&LogUpload::title>,
        field<&LogUpload::visibility>,
        field<&LogUpload::guildId>,
        field<&LogUpload::archiveAfterUpload>(mayBeNull),
        field<&LogUpload::reportCode>,
        field<&LogUpload::autoMerge>,
        field<&LogUpload::mostBytes>,
        field<&LogUpload::firstByte>);
}

// Sends a log to the server and keeps what was sent among the archives. The answer is the server's, with the
// place of the archive and whether the log itself was removed.
JsonValue upload_local_combat_log(const AppStore& store, HttpClient& http, const WowClient& client,
    const std::string& logPath, const LogUpload& upload);

// How much of a followed log can be sent: up to where the last fight ended behind what was sent. Without a
// new one it is `sentBytes`. Fights of the next evening do not count.
std::uint64_t find_sendable_fights(const std::string& logPath, std::uint64_t sentBytes, bool isOver,
    std::optional<std::uint64_t> nextEvening);

// Where the next evening begins in a log, if the game has written none for so long and then went on with it.
std::optional<std::uint64_t> find_next_evening(
    const std::string& logPath, std::uint64_t sentBytes, std::uint64_t pauseSeconds);

JsonValue logs_delete_report(const AppStore& store, HttpClient& http, const std::string& code);

}  // namespace tallowick
