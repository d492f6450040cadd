/*
 * Reads a stored market quickly by parsing its long list of realms in parallel. The head of the
 * text is parsed as ordinary JSON, while the realms are cut into parts, read by several workers
 * and joined again in their old order. This needs `by_realm` to be the last member of the file.
 */
#include "market_cache_file.h"

#include <algorithm>
#include <iterator>

#include "workers.h"

namespace tallowick {
namespace {

constexpr std::string_view realmsBegin = "\"by_realm\":{", fileEnd = "]}}";
constexpr std::size_t atOnce = 1 << 20;  // the size of a part in bytes

std::string_view take(std::string_view& text, std::size_t size) {
    const auto taken = text.substr(0, size);
    text.remove_prefix(taken.size());
    return taken;
}

// A part of the file's realms. Items contain no other objects, so each one ends at the next closing brace.
struct Piece {
    std::string_view text;
    // The first realm began in the part before.
    std::vector<std::pair<std::string, MarketItems>> realms = {{}};

    void read() {
        while (true) {
            // Skips commas and brackets. If neither character follows, this takes all the rest and
            // the loop ends.
            take(text, text.find_first_of("{\""));
            if (text.empty()) return;
            if (text.front() == '"') {
                realms.emplace_back(read_json<std::string>(take(text, text.find(":["))), MarketItems());
                continue;
            }
            realms.back().second.push_back(read_json<CachedMarketItem>(take(text, text.find('}') + 1)));
        }
    }
};

std::vector<Piece> cut(std::string_view text) {
    std::vector<Piece> pieces;
    while (!text.empty()) {
        // The cut comes after the first closing brace at or beyond 1 MiB, so no item is split.
        // With short items, 2.5 MiB give three parts.
        const auto last = std::min(text.find('}', std::min(atOnce, text.size() - 1)), text.size() - 1);
        pieces.push_back({take(text, last + 1)});
    }
    return pieces;
}

MarketItems join(std::vector<MarketItems>& lists) {
    std::size_t size = 0;
    for (const auto& list : lists) size += list.size();
    MarketItems items;
    items.reserve(size);
    for (auto& list : lists) std::ranges::move(list, std::back_inserter(items));
    sort_market_items(items);
    return items;
}

std::map<std::string, MarketItems> read_realms(std::string_view text) {
    auto pieces = cut(text);
    // Each call changes only its own piece, so no lock is needed.
    in_parallel(pieces.size(), [&](std::size_t piece) { pieces[piece].read(); });

    std::map<std::string, std::vector<MarketItems>> lists;
    std::string current;
    for (auto& piece : pieces) {
        for (auto& [realm, items] : piece.realms) {
            // An empty name marks items that continue the realm of an earlier part, so the pieces
            // must be visited in order.
            if (!realm.empty()) current = realm;
            if (!items.empty()) lists[current].push_back(std::move(items));
        }
    }
    std::map<std::string, MarketItems> byRealm;
    for (auto& [realm, parts] : lists) byRealm.emplace(realm, join(parts));
    return byRealm;
}

}  // namespace

std::optional<MarketCacheFile> read_market_cache_file(std::string_view text) {
    const auto realms = text.find(realmsBegin);
    if (realms == text.npos || !text.ends_with(fileEnd)) return std::nullopt;
    const auto begin = realms + realmsBegin.size();
    try {
        // The added braces close an empty `by_realm` and the file.
        auto market = read_json<MarketCacheFile>(std::string(text.substr(0, begin)) + "}}");
        market.by_realm = read_realms(text.substr(begin, text.size() - fileEnd.size() - begin));
        const auto isRead = [&](const std::string& realm) { return market.by_realm.contains(realm); };
        // A realm without items is not in the map, so listing one makes the whole file count as
        // unreadable.
        if (market.realms.empty() || !std::ranges::all_of(market.realms, isRead)) return std::nullopt;
        return market;
    } catch (const JsonError&) {
        return std::nullopt;
    }
}

}  // namespace tallowick
