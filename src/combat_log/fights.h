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
    std::int64_t startedAt = 0;             // seconds since 1970, by the log's own clock
    std::uint64_t durationMs = 0;
    std::uint32_t bossKills = 0;
    std::uint32_t wipes = 0;
    std::vector<std::shared_ptr<const LogNames>> names;  // the memory of all names above
    std::vector<LinePlace> places;                       // the places from which the log can be read again
};

struct LogOrigin {
    std::optional<Game> game;  // the client's present game
    std::string realm;         // may be empty, because players' names also contain it
    std::string title;
    std::int64_t year;  // the year for lines without one
};

// Returns the lines of a log from this byte on.
using OpenLog = std::function<LogLines(std::uint64_t begin)>;

// Finds the boss fights and other fights in a log, and what each player did in them. The parts between `cuts`
// are read at the same time. The result does not depend on where they are. Throws a Failure if there is no
// fight.
CombatLogAnalysis analyze_combat_log(
    const OpenLog& open, const std::vector<std::uint64_t>& cuts, const LogOrigin& origin);

// A part of a log, from byte to byte.
struct LogPart {
    std::uint64_t begin = 0;
    std::uint64_t end = 0;
};

constexpr auto describe(Type<LogPart>) { return record(field<&LogPart::begin>, field<&LogPart::end>); }

// Finds the evenings in a log that the game is still writing. After such a pause, another one begins. Each
// ends with its last finished fight. The first one is `known`, which was read before; the lines may begin
// a little before its end. When the log is over, a fight against weak enemies ends with it, but a boss fight
// never does. If nothing was sent yet of the first one, it begins with the first whole line after its place,
// and without a boss fight that had begun before: that one is of another report.
std::vector<LogPart> find_evenings(LogLines lines, LogPart known, std::int64_t pauseMs, bool isOver);

// The moment when the player has started live mode. Older clients write only the local time into their logs,
// and no year.
struct RaidStart {
    std::int64_t utcMs = 0, localMs = 0;
    std::int64_t year = 0;  // of the log's first line
};

struct RaidBegin {
    std::uint64_t place = 0;
    std::int64_t beforeStartMs = 0;  // how long before the start its first fight has begun
};

// Finds the place in a log where the raid begins that the player wants to follow. A fight is of another raid
// if it was over so long before the start, and no other one followed within such a pause.
RaidBegin find_raid_begin(LogLines lines, const RaidStart& start, std::int64_t pauseMs);

}  // namespace tallowick
