/*
 * Builds the market page's data and a plain list of prices from the view of one realm. The page
 * shows the staples and the player's own items, or the most traded items if none of those has a
 * price there. Names are loaded after the view is built, and signals are adjusted only when the
 * list is final. The price list skips all this and just looks up the ids it is given.
 */
#include "market_snapshot.h"

#include <algorithm>
#include <set>

#include "app_config.h"
#include "market_catalogue.h"
#include "text.h"

namespace tallowick {
namespace {

constexpr std::size_t itemsWithoutStaples = 36;

// First the staples in their order, then the items that the player watches.
std::vector<MarketTrendItem> followed_items(Flavor flavor, const MarketItems& items,
    const std::vector<MarketListItem>& extraItems, const ItemNames::Names& names) {
    std::vector<MarketTrendItem> chosen;
    std::set<std::uint32_t> listed;
    for (const auto& known : market_catalogue(flavor)) {
        if (!known.isStaple) continue;
        // The id is noted even if the staple is not for sale, so that the same item from the
        // player's list is not handled a second time.
        listed.insert(known.itemId);
        const auto name = market_item_display(flavor, known.itemId, names).name;
        if (const auto* item = find_market_item(items, known.itemId))
            chosen.push_back(make_market_trend_item(*item, name, known.category));
    }
    for (const auto& extra : extraItems) {
        const auto* item = find_market_item(items, extra.itemId);
        // insert() also notes the id, so it comes first in the condition. An item that is twice in
        // the player's list is shown once.
        if (!listed.insert(extra.itemId).second || !item) continue;
        // The name that came with the item is kept, unless it is blank.
        const auto name =
            trim(extra.name).empty() ? market_item_display(flavor, extra.itemId, names).name : extra.name;
        chosen.push_back(make_market_trend_item(*item, name, extra.category.value_or("Custom")));
    }
    return chosen;
}

std::vector<MarketTrendItem> most_traded_items(
    Flavor flavor, const MarketItems& items, const ItemNames::Names& names) {
    std::vector<const CachedMarketItem*> byTrade;
    for (const auto& item : items) byTrade.push_back(&item);
    const auto rank = [](const CachedMarketItem* item) {
        // The complements turn the order around, so the smallest tuple has the most pieces, then
        // the most days, then the highest price. An unknown quantity counts as 0. The pointer
        // comes last and keeps equal items in the order of the list.
        return std::tuple(~std::uint64_t(item->quantity.value_or(0)), ~item->days.size(), ~item->price, item);
    };
    const auto end = byTrade.begin() + std::min(byTrade.size(), itemsWithoutStaples);
    // Only the first 36 places are sorted, as the rest is not shown.
    std::partial_sort(byTrade.begin(), end, byTrade.end(), [&](const auto* one, const auto* other) {
        return rank(one) < rank(other);
    });

    std::vector<MarketTrendItem> chosen;
    for (auto item = byTrade.begin(); item != end; ++item) {
        const auto display = market_item_display(flavor, (*item)->id, names);
        chosen.push_back(make_market_trend_item(**item, display.name, *display.category));
    }
    return chosen;
}

}  // namespace

MarketSnapshot read_market_snapshot(Market& market, const WowClient& client,
    const std::optional<std::string>& realm, const std::optional<std::vector<MarketListItem>>& extraItems,
    std::optional<bool> atOnce) {
    const auto extra = extraItems.value_or(std::vector<MarketListItem>());
    std::vector<std::uint32_t> ids;
    // The view is told about the player's items before it is built, since the lookup afterwards
    // sees only what the view contains.
    for (const auto& item : extra) ids.push_back(item.itemId);
    const auto view = build_market_view(market, client, realm, ids, atOnce.value_or(false));

    MarketSnapshot snapshot{.hasData = !view.items->empty(),
        .hasLocalScan = view.hasLocalScan,
        .source = view.source,
        .realms = view.realms,
        .activeRealm = view.activeRealm,
        .activeRuleset = view.activeRuleset,
        .missingRealm = view.missingRealm,
        .lastScannedAt = view.lastScannedAt,
        .lastAutoUploadedAt = view.lastAutoUploadedAt,
        .localScanSha256 = view.localScanSha256,
        .totalScannedItems = view.totalScannedItems};
    const auto names = market.names.load_item_names_cache(client.flavor);
    snapshot.items = followed_items(client.flavor, *view.items, extra, *names);
    // This happens also when there are prices, but none for a staple or a watched item. With an
    // empty market, the list stays empty.
    if (snapshot.items.empty()) snapshot.items = most_traded_items(client.flavor, *view.items, *names);
    // This must come after both ways of filling the list, or the items of the second would keep
    // their signals.
    remove_foreign_signals(view, snapshot.items);
    snapshot.cooldownProfits = cooldown_profits(client.flavor, *view.items, *names);
    return snapshot;
}

std::map<std::string, MarketPrice> read_market_prices(Market& market, const WowClient& client,
    const std::optional<std::string>& realm, const std::vector<std::uint32_t>& itemIds) {
    const bool atOnce = true;
    const auto view = build_market_view(market, client, realm, {}, atOnce);
    std::map<std::string, MarketPrice> prices;
    for (const auto id : itemIds) {
        // An id without a price is left out of the result, so the caller must expect missing keys.
        // The keys are the ids as decimal text, and an id that is given twice makes one entry. The
        // last value tells whether the price is old, but an old price is still returned.
        if (const auto* item = find_market_item(*view.items, id))
            prices[std::to_string(id)] = {item->price, item->seen, is_old_price(*item)};
    }
    return prices;
}

}  // namespace tallowick
