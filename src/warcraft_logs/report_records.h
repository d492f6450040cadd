/*
 * Holds the result of a report's analysis as plain values, nested from the whole report through
 * its pulls down to single abilities and buffs. Beside each struct stands a constexpr describe
 * overload, which lists pointers to its members in the order of declaration. It takes only a Type
 * tag, so the shape of a struct can be read without an object of it. The two lists are kept in
 * step by hand, and the compiler accepts a description that lacks a member. Many values that can
 * be unknown are optional, so that "unknown" differs from zero.
 */
#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "record.h"

// The page's data about an analysed report.
namespace tallowick {

struct WclReportPlayer {
    // The queries in report_questions.cpp pass this id as $pid to select the player's events and
    // tables, and is_healing compares it with the ids of table rows. The character id below cannot
    // take its place.
    std::uint32_t id = 0;  // in the report
    std::optional<std::uint64_t> wclCharacterId;
    std::string name;
    std::string className;
    std::optional<std::string> spec;
    std::optional<std::string> server;
};

// The parameter has no name because only its type matters: it selects the overload. A member added
// to the struct has to be added here too, or code that works from the description will not see it.
constexpr auto describe(Type<WclReportPlayer>) {
    return record(field<&WclReportPlayer::id>,
        field<&WclReportPlayer::wclCharacterId>,
        field<&WclReportPlayer::name>,
        field<&WclReportPlayer::className>,
        field<&WclReportPlayer::spec>,
        field<&WclReportPlayer::server>);
}

// One ability of the player in a pull, compared with the same one in the top log.
struct WclAbilityBreakdown {
    std::uint32_t abilityId = 0;
    std::string name;
    std::uint64_t total = 0;
    double sharePct = 0;
    std::uint32_t casts = 0;
    double cpm = 0;
    std::uint32_t hits = 0;
    std::uint32_t ticks = 0;
    // A ratio to casts has no value if there are none, so this can be empty, while the plain
    // counts start at 0.
    std::optional<double> ticksPerCast;
    double critPct = 0;
    std::uint32_t misses = 0;
    // Empty means that there is nothing to compare with, which is not the same as a share of 0 in
    // the top log.
    std::optional<double> topBenchmarkSharePct;
    std::optional<double> topBenchmarkCpm;
    std::string targetsSummary;
};

constexpr auto describe(Type<WclAbilityBreakdown>) {
    return record(field<&WclAbilityBreakdown::abilityId>,
        field<&WclAbilityBreakdown::name>,
        field<&WclAbilityBreakdown::total>,
        field<&WclAbilityBreakdown::sharePct>,
        field<&WclAbilityBreakdown::casts>,
        field<&WclAbilityBreakdown::cpm>,
        field<&WclAbilityBreakdown::hits>,
        field<&WclAbilityBreakdown::ticks>,
        field<&WclAbilityBreakdown::ticksPerCast>,
        field<&WclAbilityBreakdown::critPct>,
        field<&WclAbilityBreakdown::misses>,
        field<&WclAbilityBreakdown::topBenchmarkSharePct>,
        field<&WclAbilityBreakdown::topBenchmarkCpm>,
        field<&WclAbilityBreakdown::targetsSummary>);
}

struct WclAuraUptime {
    std::uint32_t abilityId = 0;
    std::string name;
    double uptimePct = 0;
    std::uint32_t uses = 0;
};

constexpr auto describe(Type<WclAuraUptime>) {
    return record(field<&WclAuraUptime::abilityId>,
        field<&WclAuraUptime::name>,
        field<&WclAuraUptime::uptimePct>,
        field<&WclAuraUptime::uses>);
}

// The player in one pull of a boss.
struct WclFightAnalysis {
    std::uint32_t fightId = 0;
    std::uint32_t encounterId = 0;
    std::string bossName;
    bool kill = false;
    bool heals = false;  // if set, all values named "damage" are healing
    std::optional<double> bossPct;
    // Starts at 1 and not at 0, so that a rate per second taken from a record that was not filled
    // does not divide by zero.
    double durationSec = 1;
    double dps = 0;
    std::uint64_t totalDamage = 0;
    std::uint64_t raidRank = 0;
    std::uint64_t raidDpsCount = 0;
    std::optional<double> parsePercent;
    std::optional<std::string> spec;
    double activePct = 0;
    double cpm = 0;
    std::uint32_t missCount = 0;
    std::uint32_t friendlyCastCount = 0;
    bool died = false;
    // Being empty is a state of its own here, because 0 would also be a moment of the pull.
    std::optional<double> deathTimeSec;
    std::optional<std::string> deathAbility;
    std::optional<double> estimatedDeathDpsLoss;
    double offTargetDamagePct = 0;
    std::optional<double> topBenchmarkOffTargetPct;
    std::optional<double> top1Dps;
    std::optional<std::string> top1Player;
    // Test these three one by one. The values of the same names in WclSpecTargets are looked up
    // separately, and one can be missing while the others are known.
    std::optional<double> target90Dps;
    std::optional<double> target95Dps;
    std::optional<double> target99Dps;
    std::optional<double> dpsTo90;
    std::vector<std::string> missingConsumables;
    // A map holds one entry per key and is read in the order of its keys, whatever the order in
    // which items were added.
    std::map<std::string, std::string> marketItems;  // the names of those that players can buy
    std::vector<std::string> pullNotes;
    std::vector<WclAbilityBreakdown> abilities;
    std::vector<WclAuraUptime> buffs;
    std::string fightWebUrl;
};

// The abilities and buffs appear here as single fields. Their own members come from the overloads
// for WclAbilityBreakdown and WclAuraUptime.
constexpr auto describe(Type<WclFightAnalysis>) {
    return record(field<&WclFightAnalysis::fightId>,
        field<&WclFightAnalysis::encounterId>,
        field<&WclFightAnalysis::bossName>,
        field<&WclFightAnalysis::kill>,
        field<&WclFightAnalysis::heals>,
        field<&WclFightAnalysis::bossPct>,
        field<&WclFightAnalysis::durationSec>,
        field<&WclFightAnalysis::dps>,
        field<&WclFightAnalysis::totalDamage>,
        field<&WclFightAnalysis::raidRank>,
        field<&WclFightAnalysis::raidDpsCount>,
        field<&WclFightAnalysis::parsePercent>,
        field<&WclFightAnalysis::spec>,
        field<&WclFightAnalysis::activePct>,
        field<&WclFightAnalysis::cpm>,
        field<&WclFightAnalysis::missCount>,
        field<&WclFightAnalysis::friendlyCastCount>,
        field<&WclFightAnalysis::died>,
        field<&WclFightAnalysis::deathTimeSec>,
        field<&WclFightAnalysis::deathAbility>,
        field<&WclFightAnalysis::estimatedDeathDpsLoss>,
        field<&WclFightAnalysis::offTargetDamagePct>,
        field<&WclFightAnalysis::topBenchmarkOffTargetPct>,
        field<&WclFightAnalysis::top1Dps>,
        field<&WclFightAnalysis::top1Player>,
        field<&WclFightAnalysis::target90Dps>,
        field<&WclFightAnalysis::target95Dps>,
        field<&WclFightAnalysis::target99Dps>,
        field<&WclFightAnalysis::dpsTo90>,
        field<&WclFightAnalysis::missingConsumables>,
        field<&WclFightAnalysis::marketItems>,
        field<&WclFightAnalysis::pullNotes>,
        field<&WclFightAnalysis::abilities>,
        field<&WclFightAnalysis::buffs>,
        field<&WclFightAnalysis::fightWebUrl>);
}

// One piece of advice. The severity is "high", "medium" or "good". It is "note" if it only gives information.
struct WclFinding {
    // This is a plain string and not an enum, so the compiler does not notice a misspelt level. A
    // new finding has none of the four levels until one is set.
    std::string severity;
    std::string category;
    std::string title;
    // This is text, unlike the number in estimatedDeathDpsLoss, so it cannot be added up or
    // compared as an amount.
    std::optional<std::string> estimatedDpsGain;
    std::string detail;
    std::string action;
    std::vector<std::string> marketSearchTerms;
};

constexpr auto describe(Type<WclFinding>) {
    return record(field<&WclFinding::severity>,
        field<&WclFinding::category>,
        field<&WclFinding::title>,
        field<&WclFinding::estimatedDpsGain>,
        field<&WclFinding::detail>,
        field<&WclFinding::action>,
        field<&WclFinding::marketSearchTerms>);
}

// The root of the data. It owns everything below it by value, so it does not depend on the
// lifetime of the site's answers.
struct WclReportAnalysis {
    std::string code;
    std::string title;
    std::string zoneName;
    // The durations in the pulls are in seconds, so divide by 1000 before combining them with
    // this. It needs 64 bits, because 32 bits of milliseconds overflow after about 50 days.
    std::uint64_t startTime = 0;  // in milliseconds since 1970
    std::string webUrl;
    std::vector<WclReportPlayer> players;
    // A full copy and not a reference into players, so a change to one of them does not reach the
    // other.
    WclReportPlayer selectedPlayer;
    std::uint64_t killsCount = 0;
    std::uint64_t wipesCount = 0;
    // An average over no kills has no value, so this can be empty, while killsCount is then simply
    // 0.
    std::optional<double> avgKillParse;
    std::optional<double> bestKillParse;
    std::uint32_t totalMisses = 0;
    std::uint64_t totalDeaths = 0;
    std::vector<std::string> missingEnchants;
    bool compared = false;  // at least one pull was compared with a top player's log
    std::vector<WclFinding> findings;
    std::vector<WclFightAnalysis> pulls;
    // Compare this with WclFightAnalysis::fightId. It is not a position in pulls.
    std::optional<std::uint32_t> linkedFightId;  // the pull to which the given link leads
    // An analysis can exist although parts are missing: read_parts keeps what arrived with an
    // error, sets Subject::lacksParts, and only throws if nothing arrived.
    std::optional<std::string> gaps;             // what Warcraft Logs did not tell, and why
};

constexpr auto describe(Type<WclReportAnalysis>) {
    return record(field<&WclReportAnalysis::code>,
        field<&WclReportAnalysis::title>,
        field<&WclReportAnalysis::zoneName>,
        field<&WclReportAnalysis::startTime>,
        field<&WclReportAnalysis::webUrl>,
        field<&WclReportAnalysis::players>,
        field<&WclReportAnalysis::selectedPlayer>,
        field<&WclReportAnalysis::killsCount>,
        field<&WclReportAnalysis::wipesCount>,
        field<&WclReportAnalysis::avgKillParse>,
        field<&WclReportAnalysis::bestKillParse>,
        field<&WclReportAnalysis::totalMisses>,
        field<&WclReportAnalysis::totalDeaths>,
        field<&WclReportAnalysis::missingEnchants>,
        field<&WclReportAnalysis::compared>,
        field<&WclReportAnalysis::findings>,
        field<&WclReportAnalysis::pulls>,
        field<&WclReportAnalysis::linkedFightId>,
        field<&WclReportAnalysis::gaps>);
}

}  // namespace tallowick
