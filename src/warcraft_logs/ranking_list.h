#pragma once

#include <compare>
#include <cstdint>
#include <optional>
#include <string>

namespace tallowick {

// One of the site's rankings: for a specialization, a boss, a kind of raid and a phase. Ranks from other
// rankings cannot be compared with it.
struct RankingList {
    std::string className, specName;
    bool ofHealing = false;
    std::uint32_t encounterId = 0;
    // The site chooses values that are missing. A partition is a phase of the game, or for example Hardcore.
    std::optional<std::uint32_t> difficulty, size, partition;

    auto operator<=>(const RankingList&) const = default;
};

// The query for one of its pages. Each page has a hundred places.
std::string ranking_page_query(const RankingList& list, std::uint32_t page);

}  // namespace tallowick
