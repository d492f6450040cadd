#pragma once

#include <atomic>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "clients.h"
#include "combat_log.h"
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
    std::optional<LogPart> part;  // only this part of the log is sent
};

constexpr auto describe(Type<LogUpload>) {
    return record(field<&LogUpload::title>,
        field<&LogUpload::visibility>,
        field<&LogUpload::guildId>,
        field<&LogUpload::archiveAfterUpload>(mayBeNull),
        field<&LogUpload::reportCode>,
        field<&LogUpload::autoMerge>,
        field<&LogUpload::part>);
}

// The line to the internet, as far as uploads of logs may use it. While live logging runs, the game needs it
// more, and all uploads together take only a part of it.
class UploadLine {
public:
    // Also changes the speed of uploads that are running.
    void spare(bool isSpared) { isSpared_ = isSpared; }

    // The most bytes a second for each upload. 0 means no limit.
    std::uint64_t share() const;

    struct User {
        explicit User(UploadLine& line) : line(line) { ++line.users_; }
        ~User() { --line.users_; }
        User(const User&) = delete;
        User& operator=(const User&) = delete;
        UploadLine& line;
    };

private:
    std::atomic<bool> isSpared_ = false;
    std::atomic<std::uint64_t> users_ = 0;
};

// Uploads a log and stores a copy of what was sent in the archive folder. Returns the server's answer,
// together with the archive's path and whether the log was deleted.
JsonValue upload_local_combat_log(const AppStore& store, HttpClient& http, UploadLine& line,
    const WowClient& client, const std::string& logPath, const LogUpload& upload);

// The evenings in a log that live mode uploads, each up to the end of its last finished fight. The first one
// is `known` up to its end. After such a pause, another evening begins.
std::vector<LogPart> find_log_evenings(
    const std::string& logPath, LogPart known, std::uint64_t pauseSeconds, bool isOver);

// Where the raid begins in a log, after the byte `from`, if live mode follows it from `startUnix` on. What
// was over so long before and did not go on within such a pause is left out.
LogBegin find_log_begin(
    const std::string& logPath, std::uint64_t from, std::int64_t startUnix, std::uint64_t pauseSeconds);

JsonValue logs_delete_report(const AppStore& store, HttpClient& http, const std::string& code);

}  // namespace tallowick
