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

// One pull of a boss. Times are in milliseconds since the start of the report.
struct BossPull {
    std::uint32_t id = 0;
    std::uint32_t encounterId = 0;
    std::optional<std::uint32_t> difficulty;
    std::optional<std::uint32_t> size;       // the raid's size, if the difficulty has fixed sizes
    std::optional<std::uint32_t> partition;  // the phase in which it is ranked
    std::string name;
    bool kill = false;
    std::optional<double> bossPercentage;
    double start = 0, end = 0;
    std::vector<std::uint32_t> friendlyPlayers;
    std::optional<RankingList> list;  // in which the player's try stands, or would as a kill; see `pulls_of`

    bool heals = false;  // the player, if there is no list

    bool isRanked() const { return list.has_value(); }
    bool isHealing() const { return list ? list->ofHealing : heals; }
    double milliseconds() const { return end - start; }
    double seconds() const { return std::max(milliseconds() / 1000, 1.0); }
};

// The site's name for damage per second or healing per second.
inline std::string_view output_of(bool heals) { return heals ? "Healing" : "DamageDone"; }

// A character's rank in one fight.
struct FightRanking {
    std::optional<double> rankPercent;
    std::optional<std::string> spec;
    std::optional<std::uint32_t> totalParses;
};

// The parts of a report that the analysis needs.
struct RaidReport {
    Flavor flavor = Flavor::unknown;  // the client of the game in which it was written
    std::string title;
    std::string zoneName;
    std::uint64_t startTime = 0;
    bool isOver = true;  // whether the report is complete
    std::vector<BossPull> pulls;
    std::set<std::uint32_t> friendlyIds;  // the players in these fights
    std::vector<WclReportPlayer> players;
    std::vector<WclLinkedCharacter> ownCharacters;  // the player's own characters, as the rankings have them
    std::unordered_map<std::uint32_t, std::string> abilityNames;
    std::map<std::pair<std::uint32_t, std::string>, FightRanking> rankings;
    // Classes, with the specializations that are ranked as healers.
    std::set<std::pair<std::string, std::string>> healers;
    std::uint32_t zoneId = 0;
    WclRaiders raiders;  // those with a kill

    std::string ability_name(std::uint32_t id) const;
    FightRanking ranking_of(const BossPull& pull, const std::string& player) const;
};

// The queries for a report and for its rankings. Both have the variable "code". They are separate, because
// the site may need longer than it has for the rankings of a long night.
extern const std::string_view reportQuery, rankingsQuery;

// For how many seconds the answers are stored.
std::uint64_t lifetime_of_report(const WclAnswer& answer);
std::uint64_t lifetime_of_rankings(const WclAnswer& answer);

// Reads both answers. The rankings may be missing. `flavor` is used if the report does not tell its game.
// Pulls of a few seconds are left out, except for the wanted one. Throws a Failure if there is nothing to
// analyse.
RaidReport read_raid_report(const WclAnswer& answer, std::string_view rankings, Flavor flavor,
    const std::vector<WtfCharacter>& localCharacters, std::optional<std::uint32_t> wantedPull = {});

// The player with the wanted name, or else the one who is most likely the player of this computer. A part of
// a name is only used if none of the player's own characters was there.
WclReportPlayer choose_player(const std::vector<WclReportPlayer>& players, std::string_view wanted,
    const std::vector<WtfCharacter>& localCharacters);

// The pulls in which the player took part, or all pulls if the report does not tell that. If the
// specialization is not known, the pulls have no ranking.
std::vector<BossPull> pulls_of(const WclReportPlayer& player, const RaidReport& report);

}  // namespace tallowick
