#pragma once

#include <optional>
#include <string>

#include "event_query.h"
#include "fights.h"
#include "log_file.h"

namespace tallowick {

// Everything the page shows of a log on this computer.
struct CombatLogPreview {
    std::string sourcePath;
    LogReport overview;
    std::vector<FightDetail> fights;
    std::vector<std::shared_ptr<const LogNames>> names;  // what the texts above point to
    LogPlaces places;
};

constexpr auto describe(Type<CombatLogPreview>) {
    return part_of_record(field<&CombatLogPreview::sourcePath>,
        field<&CombatLogPreview::overview>,
        field<&CombatLogPreview::fights>);
}

// `game` is the one that the client has now.
CombatLogPreview preview_combat_log(
    std::optional<Game> game, const std::string& logPath, const std::optional<std::string>& title);

// Where the last fight ended of a log that the game still writes, between two bytes. Nobody fights at the
// first of them, and it is the answer where no fight has ended. Trash ends with the log once that is over,
// but a boss never does.
std::uint64_t end_of_last_fight(
    const std::string& logPath, std::uint64_t from, std::uint64_t to, bool isOver);

// Where the game went on with the log after a pause that was longer than this. Pauses that ended before
// `from` do not count.
std::optional<std::uint64_t> end_of_pause(
    const std::string& logPath, std::uint64_t from, std::uint64_t seconds);

// One page of the log's events. With the places of an earlier preview it need not be read from its beginning.
EventPage query_local_combat_log_events(
    const std::string& logPath, const EventQuery& query, const LogPlaces& places = {});

}  // namespace tallowick
