/*
 * Defines named lists of market items and their form in JSON. A list owns copies of its items, so
 * one item can be in several lists under different names or categories.
 */
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "record.h"

namespace tallowick {

// Also used without a list, for the extra staples in AppConfig.
struct MarketListItem {
    std::uint32_t itemId = 0;
    std::string name;
    std::optional<std::string> category;
};

constexpr auto describe(Type<MarketListItem>) {
    return record(
        field<&MarketListItem::itemId>, field<&MarketListItem::name>, field<&MarketListItem::category>);
}

struct CustomMarketList {
    std::string id;
    std::string name;
    std::vector<MarketListItem> items;
};

constexpr auto describe(Type<CustomMarketList>) {
    return record(
        field<&CustomMarketList::id>, field<&CustomMarketList::name>, field<&CustomMarketList::items>);
}

}  // namespace tallowick
