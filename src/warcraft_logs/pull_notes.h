#pragma once

#include <map>
#include <string>
#include <vector>

#include "pull_analysis.h"

namespace tallowick {

// What the pulls of a report have in common, gathered one after the other.
struct ReportNotes {
    std::vector<std::string> cleave, channels, downtime, amplifyCurse, deaths, charmedTeammates;
    Tally missedConsumables, misses;
    std::map<std::string, std::string> marketItems;  // what is sold of the consumables, by their names
    std::uint32_t charmedCasts = 0;
    std::uint32_t analyzersLost = 0;
    std::uint32_t trances = 0, trancesMunched = 0, shadowBolts = 0;
};

// Looks through one pull: notes for the pull itself go into it, the others into `notes`.
void take_notes(ReportNotes& notes, AnalysedPull& pull, const Raider& raider, const PlayerEvents& events);

// Where the top logs have an enchant and the player has none, or a weaker one.
std::vector<std::string> find_enchant_gaps(
    const Raider& raider, const PlayerEvents& events, const std::vector<AnalysedPull>& pulls);

// Of those that everybody can enchant in this game.
std::vector<std::string> slots_without_enchant(Game game, const std::vector<report_answers::Gear>& gear);

}  // namespace tallowick
