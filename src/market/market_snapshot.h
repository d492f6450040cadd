#pragma once

#include "cooldown_profits.h"
#include "market_view.h"

namespace tallowick {

struct MarketSnapshot {
    bool hasData = false;
    bool hasLocalScan = false;
    std::string source;
    std::vector<std::string> realms;
    std::string activeRealm;
    std::string activeRuleset;
    std::optional<std::string> missingRealm;  // as in KnownMarkets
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
        field<&MarketSnapshot::missingRealm>(left_out),
        field<&MarketSnapshot::lastScannedAt>,
        field<&MarketSnapshot::lastAutoUploadedAt>,
        field<&MarketSnapshot::localScanSha256>(left_out),
        field<&MarketSnapshot::totalScannedItems>,
        field<&MarketSnapshot::items>,
        field<&MarketSnapshot::cooldownProfits>);
}

// The staples and the items that the player watches. If none of them has a price, the most traded items are
// used.
MarketSnapshot read_market_snapshot(Market& market, const WowClient& client,
    const std::optional<std::string>& realm, const std::optional<std::vector<MarketListItem>>& extraItems,
    std::optional<bool> atOnce = {});

struct MarketPrice {
    std::uint64_t copper = 0;
    std::optional<std::uint64_t> seenAt;  // if it is known
    bool isOld = false;                   // it is older than three days, or may be
};

constexpr auto describe(Type<MarketPrice>) {
    return record(field<&MarketPrice::copper>, field<&MarketPrice::seenAt>, field<&MarketPrice::isOld>);
}

// The prices of items, by id. Only prices that are already known; nothing is downloaded.
std::map<std::string, MarketPrice> read_market_prices(Market& market, const WowClient& client,
    const std::optional<std::string>& realm, const std::vector<std::uint32_t>& itemIds);

}  // namespace tallowick
