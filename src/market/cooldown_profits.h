#pragma once

#include "flavor.h"
#include "item_names.h"
#include "market_item.h"

namespace tallowick {

// A price that was not seen for more than three days, as part of a sum.
struct OldPrice {
    std::string name;
    std::optional<std::uint64_t> seenAt;  // if it is known
};

constexpr auto describe(Type<OldPrice>) { return record(field<&OldPrice::name>, field<&OldPrice::seenAt>); }

// Calculates the profit of crafts with a long cooldown at the last known prices.
struct CooldownProfit {
    std::string name;
    std::string matchKey;  // the craft's English name in lower case
    std::string profession;
    std::uint64_t outputCopper = 0;
    std::uint64_t reagentCopper = 0;
    std::int64_t profitCopper = 0;
    std::string reagentsSummary;
    std::vector<OldPrice> oldPrices;
};

constexpr auto describe(Type<CooldownProfit>) {
    return record(field<&CooldownProfit::name>,
        field<&CooldownProfit::matchKey>,
        field<&CooldownProfit::profession>,
        field<&CooldownProfit::outputCopper>,
        field<&CooldownProfit::reagentCopper>,
        field<&CooldownProfit::profitCopper>,
        field<&CooldownProfit::reagentsSummary>,
        field<&CooldownProfit::oldPrices>);
}

// The client's crafts, the best one first. If a price is missing, the craft is left out.
std::vector<CooldownProfit> cooldown_profits(
    Flavor flavor, const MarketItems& items, const ItemNames::Names& names);

}  // namespace tallowick
