/*
 * Searches the items of one realm by name, number and signal, and finds the item that a typed text
 * means. A search first collects pointers to the matching items, then sorts only as many as will
 * be shown, and makes the results from these. The command around it builds the realm's view, loads
 * the names and adds the view's totals. Resolving a text tries the names and the catalogue first
 * and goes to the market only after that has failed.
 */
#include "market_search.h"

#include <algorithm>
#include <charconv>
#include <utility>

#include "app_config.h"
#include "failure.h"
#include "letters.h"
#include "market_catalogue.h"
#include "text.h"

namespace tallowick {
namespace {

constexpr std::size_t mostResults = 200;

// Whether an item's name contains the text. An item with a second name from the game is found by both.
class NameFilter {
public:
    // The query is trimmed and folded once here, and each name is folded when it is compared. The
    // names are kept by reference, so they must outlive the filter.
    NameFilter(Flavor flavor, std::string_view query, const ItemNames::Names& names)
        : flavor_(flavor), needle_(folded(trim(query))), names_(names) {}

    // Returns nothing if the item has no known name.
    std::optional<bool> matches_name(std::uint32_t item) const {
        const auto name = names_.find(item), other = names_.others.find(item);
        if (name != names_.end() && contains(folded(name->second), needle_)) return true;
        if (other != names_.others.end() && contains(folded(other->second), needle_)) return true;
        // The catalogue's name is tried only if the loaded names did not match.
        if (const auto* known = find_catalogue_item(flavor_, item))
            return contains(folded(known->name), needle_);
        return name == names_.end() ? std::nullopt : std::optional(false);
    }

