#pragma once

#include <string_view>
#include <unordered_map>

#include "pull.h"

namespace tallowick {

// What players are called who share a name, by their numbers.
using FullNames = std::unordered_map<std::uint32_t, std::string_view>;

// What the whole log says about each of its pulls.
struct LogFacts {
    bool atLevel60;
    std::string_view realm;
    std::int64_t startMs;
    bool namesBosses = false;
    std::vector<FullNames> fullNames = {};  // of each part of the log
};

// Works out everything that the pull alone decides and lets go of what only its events needed. False: the
// pull was too short or too quiet to be a fight.
bool close_pull(Pull& pull, std::optional<Game> game);

// Settles what the rest of the log has a say in: whether this was a boss, who the players are and what their
// buffs are called.
void finish_fight(Pull& pull, const LogFacts& log, const LogNames& names);

}  // namespace tallowick
