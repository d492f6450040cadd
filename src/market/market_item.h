#pragma once

#include <cstdint>
#include <initializer_list>
#include <optional>
#include <string>
#include <tuple>
#include <vector>

#include "clock.h"
#include "item_observation.h"
#include "packed_days.h"
#include "record.h"

namespace tallowick {

// In JSON, days are lists and not objects, because a market has millions of them.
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

// An item's price on one realm, and whether that is high or low.
struct CachedMarketItem {
    std::uint32_t id = 0;
    std::uint64_t price = 0;                    // now
    std::uint64_t weekMean = 0, monthMean = 0;  // the mean of the last 7 and 30 days, without absurd prices
    std::uint64_t lowest = 0, highest = 0;      // the values for the same 30 days
    // The difference between the present price and that mean, in percent.
    double change = 0;
    std::string signal;  // "buy", "fair" or "sell"; empty if the price is that of its cheapest variant
    std::optional<std::uint32_t> quantity;  // the number of pieces for sale at the last scan
    PackedDays<DayPrice> days;
    PackedDays<DayRange> ranges;
    std::optional<std::uint64_t> seen;     // the time of the price; without one, it counts as the oldest
    std::optional<std::uint64_t> reading;  // the number of the reading in which the price was new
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

// The prices of the last day; empty if no day is known.
DayRange newest_range(const CachedMarketItem& item);

// Whether the price is older than three days, or may be. Then it is no reason to buy, sell or craft.
bool is_old_price(const CachedMarketItem& item, std::uint64_t now = unix_time_secs());

// Whether the price is that of the cheapest level or suffix, which changes with what is for sale.
inline bool is_mixed(const CachedMarketItem& item) { return item.signal.empty(); }

// The signal; empty if the price is old or mixed.
std::string_view advice_of(const CachedMarketItem& item, std::uint64_t now = unix_time_secs());

// Makes the item from an observation. If that has no price, the price is 0.
CachedMarketItem compute_market_item(std::uint32_t id, const ItemObservation& observation);

// All items with a price, sorted by id.
MarketItems compute_market_items(const RealmItems& items);

// Joins a realm's items from the server with those from the player's own scans. For each item, the later
// price is used.
MarketItems merge_local_remote_items(const MarketItems& remote, const MarketItems& local);

// The time of the newest price, if any has one.
std::optional<std::uint64_t> newest_time(const MarketItems& items);

// A fingerprint of everything that an upload of these items would contain.
std::string hash_realm_snapshot(const MarketItems& items);

// Lists of items are sorted by id, so that an item is found quickly. If an id is there twice, the later one
// counts.
void sort_market_items(MarketItems& items);
const CachedMarketItem* find_market_item(const MarketItems& items, std::uint32_t id);

}  // namespace tallowick
