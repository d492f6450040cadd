/*
 * Looks up the items that many players trade, from a table that is parsed once and then kept. The
 * id lookup builds one hash map per flavor over the same table and returns pointers into it, so
 * those pointers stay valid. The name lookup and the command walk the table itself.
 */
#include "market_catalogue.h"

#include <algorithm>
#include <unordered_map>

#include "app_config.h"
#include "flavors.h"
#include "table_by_game.h"
#include "text.h"

namespace tallowick {

std::span<const CatalogueItem> market_catalogue(Flavor flavor) {
    static const TableByGame<CatalogueItem> items("market-items.tsv", [](const TableLine& line) {
        // A row whose number cannot be read gets the id 0 and stays in the table.
        return CatalogueItem{line["item"],
            line["category"],
            parse_whole<std::uint32_t>(line["itemId"]).value_or(0),
            line["staple"] == "yes"};
    });
    return items.of(traits_of(flavor).game);
}

const CatalogueItem* find_catalogue_item(Flavor flavor, std::uint32_t itemId) {
    using ById = std::unordered_map<std::uint32_t, const CatalogueItem*>;
    static const auto byFlavor = [] {
        std::vector<ById> byFlavor;
        // The maps are stored in the order of the flavors' numbers, because the flavor itself is
        // the index below.
        for (std::size_t i = 0; i != describe(Type<Flavor>{}).texts.size(); ++i) {
            auto& byId = byFlavor.emplace_back();
            // If an id is there twice, emplace() keeps the first row.
            for (const auto& item : market_catalogue(Flavor(i))) byId.emplace(item.itemId, &item);
        }
        return byFlavor;
    }();
    const auto& byId = byFlavor[static_cast<std::size_t>(flavor)];
    const auto found = byId.find(itemId);
    return found == byId.end() ? nullptr : found->second;
}

std::optional<std::uint32_t> find_catalogue_name(Flavor flavor, std::string_view name) {
    const auto items = market_catalogue(flavor);
    const auto found = std::ranges::find_if(
        items, [&](const CatalogueItem& item) { return equal_ignoring_case(item.name, name); });
    if (found == items.end()) return std::nullopt;
    return found->itemId;
}

std::vector<MarketListItem> get_market_catalog(std::optional<Flavor> flavor) {
    std::vector<MarketListItem> items;
    for (const auto& item : market_catalogue(flavor.value_or(Flavor::classic_era))) {
        items.push_back({item.itemId, std::string(item.name), std::string(item.category)});
    }
    return items;
}

}  // namespace tallowick
