#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "wcl_api.h"

namespace tallowick {

// A boss on which a specialisation is measured.
struct WclBenchmarkRequest {
    std::string specName;
    std::uint32_t encounterId = 0;
    std::optional<std::uint32_t> rankedCount;  // how many characters are ranked there
};

// The damage per second that reaches the percentiles.
struct WclSpecTargets {
    std::optional<double> target90Dps, target95Dps, target99Dps;
};

// By the encounter's id, with one question for all of them. Where that fails, targets are missing.
std::map<std::uint32_t, WclSpecTargets> fetch_wcl_benchmarks(const WclConnection& connection,
    const std::string& className, const std::vector<WclBenchmarkRequest>& requests);

}  // namespace tallowick
