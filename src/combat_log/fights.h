#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "fight_records.h"
#include "games.h"
#include "log_lines.h"
#include "log_names.h"

namespace tallowick {

struct CombatLogAnalysis {
    std::string title;
    std::optional<Game> game;  // in which the log was written
    std::string realm;
    std::string zoneName;
    std::vector<Participant> participants;  // highest damage first
    std::vector<FightDetail> fights;        // in the order they began
    std::int64_t startedAt = 0;             // seconds since 1970 by the log's own clock
    std::uint64_t durationMs = 0;
    std::uint32_t bossKills = 0;
    std::uint32_t wipes = 0;
    std::vector<std::shared_ptr<const LogNames>> names;  // every name above lives here
    std::vector<LinePlace> places;                       // to read the log on at
};

struct LogOrigin {
    std::optional<Game> game;  // that the client has now
    std::string realm;         // may be empty: the players' names tell it
    std::string title;
    std::int64_t year;  // of lines that name none
};

// Gives the lines of a log from this byte on.
using OpenLog = std::function<LogLines(std::uint64_t begin)>;

// Cuts a log into boss encounters and trash fights and tells what every player did in them. What lies between
// the cuts is read at the same time; the answer is the same wherever they are. Throws a Failure when there is
// no fight.
CombatLogAnalysis analyze_combat_log(
    const OpenLog& open, const std::vector<std::uint64_t>& cuts, const LogOrigin& origin);

// Where the last of the fights ended that begin in these lines, or where the lines do. Lines from the byte
// `to` on do not count. Trash ends with a log that is over, but a boss never does.
std::uint64_t end_of_last_fight(LogLines lines, std::uint64_t to, bool isOver);

// Where the first line begins that was written so long after the one before it, at the byte `from` or behind
// it.
std::optional<std::uint64_t> end_of_pause(LogLines lines, std::uint64_t from, std::int64_t pauseMs);

}  // namespace tallowick
