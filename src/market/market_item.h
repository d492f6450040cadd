#pragma once

#include <cstdint>
#include <initializer_list>
#include <optional>
#include <string>
#include <tuple>
#include <vector>

#include "item_observation.h"
#include "packed_days.h"
#include "record.h"

namespace tallowick {

// Days are lists in JSON, not objects: a market has millions of them.
void write_list(JsonWriter& writer, std::initializer_list<std::uint64_t> numbers);
template <class... Values>
void read_day(JsonReader& reader, Values&... values) {
    reader.begin_array("a day's prices");
    const auto read_next = [&](auto& value) {
        if (!reader.next_element()) reader.fail("a day's prices are not complete");
        read_value(reader, value);
    };
    (..., read_next(values));
    if (reader.next_element()) reader.fail("a day has too many prices");
}

struct DayPrice {
    std::uint32_t day = 0;
    std::uint64_t copper = 0;

    auto numbers() { return std::tie(day, copper); }
    auto numbers() const { return std::tie(day, copper); }
};
struct DayRange {
    std::uint32_t day = 0;
    std::uint64_t low = 0, high = 0;

    auto numbers() { return std::tie(day, low, high); }
    auto numbers() const { return std::tie(day, low, high); }
    bool operator==(const DayRange&) const = default;
};
void read_value(JsonReader& reader, DayPrice& value);
void read_value(JsonReader& reader, DayRange& value);
void write_value(JsonWriter& writer, const DayPrice& value);
void write_value(JsonWriter& writer, const DayRange& value);

// What an item costs on one realm, and whether that is much or little.
struct CachedMarketItem {
    std::uint32_t id = 0;
    std::uint64_t price = 0;                    // now
    std::uint64_t weekMean = 0, monthMean = 0;  // of the newest 7 and 30 days, without absurd prices
    std::uint64_t lowest = 0, highest = 0;      // of the same 30 days
    double change = 0;                          // how far the price now is from their mean, in percent
    std::string signal;                         // "buy", "fair" or "sell"
    std::optional<std::uint32_t> quantity;      // for sale at the last scan
    PackedDays<DayPrice> days;
    PackedDays<DayRange> ranges;
    std::optional<std::uint64_t> seen;     // when it cost that; without a time it is the oldest
    std::optional<std::uint64_t> reading;  // the reading of the player's files in which the price was new
};

constexpr auto describe(Type<CachedMarketItem>) {
    return record(field<&CachedMarketItem::id>,
        field<&CachedMarketItem::price>("c"),
        field<&CachedMarketItem::weekMean>("a7"),
        field<&CachedMarketItem::monthMean>("a30"),
        field<&CachedMarketItem::lowest>("mn"),
        field<&CachedMarketItem::highest>("mx"),
        field<&CachedMarketItem::change>("pct"),
        field<&CachedMarketItem::signal>("sig"),
        field<&CachedMarketItem::quantity>("q", left_out),
        field<&CachedMarketItem::days>("h", or_default),
        field<&CachedMarketItem::ranges>("hl", or_default),
        field<&CachedMarketItem::seen>(left_out),
        field<&CachedMarketItem::reading>(left_out));
}

using MarketItems = std::vector<CachedMarketItem>;

// Its price is 0 when the observation has none.
CachedMarketItem compute_market_item(std::uint32_t id, const ItemObservation& observation);

// All items with a price, by id.
MarketItems compute_market_items(const RealmItems& items);

// One realm's items from the server and from the player's own scans. Of each the price that was seen later
// holds.
MarketItems merge_local_remote_items(const MarketItems& remote, const MarketItems& local);

// When the newest of the prices was seen, if any tells.
std::optional<std::uint64_t> newest_time(const MarketItems& items);

// A fingerprint of what an upload of the items would say.
std::string hash_realm_snapshot(const MarketItems& items);

// Lists of items are kept by id, so that one is found at once; of two with the same id it is the later one.
void sort_market_items(MarketItems& items);
const CachedMarketItem* find_market_item(const MarketItems& items, std::uint32_t id);

}  // namespace tallowick
