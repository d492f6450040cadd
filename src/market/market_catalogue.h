#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "flavor.h"

namespace tallowick {

struct MarketListItem;

// What many players of a game trade.
struct CatalogueItem {
    std::string_view name;
    std::string_view category;
    std::uint32_t itemId;
    bool isStaple;  // raids and cooldown crafts use it up
};

std::span<const CatalogueItem> market_catalogue(Flavor flavor);

const CatalogueItem* find_catalogue_item(Flavor flavor, std::uint32_t itemId);  // nullptr when there is none
std::optional<std::uint32_t> find_catalogue_name(Flavor flavor, std::string_view name);  // in any letter case

// The command. Who names no flavor means Classic Era, as everybody once did.
std::vector<MarketListItem> get_market_catalog(std::optional<Flavor> flavor);

}  // namespace tallowick
