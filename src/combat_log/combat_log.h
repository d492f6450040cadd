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

// Finds the end of the last finished fight between two bytes of a log that the game is still writing. Returns
// the first byte if no fight has finished. When the log is over, a fight against weak enemies ends with it,
// but a boss fight never does.
std::uint64_t end_of_last_fight(
    const std::string& logPath, std::uint64_t from, std::uint64_t to, bool isOver);

// Finds the place where the game continued the log after a pause that was longer than this. Pauses that ended
// before `from` do not count.
std::optional<std::uint64_t> end_of_pause(
    const std::string& logPath, std::uint64_t from, std::uint64_t seconds);

// One page of the log's events. With `places` from an earlier preview, the log need not be read from its
// beginning.
EventPage query_local_combat_log_events(
    const std::string& logPath, const EventQuery& query, const LogPlaces& places = {});

}  // namespace tallowick
