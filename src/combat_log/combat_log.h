#pragma once

#include <optional>
#include <string>

#include "event_query.h"
#include "fights.h"
#include "log_file.h"

namespace tallowick {

// All of the page's data about a log on this computer.
struct CombatLogPreview {
    std::string sourcePath;
    LogReport overview;
    std::vector<FightDetail> fights;
    std::vector<std::shared_ptr<const LogNames>> names;  // the memory that the texts above point to
    LogPlaces places;
};

constexpr auto describe(Type<CombatLogPreview>) {
    return part_of_record(field<&CombatLogPreview::sourcePath>,
        field<&CombatLogPreview::overview>,
        field<&CombatLogPreview::fights>);
}

// `game` is the client's present game.
CombatLogPreview preview_combat_log(
    std::optional<Game> game, const std::string& logPath, const std::optional<std::string>& title);

// The evenings in a log that the game is still writing. The first one is known up to its end.
std::vector<LogPart> find_evenings(
    const std::string& logPath, LogPart known, std::uint64_t pauseSeconds, bool isOver);

// Where the raid begins in a log.
struct LogBegin {
    std::uint64_t place = 0;
    std::int64_t startedAt = 0;  // the time of its first fight, or that of the start if there is none
};

constexpr auto describe(Type<LogBegin>) {
    return record(field<&LogBegin::place>, field<&LogBegin::startedAt>);
}

// Finds the raid, after the byte `from` of a log, for which the player has started live mode at this time.
// What was over so long before, and did not go on within such a pause, is left out.
LogBegin find_raid_begin(
    const std::string& logPath, std::uint64_t from, std::int64_t startUnix, std::uint64_t pauseSeconds);

// The line with the game's version, which a part of a log needs to be read alone. It is empty if the log has
// none, or if the part has its own.
std::string heading_of_part(const std::string& logPath, std::uint64_t begin);

// One page of the log's events. With `places` from an earlier preview, the log need not be read from its
// beginning.
EventPage query_local_combat_log_events(
    const std::string& logPath, const EventQuery& query, const LogPlaces& places = {});

}  // namespace tallowick
