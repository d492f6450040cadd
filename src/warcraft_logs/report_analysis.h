#pragma once

#include <optional>
#include <string>

#include "clients.h"
#include "report_records.h"
#include "store.h"
#include "wcl_api.h"

namespace tallowick {

// Analyses one player's boss pulls in a report, compares them with the best players of the same class, and
// gives advice. Stores the report and the player's own characters in it. Throws a Failure.
WclReportAnalysis analyze_wcl_report(AppStore& store, HttpClient& http, WclSession& session,
    const WowClient& client, const std::string& reportInput, const std::optional<std::string>& playerName);

}  // namespace tallowick
