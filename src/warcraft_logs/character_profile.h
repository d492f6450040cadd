/*
 * Carries one character's scorecard from the service's answers to whoever shows it. The function
 * at the end finds the character, copies its identity and recent reports, chooses a raid zone, and
 * then fills in the bosses, averages and cutoffs of that zone. The structs are plain values, and
 * each has a describe() that lists its fields as a record. Ranking points can run out midway, so a
 * profile may be partly filled: `refusal` and `gaps` then tell why.
 */
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "character_search.h"
#include "clients.h"
#include "store.h"
#include "wcl_session.h"

namespace tallowick {

// A raid that can be chosen for the scorecard. The zone on show is appended if the ranked zones
// lack it, and its encounterCount is then the number of bosses in the profile, which is 0 without
// rankings.
struct WclZone {
    std::uint32_t id = 0;
    std::string name;
    std::uint64_t encounterCount = 0;
};

constexpr auto describe(Type<WclZone>) {
    return record(field<&WclZone::id>, field<&WclZone::name>, field<&WclZone::encounterCount>);
}

// A report in which the character appears. Times are in milliseconds since 1970.
struct WclReportRef {
    std::string code;
    std::string title;
    std::uint64_t startTime = 0;
    std::uint64_t endTime = 0;
    // 0 if the report names no zone; zoneName is then "Raid / Dungeon".
    std::uint32_t zoneId = 0;
    std::string zoneName;
    std::string webUrl;
};

constexpr auto describe(Type<WclReportRef>) {
    return record(field<&WclReportRef::code>,
        field<&WclReportRef::title>,
        field<&WclReportRef::startTime>,
        field<&WclReportRef::endTime>,
        field<&WclReportRef::zoneId>,
        field<&WclReportRef::zoneName>,
        field<&WclReportRef::webUrl>);
}

// The character's results at one boss, and what is missing to the next percentile.
struct WclBossRanking {
    std::uint32_t encounterId = 0;
    std::string encounterName;
    // Belongs to the phase of the best kill, like bestDps, whereas the median, the number of kills
    // and the fastest kill cover all phases. If empty, it counts as 0 when the next tier is
    // sought.
    std::optional<double> rankPercent;
    std::optional<double> medianPercent;
    double bestDps = 0;
    std::uint32_t totalKills = 0;
    // Empty if the service tells no time or 0.
    std::optional<std::uint64_t> fastestKillMs;
    std::optional<std::string> spec;
    // The three cutoffs stay empty if no list of ranks was found for this boss, or if the points
    // ran out before the ranks by phase were complete.
    std::optional<double> target90Dps;
    std::optional<double> target95Dps;
    std::optional<double> target99Dps;
    // With a rank of 92, a best of 900 and a 95 cutoff of 1000, this is "95" and dpsToNextTier is
    // 100. Both stay empty from rank 99 on, or if that cutoff is missing or not above the best.
    std::optional<std::string> nextTierLabel;
    std::optional<double> dpsToNextTier;
};

constexpr auto describe(Type<WclBossRanking>) {
    return record(field<&WclBossRanking::encounterId>,
        field<&WclBossRanking::encounterName>,
        field<&WclBossRanking::rankPercent>,
        field<&WclBossRanking::medianPercent>,
        field<&WclBossRanking::bestDps>,
        field<&WclBossRanking::totalKills>,
        field<&WclBossRanking::fastestKillMs>,
        field<&WclBossRanking::spec>,
        field<&WclBossRanking::target90Dps>,
        field<&WclBossRanking::target95Dps>,
        field<&WclBossRanking::target99Dps>,
        field<&WclBossRanking::nextTierLabel>,
        field<&WclBossRanking::dpsToNextTier>);
}

struct WclCharacterProfile {
    std::uint64_t id = 0;
    std::string name;
    std::string className;
    std::uint32_t level = 0;
    std::string serverName;
    std::string serverSlug;
    std::string region;
    std::string webUrl;
    std::string claimUrl;
    // 0 if no zone could be chosen, or if points were missing and neither the player nor any
    // reports pointed to a zone.
    std::uint32_t zoneId = 0;
    std::string zoneName;
    std::optional<std::string> difficulty;  // and size of the raids in which the bosses died: "Heroic 25"
    std::vector<WclZone> availableZones;
    std::optional<double> bestAvg;
    std::optional<double> medianAvg;
    std::optional<std::uint32_t> allStarsRank;
    std::optional<double> allStarsPercent;
    bool heals = false;                  // if set, all values named "damage" are healing
    bool rankingsHidden = false;         // hidden by the character's player
    std::optional<std::string> refusal;  // why the service does not tell the rankings
    std::optional<std::string> gaps;     // which details are missing in them, and why
    // Filled even if the ranks by phase could not be fetched; the bosses then keep the values of
    // the first answer.
    std::vector<WclBossRanking> bosses;
    std::vector<WclReportRef> recentReports;
};

constexpr auto describe(Type<WclCharacterProfile>) {
    return record(field<&WclCharacterProfile::id>,
        field<&WclCharacterProfile::name>,
        field<&WclCharacterProfile::className>,
        field<&WclCharacterProfile::level>,
        field<&WclCharacterProfile::serverName>,
        field<&WclCharacterProfile::serverSlug>,
        field<&WclCharacterProfile::region>,
        field<&WclCharacterProfile::webUrl>,
        field<&WclCharacterProfile::claimUrl>,
        field<&WclCharacterProfile::zoneId>,
        field<&WclCharacterProfile::zoneName>,
        field<&WclCharacterProfile::difficulty>,
        field<&WclCharacterProfile::availableZones>,
        field<&WclCharacterProfile::bestAvg>,
        field<&WclCharacterProfile::medianAvg>,
        field<&WclCharacterProfile::allStarsRank>,
        field<&WclCharacterProfile::allStarsPercent>,
        field<&WclCharacterProfile::heals>,
        field<&WclCharacterProfile::rankingsHidden>,
        field<&WclCharacterProfile::refusal>,
        field<&WclCharacterProfile::gaps>,
        field<&WclCharacterProfile::bosses>,
        field<&WclCharacterProfile::recentReports>);
}

// The character's scorecard in one zone. A character that was found is remembered. Throws a Failure.
WclCharacterProfile fetch_wcl_character_profile(AppStore& store, HttpClient& http, WclSession& session,
    const WowClient& client, const WantedCharacter& wanted);

}  // namespace tallowick
