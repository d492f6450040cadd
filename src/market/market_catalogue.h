#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "flavor.h"

namespace tallowick {

struct MarketListItem;

// Items that many players of a game trade.
struct CatalogueItem {
    std::string_view name;
    std::string_view category;
    std::uint32_t itemId;
    bool isStaple;  // raids or crafts with a cooldown use it up
};

std::span<const CatalogueItem> market_catalogue(Flavor flavor);

const CatalogueItem* find_catalogue_item(Flavor flavor, std::uint32_t itemId);  // nullptr if there is none
// Letter case does not matter.
std::optional<std::uint32_t> find_catalogue_name(Flavor flavor, std::string_view name);

// The command. Without a flavor, Classic Era is used, because older callers never sent one.
std::vector<MarketListItem> get_market_catalog(std::optional<Flavor> flavor);

}  // namespace tallowick
