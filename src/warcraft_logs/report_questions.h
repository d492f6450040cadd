#pragma once

#include <atomic>
#include <span>
#include <string>
#include <vector>

#include "pull_analysis.h"
#include "raid_report.h"
#include "report_answers.h"
#include "wcl_api.h"

// The queries about a report after its first answer. The number of points per hour is low. So everything that
// is the same for all players is only asked once.
namespace tallowick {

// A report and one player, in the form that all queries need.
struct Subject {
    const WclConnection& connection;
    std::string code;
    const RaidReport& report;
    WclReportPlayer player;
    Game game;
    std::atomic<bool>& lacksParts;  // set if the site leaves out a part of the report
};

// Whether the player heals more in this pull than he does damage.
bool is_healing(const Subject& subject, const BossPull& pull);

// The player's actions in these pulls, and what happened to everybody.
PlayerEvents fetch_events(const Subject& subject, const std::vector<BossPull>& pulls);

// The tables of the player's pulls.
report_answers::Tables fetch_tables(const Subject& subject, const std::vector<BossPull>& pulls);

}  // namespace tallowick
