#pragma once

#include "flavor.h"
#include "item_names.h"
#include "market_item.h"

namespace tallowick {

// Calculates the profit of crafts with a long cooldown at today's prices.
struct CooldownProfit {
    std::string name;
    std::string matchKey;  // the craft's English name in lower case
    std::string profession;
    std::uint64_t outputCopper = 0;
    std::uint64_t reagentCopper = 0;
    std::int64_t profitCopper = 0;
    std::string reagentsSummary;
};

constexpr auto describe(Type<CooldownProfit>) {
    return record(field<&CooldownProfit::name>,
        field<&CooldownProfit::matchKey>,
        field<&CooldownProfit::profession>,
        field<&CooldownProfit::outputCopper>,
        field<&CooldownProfit::reagentCopper>,
        field<&CooldownProfit::profitCopper>,
        field<&CooldownProfit::reagentsSummary>);
}

// The client's crafts, the best one first. If a price is missing, the craft is left out.
std::vector<CooldownProfit> cooldown_profits(
    Flavor flavor, const MarketItems& items, const ItemNames::Names& names);

}  // namespace tallowick
