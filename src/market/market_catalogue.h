#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

namespace tallowick {

struct MarketListItem;

// The items that every player of the classic game trades.
struct CatalogueItem {
    std::string_view name;
    std::string_view category;
    std::uint32_t itemId;
};

std::span<const CatalogueItem> market_catalogue();
std::span<const CatalogueItem> staple_items();  // its beginning: what raids and cooldown crafts use up

const CatalogueItem* find_catalogue_item(std::uint32_t itemId);           // nullptr when there is none
std::optional<std::uint32_t> find_catalogue_name(std::string_view name);  // in any letter case

// The command.
std::vector<MarketListItem> get_market_catalog();

}  // namespace tallowick
