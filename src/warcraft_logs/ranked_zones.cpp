/*
 * Asks Warcraft Logs for the zones of a game and turns them into a list of raids to choose from.
 * Zones that are frozen, have no bosses or are not raids are removed, then names are made unique,
 * and last the likeliest main raids are put first. `kinds_of` splits one zone into its
 * difficulties and sizes.
 */
#include "ranked_zones.h"

#include <algorithm>
#include <ranges>
#include <set>

#include "fill.h"
#include "game_facts.h"
#include "letters.h"
#include "sort.h"

namespace tallowick {
namespace {

using profile_answers::Zone;

// Retail goes on to the next expansion, and players still raid in the one before.
constexpr std::size_t expansionsOfRetail = 2;

// The query asks for one expansion or for all, so one of the two fields is filled. Of a list, only
// the first two expansions are used.
std::vector<Zone> zones_of(const profile_answers::WorldData& world) {
    std::vector<Zone> zones;
    if (world.expansion) zones = world.expansion->zones;
    for (const auto& expansion : world.expansions | std::views::take(expansionsOfRetail))
        zones.insert(zones.end(), expansion.zones.begin(), expansion.zones.end());
    return zones;
}

bool is_of_discovery(const Zone& zone) {
    return std::ranges::any_of(zone.partitions,
        [](const auto& partition) { return contains(partition.name.value_or(""), "Discovery"); });
}

}  // namespace

bool is_raid_name(std::string_view zone) {
    constexpr std::string_view others[] = {
        "Complete Raid", "(PTR)", "(Beta)", "Mythic+", "Dungeons", "Challenge Modes", "Dummy Dome"};
    return std::ranges::none_of(others, [&](std::string_view other) { return contains(zone, other); });
}

std::vector<Zone> fetch_ranked_zones(const WclConnection& connection, Game game) {
    // 0 stands for no fixed expansion: the query then asks for the whole list.
    const auto expansion = facts_of(game).logsExpansion;
    const auto json = wcl_graphql_details(connection,
        fill("query { worldData { {} { zones { id name frozen difficulties { id name sizes } "
             "partitions { id name } encounters { id } } } } }",
            expansion == 0 ? "expansions" : fill("expansion(id: {})", expansion)));
    auto zones = zones_of(
        read_loosely<profile_answers::WorldAnswer>(json).worldData.value_or(profile_answers::WorldData{}));
    // Zones without an id go here, so the code below can read `*zone.id` directly.
    std::erase_if(zones, [](const Zone& zone) {
        return zone.id.value_or(0) == 0 || zone.encounters.empty() || zone.frozen.value_or(false) ||
               !is_raid_name(zone.name.value_or(""));
    });
    // Season of Discovery has raids with the names of Classic Era's. Other names may also be there twice.
    sort_by(zones, [](const Zone& zone) { return *zone.id; });
    // Names are compared in lower case. The zones are sorted by id, so the lowest id keeps the
    // plain name and a later double with id 12 gets " (#12)".
    std::set<std::string> taken;
    for (auto& zone : zones) {
        zone.name = std::string(trim(zone.name.value_or("")));
        // Added before the comparison, so that such a raid does not clash with the one of the same
        // name.
        if (is_of_discovery(zone)) *zone.name += " (Season of Discovery)";
        if (!taken.insert(lower(*zone.name)).second) zone.name = fill("{} (#{})", *zone.name, *zone.id);
    }
    // Zones with a single boss are hardly anybody's main raid.
    sort_by(zones, [](const Zone& zone) {
        // False sorts before true: Season of Discovery comes last, and within each group zones
        // with one boss come after the others. Then the highest id is first. Zones 30, 31 with one
        // boss, and 32 become 32, 30, 31.
        return std::tuple(is_of_discovery(zone), zone.encounters.size() < 2, ~*zone.id);
    });
    return zones;
}

std::vector<RaidKind> kinds_of(const Zone& zone) {
    std::vector<RaidKind> kinds;
    for (const auto& [id, name, sizes] : zone.difficulties) {
        // With one size or none, the size stays empty, as in the pulls of a report. "Normal" with
        // 10 and 25 gives "Normal 10" and "Normal 25".
        if (sizes.size() < 2) {
            kinds.push_back({name.value_or(""), id, {}});
            continue;
        }
        for (const auto size : sizes) kinds.push_back({fill("{} {}", name.value_or(""), size), id, size});
    }
    // The result is never empty: a zone without difficulties gets one kind with nothing set.
    if (kinds.empty()) kinds.emplace_back();
    // The highest difficulty comes first, and within it the largest size. Missing values count as
    // 0 and come last.
    sort_by(kinds,
        [](const RaidKind& kind) { return std::pair(~kind.difficulty.value_or(0), ~kind.size.value_or(0)); });
    return kinds;
}

}  // namespace tallowick
