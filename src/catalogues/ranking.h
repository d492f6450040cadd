#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "catalogue_records.h"

// Makes a single list from the results of several catalogues.
namespace tallowick {

// Joins results for the same add-on, removes bad matches if there are enough good ones, and sorts the best
// first. Nothing can be installed from the catalogues in `closed`, so results from others are preferred.
std::vector<AddonSearchResult> rank_search_matches(std::vector<AddonSearchResult> hits,
    std::string_view query, std::uint32_t sortField, std::optional<Provider> closed = {});

// How well a result matches the search: 0 is the add-on itself, 7 is no match.
int search_match_level(const AddonSearchResult& hit, std::string_view query);

}  // namespace tallowick
