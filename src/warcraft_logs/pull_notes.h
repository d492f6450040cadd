#pragma once

#include <map>
#include <string>
#include <vector>

#include "pull_analysis.h"

namespace tallowick {

// The common results for all pulls of a report. They are added one pull after another.
struct ReportNotes {
    std::vector<std::string> cleave, channels, downtime, amplifyCurse, deaths, charmedTeammates;
    Tally missedConsumables, misses;
    std::map<std::string, std::string> marketItems;  // consumables that players can buy, by their names
    std::uint32_t charmedCasts = 0;
    std::uint32_t analyzersLost = 0;
    std::uint32_t trances = 0, trancesMunched = 0, shadowBolts = 0;
};

// Checks one pull. Notes about this pull are added to it, all others to `notes`.
void take_notes(ReportNotes& notes, AnalysedPull& pull, const Raider& raider, const PlayerEvents& events);

// Slots in which the top logs have an enchant, and the player has none or a weaker one.
std::vector<std::string> find_enchant_gaps(
    const Raider& raider, const PlayerEvents& events, const std::vector<AnalysedPull>& pulls);

// Of the slots that everybody can enchant in this game, those without an enchant.
std::vector<std::string> slots_without_enchant(Game game, const std::vector<report_answers::Gear>& gear);

}  // namespace tallowick
