#include "market_snapshot.h"

#include <algorithm>
#include <set>
#include <unordered_map>

#include "app_config.h"
#include "market_catalogue.h"
#include "sort.h"
#include "text.h"

namespace tallowick {
namespace {

constexpr std::size_t itemsWithoutStaples = 36;

struct CooldownRecipe {
    std::string_view name;
    std::string_view matchKey;
    std::string_view profession;
    struct Part {
        std::uint32_t item = 0;
        std::uint64_t count = 0;
    } reagents[2], output;
};

constexpr CooldownRecipe cooldownRecipes[] = {
    {"Transmute: Arcanite", "arcanite", "Alchemy", {{12363, 1}, {12359, 1}}, {12360, 1}},
    {"Mooncloth", "mooncloth", "Tailoring", {{14256, 2}}, {14342, 1}},
    {"Salt Shaker → Cured Rugged Hide", "salt shaker", "Leatherworking", {{8171, 1}, {8150, 1}}, {15407, 1}},
    {"Transmute: Undeath to Water", "undeath to water", "Alchemy", {{12808, 1}}, {7080, 1}},
    {"Transmute: Water to Air", "water to air", "Alchemy", {{7080, 1}}, {7082, 1}},
    {"Transmute: Earth to Water", "earth to water", "Alchemy", {{7076, 1}}, {7080, 1}},
    {"Transmute: Life to Earth", "life to earth", "Alchemy", {{12803, 1}}, {7076, 1}},
    {"Transmute: Elemental Fire", "elemental fire", "Alchemy", {{7077, 1}}, {7068, 3}},
};

using Prices = std::unordered_map<std::uint32_t, std::uint64_t>;

// Nothing where a price is missing.
std::optional<CooldownProfit> profit_of(const CooldownRecipe& recipe, const Prices& prices) {
    if (!prices.contains(recipe.output.item)) return std::nullopt;
    CooldownProfit profit{
        std::string(recipe.name), std::string(recipe.matchKey), std::string(recipe.profession)};
    profit.outputCopper = prices.at(recipe.output.item) * recipe.output.count;
    for (const auto& [item, count] : recipe.reagents) {
        if (count == 0) continue;
        const auto price = prices.find(item);
        if (price == prices.end()) return std::nullopt;
        profit.reagentCopper += price->second * count;
        if (!profit.reagentsSummary.empty()) profit.reagentsSummary += " + ";
        if (count > 1) profit.reagentsSummary += std::to_string(count) + "x ";
        profit.reagentsSummary += find_catalogue_item(item)->name;
    }
    profit.profitCopper = static_cast<std::int64_t>(profit.outputCopper - profit.reagentCopper);
    return profit;
}

std::vector<CooldownProfit> cooldown_profits(const Prices& prices) {
    std::vector<CooldownProfit> profits;
    for (const auto& recipe : cooldownRecipes) {
        if (auto profit = profit_of(recipe, prices)) profits.push_back(std::move(*profit));
    }
    std::ranges::stable_sort(profits, std::greater(), &CooldownProfit::profitCopper);
    return profits;
}

// The staples in their order, then what the player follows.
std::vector<MarketTrendItem> followed_items(
    const MarketItems& items, const std::vector<MarketListItem>& extraItems, const ItemNames::Names& names) {
    std::vector<MarketTrendItem> chosen;
    std::set<std::uint32_t> listed;
    for (const auto& staple : staple_items()) {
        listed.insert(staple.itemId);
        if (const auto* item = find_market_item(items, staple.itemId))
            chosen.push_back(make_market_trend_item(*item, staple.name, staple.category));
    }
    for (const auto& extra : extraItems) {
        const auto* item = find_market_item(items, extra.itemId);
        if (!listed.insert(extra.itemId).second || !item) continue;
        const auto name =
            trim(extra.name).empty() ? market_item_display(extra.itemId, names).name : extra.name;
        chosen.push_back(make_market_trend_item(*item, name, extra.category.value_or("Custom")));
    }
    return chosen;
}

std::vector<MarketTrendItem> most_traded_items(const MarketItems& items, const ItemNames::Names& names) {
    std::vector<const CachedMarketItem*> byTrade;
    for (const auto& item : items) byTrade.push_back(&item);
    const auto rank = [](const CachedMarketItem* item) {
        return std::tuple(~std::uint64_t(item->quantity.value_or(0)), ~item->days.size(), ~item->price, item);
    };
    const auto end = byTrade.begin() + std::min(byTrade.size(), itemsWithoutStaples);
    std::partial_sort(byTrade.begin(), end, byTrade.end(), [&](const auto* one, const auto* other) {
        return rank(one) < rank(other);
    });

    std::vector<MarketTrendItem> chosen;
    for (auto item = byTrade.begin(); item != end; ++item) {
        const auto display = market_item_display((*item)->id, names);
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
    for (const auto& item : extra) ids.push_back(item.itemId);
    const auto view = build_market_view(market, client, realm, ids, atOnce.value_or(false));

    MarketSnapshot snapshot{.hasData = !view.items->empty(),
        .hasLocalScan = view.hasLocalScan,
        .source = view.source,
        .realms = view.realms,
        .activeRealm = view.activeRealm,
        .activeRuleset = view.activeRuleset,
        .lastScannedAt = view.lastScannedAt,
        .lastAutoUploadedAt = view.lastAutoUploadedAt,
        .localScanSha256 = view.localScanSha256,
        .totalScannedItems = view.totalScannedItems};
    const auto names = market.names.load_item_names_cache();
    snapshot.items = followed_items(*view.items, extra, *names);
    if (snapshot.items.empty()) {
        snapshot.items = most_traded_items(*view.items, *names);
        return snapshot;
    }
    Prices prices;
    for (const auto& item : snapshot.items) prices.emplace(item.itemId, item.currentCopper);
    snapshot.cooldownProfits = cooldown_profits(prices);
    return snapshot;
}

}  // namespace tallowick
