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
    std::optional<std::string> reportCode;  // the code of the report to which the log is added
    // Set if the log is uploaded repeatedly while the game is writing it.
    std::optional<bool> autoMerge;
    // The log's end for this upload; later parts follow in another one.
    std::optional<std::uint64_t> mostBytes;
    // The log's first byte for this report; earlier parts belong to another evening.
    std::optional<std::uint64_t> firstByte;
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

// Uploads a log and stores a copy of what was sent in the archive folder. Returns the server's answer,
// together with the archive's path and whether the log was deleted.
JsonValue upload_local_combat_log(const AppStore& store, HttpClient& http, const WowClient& client,
    const std::string& logPath, const LogUpload& upload);

// How much of a log in live mode can be uploaded: up to the end of the last finished fight after the part
// that was already sent. Returns `sentBytes` if there is no new fight. Fights of the next evening do not
// count.
std::uint64_t find_sendable_fights(const std::string& logPath, std::uint64_t sentBytes, bool isOver,
    std::optional<std::uint64_t> nextEvening);

// Finds the start of the next evening in a log: the place where the game continued it after such a long
// pause.
std::optional<std::uint64_t> find_next_evening(
    const std::string& logPath, std::uint64_t sentBytes, std::uint64_t pauseSeconds);

JsonValue logs_delete_report(const AppStore& store, HttpClient& http, const std::string& code);

}  // namespace tallowick
