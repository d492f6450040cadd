#pragma once

#include <set>

#include "guide_progress.h"
#include "route.h"

// What comes back together with a quest that the player reopens.
namespace tallowick {

// Adds all quests of the route that need one of these, directly or through others.
void add_followers(
    std::set<std::uint32_t>& quests, const GuideRoute& route, const GuideRouteSettings& settings);

// The steps that are reopened together with those that the player reopens: the rest of their quests, the
// quests that these need, and all that follows from them. Of a dungeon, the whole visit comes back. Some of
// the steps are open already and only have to stay open. What the player has skipped by itself stays skipped,
// unless the reopened quests need it.
GuideRoute find_reopened_with(
    const GuideRoute& reopened, const std::vector<GuideStep>& steps, const GuideCharacterRecord& character);

}  // namespace tallowick
