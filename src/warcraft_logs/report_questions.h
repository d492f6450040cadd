#pragma once

#include <span>
#include <string>
#include <vector>

#include "pull_analysis.h"
#include "raid_report.h"
#include "report_answers.h"
#include "wcl_api.h"

// What is asked about a report once it is known. The points of an hour are few: what all its players share is
// asked once, whoever of them is looked at next.
namespace tallowick {

// A report of one player, as all questions name them.
struct Subject {
    const WclConnection& connection;
    std::string code;
    const RaidReport& report;
    WclReportPlayer player;
    Game game;
};

// What the player did and what befell everybody in these pulls.
PlayerEvents fetch_events(const Subject& subject, const std::vector<BossPull>& pulls);

// The tables of the player's pulls.
report_answers::Tables fetch_tables(const Subject& subject, const std::vector<BossPull>& pulls);

}  // namespace tallowick
