/*
 * Finds the damage or healing per second that reaches the 90th, 95th and 99th percentile of a
 * ranking, by reading the entry at the matching rank. The work has two steps: pages_with_targets
 * names the pages to fetch, and find_targets reads the values from them. Both derive the same
 * plans from the requests, so they should get the same ones. Values kept in the connection's
 * session make the first step skip a ranking and the second one answer without pages.
 */
#include "spec_benchmarks.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "clock.h"

namespace tallowick {

namespace {

constexpr std::uint32_t pageSize = 100, lastPage = 20;
constexpr std::uint32_t fewest = 50, usualCount = 2000;

// The rank of the character at a percentile.
struct Place {
    // Pages count from 1, offsets within a page from 0.
    std::uint32_t page, offset;
};

// Empty if the site's list is not long enough.
std::optional<Place> place_at(double fraction, std::uint32_t ranked) {
    // For 2000 characters and 0.10 the rank is 200, the position 199, and so the place is page 2,
    // offset 99.
    const auto rank = static_cast<std::uint32_t>(std::round(ranked * fraction));
    // The numbers are unsigned, so rank 0 minus 1 would wrap around to a huge position.
    const auto position = rank == 0 ? 0 : rank - 1;
    const Place place{position / pageSize + 1, position % pageSize};
    // With 30000 characters, the 90th percentile is rank 3000 on page 30, so it is empty, but the
    // 99th is rank 300 on page 3.
    return place.page <= lastPage ? std::optional(place) : std::nullopt;
}

struct Plan {
    RankingList list;
    std::array<std::optional<Place>, 3> places;  // for the 90th, 95th and 99th percentile
    bool isCounted;                              // or the number of characters is only a guess
};

Plan make_plan(const WclBenchmarkRequest& request) {
    // A smaller count is raised to 50, for which the three ranks are 5, 3 and 1.
    const auto ranked = std::max(request.rankedCount.value_or(usualCount), fewest);
    return {request.list,
        {place_at(0.10, ranked), place_at(0.05, ranked), place_at(0.01, ranked)},
        request.rankedCount.has_value()};
}

// Whether it is known who is ranked, and where.
bool is_complete(const RankingList& list) {
    // Rankings that fail this get no plan, and so no entry in the result of find_targets.
    return list.className != "Unknown" && !list.specName.empty() && list.encounterId != 0;
}

std::vector<Plan> make_plans(const std::vector<WclBenchmarkRequest>& requests) {
    std::vector<Plan> plans;
    for (const auto& request : requests) {
        const bool isPlanned = std::ranges::find(plans, request.list, &Plan::list) != plans.end();
        if (!isPlanned && is_complete(request.list)) plans.push_back(make_plan(request));
    }
    return plans;
}

std::string key_of_targets(const WclConnection& connection, const RankingList& list) {
    return "targets " + key_of(connection, {list});
}

std::optional<WclSpecTargets> stored_targets(const WclConnection& connection, const RankingList& list) {
    const auto stored = connection.session.answer_to(key_of_targets(connection, list), unix_time_secs());
    return stored ? try_read_json<WclSpecTargets>(*stored) : std::nullopt;
}

}  // namespace

std::vector<RankingPage> pages_with_targets(
    const WclConnection& connection, const std::vector<WclBenchmarkRequest>& requests) {
    std::vector<RankingPage> pages;
    for (const auto& [list, places, isCounted] : make_plans(requests)) {
        if (stored_targets(connection, list)) continue;
        for (const auto& place : places) {
            // The same page can be added more than once: 2000 characters give pages 2, 1 and 1.
            if (place) pages.push_back({list, place->page});
        }
    }
    return pages;
}

WclTargets find_targets(const WclConnection& connection, const std::vector<WclBenchmarkRequest>& requests,
    const RankingPages& pages) {
    WclTargets targets;
    for (const auto& [list, places, isCounted] : make_plans(requests)) {
        if (const auto stored = stored_targets(connection, list)) {
            targets[list] = *stored;
            continue;
        }
        // Values from a guessed count are not stored, so a later request with the real count can
        // still replace them.
        bool isLasting = isCounted;
        const auto amount_at = [&](const std::optional<Place>& place) -> std::optional<double> {
            // This leaves isLasting as it is, because a place beyond the last page would not be
            // found by fetching again. A missing page below does clear it.
            if (!place) return std::nullopt;
            const auto page = pages.kills.find({list, place->page});
            if (page == pages.kills.end() || page->second.empty()) {
                isLasting = false;
                return std::nullopt;
            }
            // A page can hold fewer entries than the count suggests. Its last entry is used then,
            // and the check above ensures that there is one.
            return page->second[std::min<std::size_t>(place->offset, page->second.size() - 1)].amount;
        };
        auto& found = targets[list];
        // This has to run before isLasting is tested, because amount_at may clear it.
        found = {amount_at(places[0]), amount_at(places[1]), amount_at(places[2])};
        if (isLasting)
            connection.session.keep(
                key_of_targets(connection, list), write_json(found), unix_time_secs(), rankingsLastSecs);
    }
    return targets;
}

}  // namespace tallowick