    // Most items have no known name and appear as "Item #123", so their number is searched, too.
    bool matches(std::uint32_t item) {
        if (needle_.empty()) return true;
        // The digits are written behind the "item #" of the last call, which is why this method is
        // not const. The longest number has 10 digits, and 14 places are free. No zero ends the
        // text, so end has to mark it.
        const auto* end = std::to_chars(text_ + prefix, std::end(text_), item).ptr;
        if (contains({text_ + prefix, end}, needle_)) return true;
        const auto isNamedSo = matches_name(item);
        // The words "item #" count only for items without a known name. So "#12" finds an unnamed
        // item 123, but not a named one, while "12" finds both.
        return isNamedSo ? *isNamedSo : contains(std::string_view(text_, end), needle_);
    }

private:
    static constexpr std::size_t prefix = 6;
    char text_[20] = "item #";
    Flavor flavor_;
    std::string needle_;
    const ItemNames::Names& names_;
};

using Before = bool (*)(const CachedMarketItem&, const CachedMarketItem&);

// A text that is not known gives the order for dips, as is_by_change() also assumes.
Before order_of(std::string_view sortBy) {
    if (sortBy == "spike") {
        return [](const CachedMarketItem& one, const CachedMarketItem& other) {
            // The complement turns the order of the prices around, so that of two equal changes
            // the dearer item comes first.
            return std::pair(-one.change, ~one.price) < std::pair(-other.change, ~other.price);
        };
    }
    if (sortBy == "price") return [](const auto& one, const auto& other) { return one.price > other.price; };
    if (sortBy == "qty") {
        return [](const CachedMarketItem& one, const CachedMarketItem& other) {
            return std::pair(one.quantity.value_or(0), one.price) >
                   std::pair(other.quantity.value_or(0), other.price);
        };
    }
    return [](const CachedMarketItem& one, const CachedMarketItem& other) {
        return std::pair(one.change, ~one.price) < std::pair(other.change, ~other.price);
    };
}

bool is_by_change(std::string_view order) { return order != "price" && order != "qty"; }

const CachedMarketItem* most_traded(const MarketItems& items, const NameFilter& filter) {
    const auto before = order_of("qty");
    const CachedMarketItem* best = nullptr;
    for (const auto& item : items) {
        // This asks matches_name() and not matches(), so an item is not chosen for the digits of
        // its number. If quantity and price are equal, the first in the list stays.
        if (filter.matches_name(item.id).value_or(false) && (!best || before(item, *best))) best = &item;
    }
    return best;
}

}  // namespace

MarketSearchResult search_market(
    Flavor flavor, const MarketItems& items, const ItemNames::Names& names, const MarketSearch& search) {
    NameFilter filter(flavor, search.query, names);
    // The time is taken once, so that the filter and the order below agree on which prices are
    // old.
    const auto now = unix_time_secs();
    std::vector<const CachedMarketItem*> found;
    const auto isWanted = [&](std::uint32_t item) {
        // A given item number replaces the text search completely.
        return search.item ? item == *search.item : filter.matches(item);
    };
    for (const auto& item : items) {
        // Old and mixed prices have no advice, so they appear under "all", but not under "buy",
        // "fair" or "sell".
        if ((search.signal == "all" || search.signal == advice_of(item, now)) && isWanted(item.id))
            found.push_back(&item);
    }
    // At least 1 and at most 200 results are shown, even if the limit is 0 or larger, but never
    // more than were found.
    const auto end =
        found.begin() + std::min(found.size(), std::clamp<std::size_t>(search.limit, 1, mostResults));
    const auto before = order_of(search.order);
    const auto isBefore = [&](const CachedMarketItem* one, const CachedMarketItem* other) {
        // Equal items keep their order in the list, as all pointers point into it. Without this,
        // partition() and partial_sort() could leave them in any order.
        return before(*one, *other) || (!before(*other, *one) && one < other);
    };
    // Old and mixed prices tell nothing of today's dips and spikes, so they come last there.
    const auto others = std::partition(found.begin(), found.end(), [&](const CachedMarketItem* item) {
        return !is_by_change(search.order) || !advice_of(*item, now).empty();
    });
    // Only the part that is shown gets sorted. With 300 found, 150 of them with advice, and a
    // limit of 200, the first call sorts these 150 and the second brings the best 50 of the others
    // behind them. If the first group fills the page, the second call sorts nothing.
    std::partial_sort(found.begin(), std::min(end, others), others, isBefore);
    std::partial_sort(others, std::max(end, others), found.end(), isBefore);

    // The matches are counted before the limit cuts them.
    MarketSearchResult result{items.size(), found.size()};
    for (auto item = found.begin(); item != end; ++item) {
        const auto display = market_item_display(flavor, (*item)->id, names);
        result.items.push_back(make_market_trend_item(**item, display.name, *display.category));
    }
    const auto isUnnamed = [&](const CachedMarketItem& item) { return !filter.matches_name(item.id); };
    // This looks up the name of every item again, so it is done only if nothing was found.
    if (found.empty()) result.unnamed = std::ranges::count_if(items, isUnnamed);
    return result;
}

MarketSearchResult search_all_market_items(Market& market, const WowClient& client,
    const std::optional<std::string>& realm, std::optional<bool> atOnce, const MarketSearch& search) {
    // A query that is just a number also counts as an item id, which the view gets as an extra
    // item. 0 stands for no number.
    const auto typed = parse_whole<std::uint32_t>(trim(search.query)).value_or(0);
    const auto number = search.item.value_or(typed);
    const auto extra = number ? std::vector{number} : std::vector<std::uint32_t>();
    const auto view = build_market_view(market, client, realm, extra, atOnce.value_or(false));
    const auto names = market.names.load_item_names_cache(client.flavor);
    auto result = search_market(client.flavor, *view.items, *names, search);
    remove_foreign_signals(view, result.items);
    // The view's own total replaces the number of items searched. For an empty view, the 0 stays.
    if (!view.items->empty()) result.totalScannedItems = view.totalScannedItems;
    result.activeRealm = view.activeRealm;
    return result;
}

MarketListItem resolve_market_item(
    Market& market, const std::string& input, const std::optional<WowClient>& client) {
    try {
        return market.names.resolve_market_item(input, client ? client->flavor : Flavor::classic_era);
    } catch (const Failure&) {
        // Each throw without a value below passes on this first failure, so the caller gets the
        // catalogue's reason and not one from the market.
        if (!client || trim(input).empty()) throw;
        const auto id = parse_item_url_id(input);
        const auto extra = id ? std::vector{*id} : std::vector<std::uint32_t>();
        const auto items = build_market_view(market, *client, {}, extra).items;
        // The item is for sale but has no known name, so the name stays empty and the number has
        // to be enough.
        if (id && find_market_item(*items, *id)) return {*id, "", "Custom"};
        // A number that is not for sale is not searched as a name.
        if (id) throw;
        const auto names = market.names.load_item_names_cache(client->flavor);
        // Several names can contain the text, so the item with the most pieces for sale is taken.
        const auto* found = most_traded(*items, NameFilter(client->flavor, input, *names));
        if (!found) throw;
        return market_item_display(client->flavor, found->id, *names);
    }
}

}  // namespace tallowick
