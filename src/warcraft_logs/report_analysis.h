#pragma once

#include <optional>
#include <string>

#include "clients.h"
#include "report_records.h"
#include "store.h"
#include "wcl_api.h"

namespace tallowick {

// One player's boss pulls in a report, beside those of the best of the same class, with advice. The report
// and the player's own characters in it are remembered. Throws a Failure.
WclReportAnalysis analyze_wcl_report(AppStore& store, HttpClient& http, WclSession& session,
    const WowClient& client, const std::string& reportInput, const std::optional<std::string>& playerName);

}  // namespace tallowick
