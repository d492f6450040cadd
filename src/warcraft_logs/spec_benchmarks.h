#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <vector>

#include "ranking_list.h"

namespace tallowick {

struct WclBenchmarkRequest {
    RankingList list;
    std::optional<std::uint32_t> rankedCount;  // the number of characters in the ranking
};

// The damage or healing per second at these percentiles.
struct WclSpecTargets {
    std::optional<double> target90Dps, target95Dps, target99Dps;
};
constexpr auto describe(Type<WclSpecTargets>) {
    return record(field<&WclSpecTargets::target90Dps>,
        field<&WclSpecTargets::target95Dps>,
        field<&WclSpecTargets::target99Dps>);
}

using WclTargets = std::map<RankingList, WclSpecTargets>;

// The pages of the rankings on which these percentiles are. If a ranking appears several times, the first
// request is used.
std::vector<RankingPage> pages_with_targets(
    const WclConnection& connection, const std::vector<WclBenchmarkRequest>& requests);

// Values whose pages are missing are missing, too. The others are stored for a day, and then need no pages.
WclTargets find_targets(const WclConnection& connection, const std::vector<WclBenchmarkRequest>& requests,
    const RankingPages& pages);

}  // namespace tallowick
