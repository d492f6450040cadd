#pragma once

#include <algorithm>
#include <cstdint>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <unordered_map>
#include <vector>

#include "linked_logs.h"
#include "local_characters.h"
#include "ranking_list.h"
#include "report_records.h"

namespace tallowick {

// One try at a boss. Times are in milliseconds since the report began.
struct BossPull {
    std::uint32_t id = 0;
    std::uint32_t encounterId = 0;
    std::optional<std::uint32_t> difficulty,
        size;  // the size where raids of that difficulty have a fixed one
    std::string name;
    bool kill = false;
    std::optional<double> bossPercentage;
    double start = 0, end = 0;
    std::vector<std::uint32_t> friendlyPlayers;
    std::optional<RankingList> list;  // in which the player's try stands, or would as a kill; see `pulls_of`

    bool isHealing() const { return list && list->ofHealing; }
    double milliseconds() const { return end - start; }
    double seconds() const { return std::max(milliseconds() / 1000, 1.0); }
};

// What the site calls the damage or the healing that somebody does.
inline std::string_view output_of(bool heals) { return heals ? "Healing" : "DamageDone"; }

// How a character is ranked for one fight.
struct FightRanking {
    std::optional<double> rankPercent;
    std::optional<std::string> spec;
    std::optional<std::uint32_t> totalParses;
};

// A report as far as it can be analysed.
struct RaidReport {
    std::string title;
    std::string zoneName;
    std::uint64_t startTime = 0;
    bool isOver = true;  // nobody adds to it any more
    std::vector<BossPull> pulls;
    std::set<std::uint32_t> friendlyIds;  // who fought in them
    std::vector<WclReportPlayer> players;
    std::vector<WclLinkedCharacter> ownCharacters;  // of the player, as the rankings know them
    std::unordered_map<std::uint32_t, std::string> abilityNames;
    std::map<std::pair<std::uint32_t, std::string>, FightRanking> rankings;
    std::set<std::pair<std::string, std::string>> healers;  // classes with the specialisations ranked as such

    std::string ability_name(std::uint32_t id) const;
    FightRanking ranking_of(const BossPull& pull, const std::string& player) const;
};

// The question for a report with the variable "code".
extern const std::string_view reportQuery;

// Whether its answer will be the same in half an hour.
bool is_over(std::string_view json);

// Reads its answer. Throws a Failure when there is nothing to analyse.
RaidReport read_raid_report(
    std::string_view json, Flavor flavor, const std::vector<WtfCharacter>& localCharacters);

// The player with the wanted name, or else the one who is most likely the player of this computer.
WclReportPlayer choose_player(const std::vector<WclReportPlayer>& players, std::string_view wanted,
    const std::vector<WtfCharacter>& localCharacters);

// The pulls in which the player took part, or all if the report does not tell that. They belong to no ranking
// list if the specialisation is not known.
std::vector<BossPull> pulls_of(const WclReportPlayer& player, const RaidReport& report);

}  // namespace tallowick
