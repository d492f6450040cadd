#include "cooldown_profits.h"

#include <algorithm>
#include <span>

#include "app_config.h"
#include "flavors.h"
#include "market_view.h"
#include "table_by_game.h"
#include "text.h"

namespace tallowick {
namespace {

struct Part {
    std::vector<std::uint32_t> items;  // any of these items, which are quality levels of the same thing
    std::uint64_t count = 0;
};

struct Craft {
    std::string_view name;
    std::string_view profession;
    Part output;
    std::vector<Part> reagents;
};

Part read_part(std::string_view items, std::string_view count) {
    Part part{{}, parse_whole<std::uint64_t>(count).value_or(0)};
    for (const auto id : split(items, ',')) {
        if (const auto item = parse_whole<std::uint32_t>(id)) part.items.push_back(*item);
    }
    return part;
}

// The reagents of a craft, written as "12359×1;12363×1".
Craft read_craft(const TableLine& line) {
    constexpr std::string_view times = "×";
    Craft craft{line["name"], line["profession"], read_part(line["itemId"], line["count"]), {}};
    for (const auto reagent : split(line["reagents"], ';')) {
        const auto mark = reagent.find(times);
        if (mark != reagent.npos)
            craft.reagents.push_back(read_part(reagent.substr(0, mark), reagent.substr(mark + times.size())));
    }
    return craft;
}

// For the classic games there is a list of well-known crafts. In other games, all crafts with a cooldown are
// used.
std::span<const Craft> crafts_of(Flavor flavor) {
    static const TableByGame<Craft> chosen("craft-profits.tsv", read_craft), all("crafts.tsv", read_craft);
    const auto game = traits_of(flavor).game;
    return chosen.of(game).empty() ? all.of(game) : chosen.of(game);
}

// The cheapest item that was seen lately, or else the cheapest one. Returns nullptr if nobody has sold any.
const CachedMarketItem* offer_of(const Part& part, const MarketItems& items) {
    const auto rank = [](const CachedMarketItem& item) { return std::pair(is_old_price(item), item.price); };
    const CachedMarketItem* best = nullptr;
    for (const auto id : part.items) {
        const auto* item = find_market_item(items, id);
        if (item && (!best || rank(*item) < rank(*best))) best = item;
    }
    return best;
}

// The part before the arrow: "Salt Shaker" of "Salt Shaker → Cured Rugged Hide".
std::string_view craft_itself(std::string_view name) { return name.substr(0, name.find(" →")); }

}  // namespace

std::vector<CooldownProfit> cooldown_profits(
    Flavor flavor, const MarketItems& items, const ItemNames::Names& names) {
    std::vector<CooldownProfit> profits;
    for (const auto& craft : crafts_of(flavor)) {
        CooldownProfit profit{
            std::string(craft.name), ascii_lower(craft_itself(craft.name)), std::string(craft.profession)};
        bool isPriced = !craft.reagents.empty();
        const auto name_of = [&](const Part& part) {
            return market_item_display(flavor, part.items.front(), names).name;
        };
        const auto price_of = [&](const Part& part) -> std::uint64_t {
            const auto* offer = offer_of(part, items);
            isPriced = isPriced && offer;
            if (!offer) return 0;
            if (is_old_price(*offer)) profit.oldPrices.push_back({name_of(part), offer->seen});
            return offer->price * part.count;
        };
        profit.outputCopper = price_of(craft.output);
        for (const auto& reagent : craft.reagents) {
            profit.reagentCopper += price_of(reagent);
            if (!profit.reagentsSummary.empty()) profit.reagentsSummary += " + ";
            if (reagent.count > 1) profit.reagentsSummary += std::to_string(reagent.count) + "x ";
            profit.reagentsSummary += name_of(reagent);
        }
        profit.profitCopper = static_cast<std::int64_t>(profit.outputCopper - profit.reagentCopper);
        if (isPriced) profits.push_back(std::move(profit));
    }
    std::ranges::stable_sort(profits, std::greater(), &CooldownProfit::profitCopper);
    return profits;
}

}  // namespace tallowick
