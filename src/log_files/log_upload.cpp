/*
 * Sends combat logs to the server as gzip and deletes reports there. A plain log is first packed
 * into a temporary file, while one that is already packed goes out as it is. The server's JSON
 * answer then supplies the name for the archived copy, and the archive step writes its own results
 * into that answer. Uploads share one `UploadLine`, which counts the running ones and divides the
 * allowed speed among them. Work that may coincide with a raid runs on a thread of its own that
 * yields to other programs.
 */
#include "log_upload.h"

#include <algorithm>
#include <future>

#include "log_archive.h"
#include "new_file.h"
#include "server.h"
#include "session.h"
#include "system.h"
#include "text.h"

namespace tallowick {
namespace {

const ServiceWording uploading{"Failed uploading raw log to Tallowick Cloud: {}",
    "Tallowick Cloud returned HTTP {}",
    "Invalid upload response JSON: {}"};
const ServiceWording deleting{
    "Failed deleting report: {}", "Delete failed (HTTP {})", "Invalid delete response: {}"};

// The server only answers after it has read the whole log.
constexpr std::chrono::minutes analysisLimit{10};
constexpr std::chrono::seconds silenceLimit{30};

void add_text(QueryPairs& query, const char* name, const std::optional<std::string>& value) {
    if (value && !trim(*value).empty()) query.emplace_back(name, trim(*value));
}

// The names go into the address unchanged, so they must not need encoding. The pairs guildId=7 and
// autoMerge=true become "?guildId=7&autoMerge=true"; no pairs give an empty text.
std::string encoded(const QueryPairs& query) {
    std::string text;
    for (const auto& [name, value] : query)
        text += (text.empty() ? "?" : "&") + name + "=" + percent_encode(value);
    return text;
}

// During a raid, the game needs the processor more than this program does.
template <class Work>
auto during_raid(Work work) {
    // The yielding happens on a new thread, so the caller's own thread keeps its priority. `get()`
    // waits for the end, which is why `work` can be captured by reference, and it passes on any
    // exception that `work` throws.
    return std::async(std::launch::async, [&] {
        yield_to_other_programs();
        return work();
    }).get();
}

void pack_for_upload(const fs::path& log, const fs::path& target, const LogUpload& upload) {
    // Without a part, the range from 0 to the highest number stands for the whole log.
    const auto part = upload.part.value_or(LogPart{0, UINT64_MAX});
    const ByteRange range{part.begin, part.end};
    const auto heading = heading_of_part(log, range.begin);
    const bool goesOn = upload.autoMerge.value_or(false);  // the game is still writing the log
    try {
        if (!goesOn) return pack_log(log, target, worker_threads(), range, heading);
        // Half of the threads are left to the game: 8 become 4, and 1 would become 0 without the
        // lower bound.
        const auto threads = std::max<std::size_t>(worker_threads() / 2, 1);
        during_raid([&] { pack_log(log, target, threads, range, heading); });
    } catch (const FileFailure& failure) {
        // This also catches failures from the thread in `during_raid`. Exceptions of other types
        // pass through unchanged.
        throw Failure("Failed compressing raw combat log: " + std::string(failure.what()));
    }
}

// The report code in the server's answer, or a text that can replace it in a file name.
std::string code_for_name(const JsonValue& answer) {
    // The code comes from outside and becomes part of a file name, so a single character other
    // than a letter or digit rejects it. "aB3" is kept, while "a/b", an empty text or a missing
    // member gives "CLOUD".
    const auto* member = answer.find("code");
    const auto* code = member != nullptr ? member->text() : nullptr;
    const bool usable =
        code != nullptr && !code->empty() && std::ranges::all_of(*code, is_ascii_letter_or_digit);
    return usable ? *code : "CLOUD";
}

// The upload was successful, whatever happens now. If no archive can be made, the log stays.
void keep_what_was_sent(const WowClient& client, const ReadLog& log, const fs::path& logPath,
    const fs::path& body, JsonValue& answer) {
    // A log that already lies in the archive folder needs no second copy and must not be removed.
    if (path_is_inside(logPath, archive_folder(client))) return;
    try {
        const ArchivePlace place(client, logPath, code_for_name(answer));
        copy_whole_file(body, place.path);
        // This must come after the copy: if copying throws, the log is not touched. The `catch`
        // below drops the error, so the caller still gets the server's answer.
        const bool removed = !is_packed_log(logPath) && log.remove_if_complete(client);
        if (auto* members = std::get_if<JsonValue::Object>(&answer.held)) {
            (*members)["archivedLocalPath"].held = to_utf8(place.path.native());
            (*members)["rotatedActiveLog"].held = removed;
        }
    } catch (const std::exception&) {
    }
}

}  // namespace

std::uint64_t UploadLine::share() const {
    constexpr std::uint64_t duringRaid = 500'000;
    // Two running uploads get 250,000 bytes a second each. The lower bound of 1 avoids a division
    // by zero when nobody is counted.
    return isSpared_ ? duringRaid / std::max<std::uint64_t>(users_, 1) : 0;
}

JsonValue upload_local_combat_log(const AppStore& store, HttpClient& http, UploadLine& line,
    const WowClient& client, const std::string& logPath, const LogUpload& upload) {
    if (!session_token(store)) {
        throw Failure(
            "Sign in with Battle.net first to upload combat logs. You can still preview or archive logs "
            "locally on disk.");
    }
    // Opened before packing, because the same object later decides in `remove_if_complete` whether
    // the log can go.
    const ReadLog log(logPath);
    const bool packed = is_packed_log(logPath);
    if (log.size == 0) {
        throw Failure(packed ? "Selected .gz combat log archive is empty."
                             : "Selected WoWCombatLog.txt file is empty.");
    }
    QueryPairs query = {{"flavor", std::string(text_of(client.flavor))}};
    add_text(query, "title", upload.title);
    add_text(query, "visibility", upload.visibility);
    if (upload.guildId) query.emplace_back("guildId", std::to_string(*upload.guildId));
    add_text(query, "reportCode", upload.reportCode);
    // Unset and false differ here: unset sends no parameter at all, false sends "false".
    if (upload.autoMerge) query.emplace_back("autoMerge", *upload.autoMerge ? "true" : "false");

    // Must live until the function ends, because `body` can be its path and is read for sending
    // and again for the archive.
    const TemporaryFile made(store.app_data_dir());
    const auto body = packed ? fs::path(logPath) : made.path();
    if (!packed) pack_for_upload(logPath, body, upload);
    // Counted from here on, so a log that is still being packed takes no share from running
    // uploads. The destructor ends the count even if the request throws.
    const UploadLine::User user(line);
    // The send limit is passed as a function and not as a number, so it can follow `spare()` and
    // the count of users while the body is being sent.
    const auto response = ask_server(store,
        http,
        uploading,
        "/api/v1/logs/upload-raw" + encoded(query),
        {.method = "POST",
            .headers = {{"Content-Type", "application/gzip"}, {"Content-Encoding", "gzip"}},
            .bodyFile = body,
            .sendLimit = [&] { return line.share(); },
            .silenceLimit = silenceLimit,
            .workLimit = analysisLimit});
    auto answer = read_answer<JsonValue>(uploading, response);
    // A part is not archived, because this step may delete the whole log although the server got
    // just a piece of it.
    if (upload.archiveAfterUpload && !upload.part) keep_what_was_sent(client, log, logPath, body, answer);
    return answer;
}

std::vector<LogPart> find_log_evenings(
    const std::string& logPath, LogPart known, std::uint64_t pauseSeconds, bool isOver) {
    return during_raid([&] { return find_evenings(logPath, known, pauseSeconds, isOver); });
}

LogBegin find_log_begin(
    const std::string& logPath, std::uint64_t from, std::int64_t startUnix, std::uint64_t pauseSeconds) {
    return during_raid([&] { return find_raid_begin(logPath, from, startUnix, pauseSeconds); });
}

JsonValue logs_delete_report(const AppStore& store, HttpClient& http, const std::string& code) {
    if (!session_token(store))
        throw Failure("Sign in with Battle.net first to delete your uploaded reports.");
    const auto path = "/api/v1/logs/reports/" + percent_encode(checked_id(code, "Invalid report code"));
    return read_answer<JsonValue>(deleting, ask_server(store, http, deleting, path, {.method = "DELETE"}));
}

}  // namespace tallowick
