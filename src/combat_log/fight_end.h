#pragma once

#include <string_view>
#include <vector>

#include "pull.h"

namespace tallowick {

// What the whole log tells of a player, by the number that the unit has in one part of it; nullptr for all
// others.
using Players = std::vector<const UnitInfo*>;

// What the whole log says about each of its pulls.
struct LogFacts {
    std::string_view realm;
    std::int64_t startMs;
    bool namesBosses = false;
    std::vector<Players> players = {};  // of each part of the log
};

// Works out everything that the pull alone decides and lets go of what only its events needed. False: the
// pull was too short or too quiet to be a fight.
bool close_pull(Pull& pull, std::optional<Game> game);

// Settles what the rest of the log has a say in: whether this was a boss, and what players and buffs are
// called.
void finish_fight(Pull& pull, const LogFacts& log, const LogNames& names);

}  // namespace tallowick
