#pragma once

#include <string_view>
#include <vector>

#include "games.h"

// What raiders bring, from `data/game/raid-kit.tsv`.
namespace tallowick {

struct KitItem {
    std::string_view name;  // at the auction house
    std::string_view kind;  // one of `usualKinds`
};

// One thing of each kind that raiders of this role usually buy. None replaces another. `role` is "tank",
// "healer", "caster", "ranged", "melee", or "dps" for the one of the last three that the player's
// specialization tells. Empty if it is not clear.
std::vector<KitItem> usual_kit(
    Game game, std::string_view role, std::string_view className, std::string_view specName);

}  // namespace tallowick
