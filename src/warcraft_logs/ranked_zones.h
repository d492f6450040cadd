#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "games.h"
#include "profile_answers.h"
#include "wcl_api.h"

// The raids for which Warcraft Logs ranks characters.
namespace tallowick {

// The raids of the game, the newest first. Empty if the query fails.
std::vector<profile_answers::Zone> fetch_ranked_zones(const WclConnection& connection, Game game);

// Whether a zone of this name is a raid. The site has other zones, too, such as dungeons.
bool is_raid_name(std::string_view zone);

// A kind of raid, such as "Heroic 25". Each has rankings of its own.
struct RaidKind {
    std::string name;
    std::optional<std::uint32_t> difficulty, size;  // the site chooses values that are missing
};

// The kinds of a zone, the most difficult and largest first. At least one.
std::vector<RaidKind> kinds_of(const profile_answers::Zone& zone);

}  // namespace tallowick
