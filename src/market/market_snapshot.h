#pragma once

#include "market_view.h"

namespace tallowick {

// What a craft with a long cooldown brings in at today's prices.
struct CooldownProfit {
    std::string name;
    std::string matchKey;  // part of the cooldown's name in lower case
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

struct MarketSnapshot {
    bool hasData = false;
    bool hasLocalScan = false;
    std::string source;
    std::vector<std::string> realms;
    std::string activeRealm;
    std::string activeRuleset;
    std::optional<std::uint64_t> lastScannedAt;
    std::optional<std::uint64_t> lastAutoUploadedAt;
    std::optional<std::string> localScanSha256;
    std::uint64_t totalScannedItems = 0;
    std::vector<MarketTrendItem> items;
    std::vector<CooldownProfit> cooldownProfits;
};

constexpr auto describe(Type<MarketSnapshot>) {
    return record(field<&MarketSnapshot::hasData>,
        field<&MarketSnapshot::hasLocalScan>,
        field<&MarketSnapshot::source>,
        field<&MarketSnapshot::realms>,
        field<&MarketSnapshot::activeRealm>,
        field<&MarketSnapshot::activeRuleset>,
        field<&MarketSnapshot::lastScannedAt>,
        field<&MarketSnapshot::lastAutoUploadedAt>,
        field<&MarketSnapshot::localScanSha256>(left_out),
        field<&MarketSnapshot::totalScannedItems>,
        field<&MarketSnapshot::items>,
        field<&MarketSnapshot::cooldownProfits>);
}

// The staples and the items that the player follows, or the most traded ones where none of them has a price.
MarketSnapshot read_market_snapshot(Market& market, const WowClient& client,
    const std::optional<std::string>& realm, const std::optional<std::vector<MarketListItem>>& extraItems,
    std::optional<bool> atOnce = {});

}  // namespace tallowick
