#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "raid_report.h"
#include "report_answers.h"
#include "wcl_api.h"

namespace tallowick {

struct Aura {
    std::uint32_t id = 0;
    std::string name;
};

// How one of the best players of the same class and specialization fought against the same boss.
struct TopLog {
    std::string player;
    double seconds = 120;
    std::map<std::size_t, std::uint32_t> enchants;  // by the item's slot
    bool hasWeaponOil = false;
    std::vector<Aura> consumables;  // without duplicates
    std::vector<WclAbilityBreakdown> abilities;
    std::optional<double> offTargetPct;
};

// The first place of a ranking.
struct TopRank {
    std::optional<double> dps;
    std::optional<std::string> player;
};

struct TopLogs {
    std::map<RankingList, TopRank> best;
    std::vector<TopLog> logs;
    // The indexes of the best logs for comparison, in the order of the pulls.
    std::vector<std::optional<std::size_t>> ofPull;

    const TopLog* log_of(std::size_t pull) const;
};

// The pages with the best kills for comparison.
std::vector<RankingPage> pages_with_best(const std::vector<BossPull>& pulls);

// Sends two queries one after the other. If one fails, its data are missing.
TopLogs fetch_top_logs(const WclConnection& connection, Game game, const std::vector<BossPull>& pulls,
    const RankingPages& pages);

// The permanent enchants by slot, and whether a weapon has a temporary one. In Season of Discovery, the runes
// on other items are also temporary enchants.
std::map<std::size_t, std::uint32_t> enchants_of(const std::vector<report_answers::Gear>& gear);
bool has_weapon_oil(const std::vector<report_answers::Gear>& gear);

}  // namespace tallowick
