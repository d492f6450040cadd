#pragma once

#include <compare>
#include <cstdint>
#include <optional>
#include <string>

namespace tallowick {

// One of the site's lists of the best: of a specialisation, on a boss, in raids of one kind. A place in
// another list says nothing about a pull.
struct RankingList {
    std::string className, specName;
    bool ofHealing = false;
    std::uint32_t encounterId = 0;
    std::optional<std::uint32_t> difficulty, size;  // the site chooses what is missing

    auto operator<=>(const RankingList&) const = default;
};

// The question for one of its pages, each of which has a hundred places.
std::string ranking_page_query(const RankingList& list, std::uint32_t page);

}  // namespace tallowick
