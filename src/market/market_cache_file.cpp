#include "market_cache_file.h"

#include <algorithm>
#include <iterator>

#include "workers.h"

namespace tallowick {
namespace {

constexpr std::string_view realmsBegin = "\"by_realm\":{";
constexpr std::size_t atOnce = 1 << 20;  // bytes

// Some items of a realm. No object lies inside an item, so that each ends at the next brace.
struct Piece {
    MarketItems* realm;
    std::string_view text;
    MarketItems items = {};

    void read() {
        while (!text.empty()) {
            const auto end = std::min(text.find('}'), text.size() - 1) + 1;
            items.push_back(read_json<CachedMarketItem>(text.substr(0, end)));
            text.remove_prefix(std::min(end + 1, text.size()));  // the comma, too
        }
    }
};

void cut(std::string_view list, MarketItems& realm, std::vector<Piece>& pieces) {
    while (!list.empty()) {
        const auto end = std::min(list.find('}', std::min(atOnce, list.size() - 1)), list.size() - 1) + 1;
        pieces.push_back({&realm, list.substr(0, end)});
        list.remove_prefix(std::min(end + 1, list.size()));
    }
}

void read_realms(std::string_view text, MarketCacheFile& market) {
    std::vector<Piece> pieces;
    while (!text.starts_with('}')) {
        const auto begin = text.find(":["), end = text.find("}]", begin);
        if (end == text.npos) throw JsonError("the list of a realm's items has no end");
        auto& realm = market.by_realm[read_json<std::string>(text.substr(0, begin))];
        cut(text.substr(begin + 2, end + 1 - begin - 2), realm, pieces);
        text.remove_prefix(end + 2);
        if (text.starts_with(',')) text.remove_prefix(1);
    }
    if (text != "}}") throw JsonError("the file breaks off");
    in_parallel(pieces.size(), [&](std::size_t piece) { pieces[piece].read(); });
    for (auto& [realm, read, items] : pieces) {
        realm->insert(
            realm->end(), std::make_move_iterator(items.begin()), std::make_move_iterator(items.end()));
    }
}

}  // namespace

std::optional<MarketCacheFile> read_market_cache_file(std::string_view text) {
    const auto realms = text.find(realmsBegin);
    if (realms == text.npos) return std::nullopt;
    const auto begin = realms + realmsBegin.size();
    try {
        auto market = read_json<MarketCacheFile>(std::string(text.substr(0, begin)) + "}}");
        read_realms(text.substr(begin), market);
        for (auto& [realm, items] : market.by_realm) sort_market_items(items);
        return market;
    } catch (const JsonError&) {
        return std::nullopt;
    }
}

}  // namespace tallowick
