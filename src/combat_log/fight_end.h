#pragma once

#include <string_view>
#include <vector>

#include "pull.h"

namespace tallowick {

// What the whole log tells about a player, by the unit's number in one part of the log. nullptr for all other
// units.
using Players = std::vector<const UnitInfo*>;

// What the whole log tells about each of its pulls.
struct LogFacts {
    std::string_view realm;
    std::int64_t startMs;
    bool namesBosses = false;
    std::vector<Players> players = {};  // one for each part of the log
};

// Calculates everything that needs only this pull, and frees the events' memory. Returns false if the pull
// was too short or too quiet to count as a fight.
bool close_pull(Pull& pull, std::optional<Game> game);

// Completes what needs the rest of the log: whether this was a boss fight, and the names of players and
// buffs.
void finish_fight(Pull& pull, const LogFacts& log, const LogNames& names);

}  // namespace tallowick
