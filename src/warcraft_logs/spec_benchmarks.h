#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <vector>

#include "ranking_list.h"
#include "wcl_api.h"

namespace tallowick {

struct WclBenchmarkRequest {
    RankingList list;
    std::optional<std::uint32_t> rankedCount;  // the number of characters in the ranking
};

// The damage or healing per second at these percentiles.
struct WclSpecTargets {
    std::optional<double> target90Dps, target95Dps, target99Dps;
};

using WclTargets = std::map<RankingList, WclSpecTargets>;

// Asks for all rankings with one query. If a ranking appears several times, the first request is used. If the
// query fails, the values are missing.
WclTargets fetch_wcl_benchmarks(
    const WclConnection& connection, const std::vector<WclBenchmarkRequest>& requests);

}  // namespace tallowick
