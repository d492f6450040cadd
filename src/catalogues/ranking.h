#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "catalogue_records.h"

// Makes one list of what several catalogues found.
namespace tallowick {

// Folds hits of the same add-on into one, drops what does not match when enough does, and
// puts the best first. Nothing can be installed from a `closed` catalogue: others' hits are preferred.
std::vector<AddonSearchResult> rank_search_matches(std::vector<AddonSearchResult> hits,
    std::string_view query, std::uint32_t sortField, std::optional<Provider> closed = {});

// How well a hit matches, from 0 for the add-on meant to 7 for no match.
int search_match_level(const AddonSearchResult& hit, std::string_view query);

}  // namespace tallowick
