#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "market_view.h"

namespace tallowick {

struct MarketSearchResult {
    std::uint64_t totalScannedItems = 0;
    std::uint64_t totalMatched = 0;
    std::string activeRealm;
    std::vector<MarketTrendItem> items;
    std::uint64_t unnamed = 0;  // if nothing was found: how many items have no known name
};

constexpr auto describe(Type<MarketSearchResult>) {
    return record(field<&MarketSearchResult::totalScannedItems>,
        field<&MarketSearchResult::totalMatched>,
        field<&MarketSearchResult::activeRealm>,
        field<&MarketSearchResult::items>,
        field<&MarketSearchResult::unnamed>);
}

struct MarketSearch {
    std::string query;
    std::string signal = "all";
    std::string order = "dip";  // or "spike", "price", "qty"
    std::uint64_t limit = 80;
    std::optional<std::uint32_t> item;  // only this one, whatever its name is
};

constexpr auto describe(Type<MarketSearch>) {
    return record(field<&MarketSearch::query>,
        field<&MarketSearch::signal>("signalFilter", mayBeNull),
        field<&MarketSearch::order>("sortBy", mayBeNull),
        field<&MarketSearch::limit>(mayBeNull),
        field<&MarketSearch::item>("itemId"));
}

// Searches everything at the realm's auction house, by name and number.
MarketSearchResult search_all_market_items(Market& market, const WowClient& client,
    const std::optional<std::string>& realm, std::optional<bool> atOnce, const MarketSearch& search);

// The search itself, over the items of one realm.
MarketSearchResult search_market(
    Flavor flavor, const MarketItems& items, const ItemNames::Names& names, const MarketSearch& search);

// Finds the item that a player means by its name on the page, its number or a link. If the catalogue does not
// have it, the items for sale are searched, including those without a known name.
MarketListItem resolve_market_item(
    Market& market, const std::string& input, const std::optional<WowClient>& client);

}  // namespace tallowick
