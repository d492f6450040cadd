#include "spec_benchmarks.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <set>

#include "fill.h"
#include "loose_values.h"

namespace tallowick {

struct RankedAmount {
    Perhaps<double> amount;
};
constexpr auto describe(Type<RankedAmount>) { return record(field<&RankedAmount::amount>); }

struct RankedPage {
    Entries<RankedAmount> rankings;
};
constexpr auto describe(Type<RankedPage>) { return record(field<&RankedPage::rankings>); }

struct BenchmarkData {
    Perhaps<std::map<std::string, Perhaps<std::map<std::string, Perhaps<RankedPage>>>>> worldData;
};
constexpr auto describe(Type<BenchmarkData>) { return record(field<&BenchmarkData::worldData>); }

namespace {

constexpr std::uint32_t pageSize = 100, lastPage = 20;
constexpr std::uint32_t fewest = 50, usualCount = 2000;

// The rank of the character at a percentile.
struct Place {
    std::uint32_t page, offset;
};

// Empty if the site's list is not long enough.
std::optional<Place> place_at(double fraction, std::uint32_t ranked) {
    const auto rank = static_cast<std::uint32_t>(std::round(ranked * fraction));
    const auto position = rank == 0 ? 0 : rank - 1;
    const Place place{position / pageSize + 1, position % pageSize};
    return place.page <= lastPage ? std::optional(place) : std::nullopt;
}

struct Plan {
    RankingList list;
    std::array<std::optional<Place>, 3> places;  // for the 90th, 95th and 99th percentile
};

Plan make_plan(const WclBenchmarkRequest& request) {
    const auto ranked = std::max(request.rankedCount.value_or(usualCount), fewest);
    return {request.list, {place_at(0.10, ranked), place_at(0.05, ranked), place_at(0.01, ranked)}};
}

// Whether it is known who is ranked, and where.
bool is_complete(const RankingList& list) {
    return list.className != "Unknown" && !list.specName.empty() && list.encounterId != 0;
}

std::string query_for(const Plan& plan, std::size_t number) {
    std::set<std::uint32_t> pages;
    for (const auto& place : plan.places) {
        if (place) pages.insert(place->page);
    }
    std::vector<std::string> rankings;
    for (const auto page : pages)
        rankings.push_back(fill("p{}: {}", page, ranking_page_query(plan.list, page)));
    return fill("e{}: encounter(id: {}) { {} }", number, plan.list.encounterId, join(rankings, " "));
}

}  // namespace

WclTargets fetch_wcl_benchmarks(
    const WclConnection& connection, const std::vector<WclBenchmarkRequest>& requests) {
    std::vector<Plan> plans;
    std::vector<std::string> queries;
    for (const auto& request : requests) {
        const bool isPlanned = std::ranges::find(plans, request.list, &Plan::list) != plans.end();
        if (isPlanned || !is_complete(request.list)) continue;
        const auto plan = make_plan(request);
        if (!plan.places.back()) continue;  // not even the place of the 99th percentile is in the site's list
        queries.push_back(query_for(plan, queries.size()));
        plans.push_back(plan);
    }
    if (plans.empty()) return {};

    const auto json = wcl_graphql_details(connection, fill("query { worldData { {} } }", join(queries, " ")));
    auto encounters = read_loosely<BenchmarkData>(json).worldData;
    WclTargets targets;
    if (!encounters) return targets;
    for (std::size_t i = 0; i != plans.size(); ++i) {
        const auto& plan = plans[i];
        auto pages = (*encounters)[fill("e{}", i)];
        const auto amount_at = [&](const std::optional<Place>& place) -> std::optional<double> {
            if (!pages || !place) return std::nullopt;
            const auto rankings = (*pages)[fill("p{}", place->page)].value_or(RankedPage{}).rankings;
            if (rankings.empty()) return std::nullopt;
            return rankings[std::min<std::size_t>(place->offset, rankings.size() - 1)].amount;
        };
        const auto& [ninety, ninetyFive, ninetyNine] = plan.places;
        targets[plan.list] = {amount_at(ninety), amount_at(ninetyFive), amount_at(ninetyNine)};
    }
    return targets;
}

}  // namespace tallowick
