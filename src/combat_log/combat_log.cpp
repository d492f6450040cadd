/*
 * Opens a log file on disk and turns it into a preview of its fights, the evenings in it, the
 * place where a raid begins, the heading of a part, or a page of events. The functions here deal
 * with files, byte offsets, the year and error messages, and hand opened lines to functions that
 * do the reading. A preview returns the places it noted in the log, and a later query for events
 * needs them to open the file near a line. Standard exceptions thrown during the reading leave as
 * Failure.
 */
#include "combat_log.h"

#include <algorithm>
#include <ctime>

#include "failure.h"
#include "files.h"
#include "log_game.h"
#include "log_line.h"
#include "workers.h"

namespace tallowick {
namespace {

constexpr std::int64_t day = 24 * 60 * 60;

// Other errors, such as too little memory, also become a message for the player.
template <class Work>
auto explain_failures(const char* complaint, Work work) {
    try {
        return work();
    } catch (const Failure&) {
        // Its message is already complete, so it passes without the complaint in front. This
        // handler must stay ahead of the more general one.
        throw;
    } catch (const std::exception& error) {
        throw Failure(std::string(complaint) + error.what());
    }
}

// The year of a log's first lines if the lines do not contain it. It is the year of the file's last change.
// If the log would then start after its end, it is the year before. One day of difference is allowed, because
// the game's clock and ours may differ.
std::int64_t first_year(LogLines lines, std::time_t changed) {
    std::tm date{};
    localtime_r(&changed, &date);
    const std::int64_t year = date.tm_year + 1900;
    for (std::string_view text; lines.next(text);) {
        const auto line = split_log_line(text);
        const auto time = line ? parse_log_timestamp(line->header, year, false, 0) : std::nullopt;
        // Only the first line with a readable time decides. If the file changed on 2 January 2025
        // and that line says 30 December, the time read with 2025 lies far after the change, so
        // the year is 2024.
        if (time) return *time / 1'000 > changed + day ? year - 1 : year;
    }
    return year;
}

constexpr auto* unreadable = "Failed reading combat log: ";

LogLines open_followed_log(const std::string& logPath, std::uint64_t from) {
    std::error_code error;
    auto lines = SharedLog(logPath, 1).open(from, error);
    if (error) throw Failure("Failed opening combat log: " + error.message());
    return lines;
}

}  // namespace

CombatLogPreview preview_combat_log(
    std::optional<Game> game, const std::string& logPath, const std::optional<std::string>& title) {
    std::error_code error;
    if (!fs::is_regular_file(logPath, error)) throw Failure("Combat log file not found: " + logPath);
    // If this fails, the preview still goes on and reports 0 bytes. The lambdas below have their
    // own error, so this one keeps its value until then.
    const auto size = fs::file_size(logPath, error);

    LogPlaces places;
    auto analysis = explain_failures("Local combat log preview task failed: ", [&] {
        SharedLog log(logPath, worker_threads());
        const auto open = [&](std::uint64_t begin) {
            std::error_code error;
            auto lines = log.open(begin, error);
            if (error) throw Failure("Failed opening combat log: " + error.message());
            return lines;
        };
        const auto year = first_year(open(0), time_of_change(logPath).value_or(std::time(nullptr)));
        auto analysis = analyze_combat_log(open, log.cuts(), {game, "", title.value_or(""), year});
        // Must happen in here, because the log is gone once the lambda returns.
        places = {std::move(analysis.places), log.places()};
        return analysis;
    });

    const auto now = std::time(nullptr);
    LogReport overview{
        .code = "LOCAL",
        .title = std::move(analysis.title),
        .zoneName = std::move(analysis.zoneName),
        .game = analysis.game,
        .realm = std::move(analysis.realm),
        .authorName = "Local Preview",
        .startedAt = analysis.startedAt > 0 ? analysis.startedAt : now,
        .durationMs = analysis.durationMs,
        .bossKills = analysis.bossKills,
        .wipes = analysis.wipes,
        .hasRawLog = true,
        .rawGzBytes = error ? 0 : size,
        .createdAt = now,
        .participants = std::move(analysis.participants),
    };
    // Copies the summaries before the return statement moves the fights away.
    for (const auto& fight : analysis.fights) overview.fights.push_back(fight.summary);
    return {logPath,
        std::move(overview),
        std::move(analysis.fights),
        std::move(analysis.names),
        std::move(places)};
}

std::vector<LogPart> find_evenings(
    const std::string& logPath, LogPart known, std::uint64_t pauseSeconds, bool isOver) {
    // Goes back this far, but not past the start of the file: from an end of 100,000 to 34,464,
    // from 5,000 to 0.
    constexpr std::uint64_t longestLine = 64 * 1024;
    // The time of the line before shows when a pause began.
    const auto from = known.end - std::min(known.end, longestLine);
    return explain_failures(unreadable, [&] {
        auto lines = open_followed_log(logPath, from);
        // An offset other than 0 may lie inside a line, and half a line can't be read. At 0 the
        // first line is whole and must stay.
        if (from != 0) lines.skip_rest_of_line();
        const auto pauseMs = static_cast<std::int64_t>(pauseSeconds) * 1'000;
        return find_evenings(std::move(lines), known, pauseMs, isOver);
    });
}

LogBegin find_raid_begin(
    const std::string& logPath, std::uint64_t from, std::int64_t startUnix, std::uint64_t pauseSeconds) {
    return explain_failures(unreadable, [&] {
        const std::time_t start = startUnix;
        std::tm local{};
        localtime_r(&start, &local);
        const auto open = [&] {
            // Starts one byte early so that skipping is harmless: if a line begins at `from`, only
            // the line break before it is skipped. If `from` is inside a line, that line is
            // dropped.
            auto lines = open_followed_log(logPath, from == 0 ? 0 : from - 1);
            if (from != 0) lines.skip_rest_of_line();
            return lines;
        };
        const RaidStart raid{.utcMs = startUnix * 1'000,
            .localMs = (startUnix + local.tm_gmtoff) * 1'000,
            .year = first_year(open(), time_of_change(logPath).value_or(start))};
        const auto [place, beforeStartMs] =
            find_raid_begin(open(), raid, static_cast<std::int64_t>(pauseSeconds) * 1'000);
        // With 90,500 ms before the start, the result is 90 seconds earlier, as the division drops
        // the rest.
        return LogBegin{place, startUnix - beforeStartMs / 1'000};
    });
}

std::string heading_of_part(const std::string& logPath, std::uint64_t begin) {
    if (begin == 0) return "";
    // Uses two separate readers, one at the top of the log and one at the part.
    return explain_failures(unreadable,
        [&] { return heading_of_part(open_followed_log(logPath, 0), open_followed_log(logPath, begin)); });
}

EventPage query_local_combat_log_events(
    const std::string& logPath, const EventQuery& query, const LogPlaces& places) {
    std::error_code error;
    if (!fs::is_regular_file(logPath, error)) throw Failure("Local combat log file not found: " + logPath);
    const auto open = [&](std::uint64_t line) {
        // Hides the complaint of the same name inside this lambda.
        std::error_code unreadable;
        auto lines = open_log_near(logPath, unreadable, places, line);
        if (unreadable) throw Failure("Failed opening local log: " + unreadable.message());
        return lines;
    };
    return explain_failures("Local raw events query failed: ",
        [&] { return query_combat_log_events(places.lines, open, query); });
}

}  // namespace tallowick
