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
    std::optional<std::uint32_t> rankedCount;  // how many characters are ranked there
};

// The damage or healing per second that reaches the percentiles.
struct WclSpecTargets {
    std::optional<double> target90Dps, target95Dps, target99Dps;
};

using WclTargets = std::map<RankingList, WclSpecTargets>;

// With one question for all lists; the first request for a list counts. Where that fails, targets are
// missing.
WclTargets fetch_wcl_benchmarks(
    const WclConnection& connection, const std::vector<WclBenchmarkRequest>& requests);

}  // namespace tallowick
