#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "market.h"

namespace tallowick {

// The prices of one realm, joined from the player's own scans and the server's market. For each item, the
// later price is used. This file also decides which realm all pages show.
struct MarketView {
    std::optional<std::uint64_t> lastAutoUploadedAt;
    std::optional<std::uint64_t> lastScannedAt;
    std::string source;  // where the prices come from: "local", "community", "hybrid" or empty
    std::vector<std::string> realms;
    std::string activeRealm;
    std::string activeRuleset;
    std::shared_ptr<const MarketItems> items;  // never nullptr
    std::optional<std::string> localScanSha256;
    std::uint64_t totalScannedItems = 0;
    bool hasLocalScan = false;
    std::optional<std::string> missingRealm;  // as in KnownMarkets
};

// The realm that a command names. Without one, the realm that the player chose last for the client.
std::optional<std::string> chosen_realm(
    const AppConfig& config, const WowClient& client, const std::optional<std::string>& realm);

// All markets of a client, and the one that is shown.
struct KnownMarkets {
    LocalMarket scans;
    RemoteRealm community;            // the server's prices of the shown market; nullptr if it has none
    std::vector<std::string> realms;  // all that were scanned or that the server names
    // The realm that the player chose, under any of its names, if it has prices. Otherwise the realm on which
    // the player plays, if that has any, or else the one that was scanned last. Empty if there is none.
    std::string active;
    // The realm on which the player plays, if its prices are missing and another realm's are shown in their
    // place. Empty if that realm is not known. Markets that the player has scanned or chosen are his own
    // under any name.
    std::optional<std::string> missing = {};
};

// With `atOnce` the server is not asked, because a player is waiting for the result.
KnownMarkets known_markets(Market& market, const WowClient& client, const std::optional<std::string>& realm,
    const std::vector<std::uint32_t>& extraItems, bool atOnce);

MarketView build_market_view(Market& market, const WowClient& client, const std::optional<std::string>& realm,
    const std::vector<std::uint32_t>& extraItems, bool atOnce = false);

// The name and category that the page shows for an item.
MarketListItem market_item_display(Flavor flavor, std::uint32_t item, const ItemNames::Names& names);

// An item with everything that the page shows.
struct MarketPricePoint {
    std::uint32_t day = 0;  // in days since the beginning of 2020
    std::uint64_t copper = 0;
};

constexpr auto describe(Type<MarketPricePoint>) {
    return record(field<&MarketPricePoint::day>, field<&MarketPricePoint::copper>);
}

struct MarketTrendItem {
    std::uint32_t itemId = 0;
    std::string name;
    std::string category;
    std::uint64_t currentCopper = 0;
    std::uint64_t avg7dCopper = 0;
    std::uint64_t avg30dCopper = 0;
    std::uint64_t min30dCopper = 0;
    std::uint64_t max30dCopper = 0;
    double pctVsAvg = 0;
    std::string signal;  // empty if the market is not the player's own, or the price is old or mixed
    std::optional<std::uint32_t> availableQty;
    std::vector<MarketPricePoint> history;
    std::optional<std::uint64_t> seenAt;  // the time of the present price, if it is known
    bool isOld = false;                   // the price is older than three days, or may be
    bool isMixed = false;                 // the price is that of the cheapest level or suffix
};

constexpr auto describe(Type<MarketTrendItem>) {
    return record(field<&MarketTrendItem::itemId>,
        field<&MarketTrendItem::name>,
        field<&MarketTrendItem::category>,
        field<&MarketTrendItem::currentCopper>,
        field<&MarketTrendItem::avg7dCopper>,
        field<&MarketTrendItem::avg30dCopper>,
        field<&MarketTrendItem::min30dCopper>,
        field<&MarketTrendItem::max30dCopper>,
        field<&MarketTrendItem::pctVsAvg>,
        field<&MarketTrendItem::signal>,
        field<&MarketTrendItem::availableQty>,
        field<&MarketTrendItem::history>,
        field<&MarketTrendItem::seenAt>,
        field<&MarketTrendItem::isOld>,
        field<&MarketTrendItem::isMixed>);
}

MarketTrendItem make_market_trend_item(
    const CachedMarketItem& item, std::string_view name, std::string_view category);

// Advice to buy or to sell only helps on the player's own market.
void remove_foreign_signals(const MarketView& view, std::vector<MarketTrendItem>& items);

}  // namespace tallowick
