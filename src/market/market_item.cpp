/*
 * Turns observations of prices into market items with averages, a change in percent and a signal,
 * and turns such items back into observations. Merging uses both ways: stored items become
 * observations, these are joined, and everything is computed again. Lists come out of the
 * computation sorted by id, which the binary search at the end needs. An empty signal means a
 * mixed price throughout, so it has to survive this round trip.
 */
#include "market_item.h"

#include <algorithm>
#include <array>
#include <bit>
#include <span>

#include "digest.h"
#include "rounding.h"
#include "sort.h"
#include "workers.h"

namespace tallowick {
namespace {

constexpr std::size_t meanDays = 30, shortMeanDays = 7, keptDays = 90;
constexpr double cheap = -10, dear = 15;  // a difference in percent
constexpr double absurdTimes = 5;         // times the median price

// Prices that nobody would pay are ignored. Otherwise, one auction for 9,999g would make the item look cheap
// for a month.
std::uint64_t usual_price(std::span<const DayPrice> days) {
    // The array is fixed, so the caller must pass between 1 and 30 days. It is a copy, because
    // nth_element() changes the order.
    std::array<std::uint64_t, meanDays> prices;
    const auto end = std::ranges::transform(days, prices.begin(), &DayPrice::copper).out;
    // With an even number of days, this is the lower one of the two in the middle. For 100, 110,
    // 120 and 9000, the median is 110 and the limit 550, so 9000 is left out and the result is 330
    // / 3 = 110.
    const auto median = prices.begin() + (days.size() - 1) / 2;
    std::nth_element(prices.begin(), median, end);
    const auto most = absurdTimes * static_cast<double>(*median);
    std::uint64_t sum = 0, count = 0;
    for (auto price = prices.begin(); price != end; ++price) {
        if (static_cast<double>(*price) > most) continue;
        sum += *price;
        ++count;
    }
    // The count is at least 1, because the median is never above five times itself.
    return sum / count;
}

// The last days, counted from the newest one. Other accounts and former names of the market can have much
// older days.
template <class Day>
std::span<const Day> newest(const std::vector<Day>& days, std::size_t count) {
    // The days must be in ascending order. If the newest is day 100 and count is 7, day 94 is the
    // first one kept, as 94 + 7 > 100, but 93 + 7 is not. For an empty list this is not called, so
    // back() is not reached.
    const auto isLater = [&](const Day& day) { return day.day + count > days.back().day; };
    return {std::ranges::find_if(days, isLater), days.end()};
}

ItemObservation observation_of(const CachedMarketItem& item) {
    ItemObservation observation{item.price, item.quantity, {}, item.seen, item.reading};
    // The item has no field for this. It is read from the empty signal, which
    // compute_market_item() leaves for mixed prices.
    observation.isMixed = is_mixed(item);
    observation.days.reserve(item.ranges.size());
    // A range has no usual price, so its low price stands in for one. The ranges reach back
    // further than the days with a price, which are added after them.
    for (const auto& [day, low, high] : item.ranges.list()) observation.add_day({day, low, low, high});
    for (const auto& [day, copper] : item.days.list()) observation.add_day({day, copper, copper, copper});
    // If the average is not that of the only day, it comes from the add-on.
    if (observation.days.size() == 1 && item.monthMean != observation.days.front().price)
        observation.means = {item.weekMean, item.monthMean};
    return observation;
}

// The bytes are in little-endian order, because older versions made the fingerprint like that.
template <class Number>
void append(std::string& bytes, Number number) {
    // The number's memory is copied as it is. On a processor with another byte order, the build
    // stops here instead of making different fingerprints.
    static_assert(std::endian::native == std::endian::little);
    bytes.append(reinterpret_cast<const char*>(&number), sizeof number);
}

}  // namespace

void write_list(JsonWriter& writer, std::initializer_list<std::uint64_t> numbers) {
    writer.begin_array();
    for (const auto number : numbers) {
        writer.element();
        writer.whole(number);
    }
    writer.end_array();
}

// The order of the values must be the same here and in write_value(), as the list has no names:
// day 19000 at 250 copper is [19000,250].
void read_value(JsonReader& reader, DayPrice& value) { read_day(reader, value.day, value.copper); }
void read_value(JsonReader& reader, DayRange& value) { read_day(reader, value.day, value.low, value.high); }
void write_value(JsonWriter& writer, const DayPrice& value) { write_list(writer, {value.day, value.copper}); }
void write_value(JsonWriter& writer, const DayRange& value) {
    write_list(writer, {value.day, value.low, value.high});
}

DayRange newest_range(const CachedMarketItem& item) {
    return item.ranges.empty() ? DayRange() : item.ranges.back();
}

bool is_old_price(const CachedMarketItem& item, std::uint64_t now) {
    // A price without a time counts as old, and one that is exactly three days old does not yet.
    // The days are added to the time and not subtracted from now, as unsigned numbers would wrap
    // below zero.
    return !item.seen || *item.seen + 3 * secondsPerDay < now;
}

std::string_view advice_of(const CachedMarketItem& item, std::uint64_t now) {
    // The result points into the item's signal, so the item must outlive it.
    return is_old_price(item, now) ? std::string_view() : item.signal;
}

CachedMarketItem compute_market_item(std::uint32_t id, const ItemObservation& observation) {
    CachedMarketItem item{.id = id,
        .price = observation.current,
        .quantity = observation.quantity,
        .seen = observation.seen,
        .reading = observation.reading};
    // The averages and extremes use 30 days, but the ranges keep 90. Both are counted from the
    // newest day observed and not from today.
    const auto newestDays = newest(observation.days, meanDays),
               rangeDays = newest(observation.days, keptDays);
    std::vector<DayPrice> days(newestDays.size());
    std::vector<DayRange> ranges(rangeDays.size());
    std::ranges::transform(
        newestDays, days.begin(), [](const MarketDay& day) { return DayPrice{day.day, day.price}; });
    std::ranges::transform(
        rangeDays, ranges.begin(), [](const MarketDay& day) { return DayRange{day.day, day.low, day.high}; });
    item.days = days;
    item.ranges = ranges;

    if (days.empty()) {
        // Without any day, the price is its own average. The change is then 0 and the signal
        // "fair", unless the price is mixed.
        item.weekMean = item.monthMean = item.lowest = item.highest = item.price;
    } else {
        // A price of 0 means that there is none now, so the newest day's price is used.
        if (item.price == 0) item.price = days.back().copper;
        // The add-on's averages count only while there is a single day. With more days, they are
        // calculated from these.
        const bool isOnlyDay = days.size() == 1 && observation.means;
        item.monthMean = isOnlyDay ? observation.means->month : usual_price(days);
        item.weekMean = isOnlyDay ? observation.means->week : usual_price(newest(days, shortMeanDays));
        const auto [least, most] = std::ranges::minmax(days, {}, &DayPrice::copper);
        item.lowest = least.copper;
        item.highest = most.copper;
    }
    const double mean = static_cast<double>(item.monthMean);
    // An average of 0 would otherwise be a division by zero. A price of 85 with an average of 100
    // gives -15, so "buy"; 115 gives 15, so "sell". The limits themselves, -10 and 15, belong to
    // "buy" and "sell".
    const double percent = item.monthMean == 0 ? 0 : (static_cast<double>(item.price) - mean) / mean * 100;
    item.change = one_decimal(percent);
    // The signal stays empty here, and is_mixed() relies on that.
    if (observation.isMixed) return item;
    item.signal = percent <= cheap ? "buy" : percent >= dear ? "sell" : "fair";
    return item;
}

MarketItems compute_market_items(const RealmItems& items) {
    std::vector<std::pair<std::uint32_t, const ItemObservation*>> byId;
    byId.reserve(items.size());
    for (const auto& [id, observation] : items) byId.emplace_back(id, &observation);
    std::ranges::sort(byId);

    MarketItems computed(byId.size());
    constexpr std::size_t atOnce = 4096;
    // The division rounds up, so that the rest gets its own part: 10000 items make 3 parts, the
    // last from 8192 to 9999. Each part writes only to its own places in the list, so no lock is
    // needed.
    in_parallel((byId.size() + atOnce - 1) / atOnce, [&](std::size_t part) {
        for (std::size_t i = part * atOnce; i != std::min(byId.size(), (part + 1) * atOnce); ++i) {
            computed[i] = compute_market_item(byId[i].first, *byId[i].second);
        }
    });
    // This must wait until all parts are done, because it moves the items. Their order by id
    // stays.
    std::erase_if(computed, [](const CachedMarketItem& item) { return item.price == 0; });
    return computed;
}

MarketItems merge_local_remote_items(const MarketItems& remote, const MarketItems& local) {
    RealmItems merged;
    merged.reserve(std::max(remote.size(), local.size()));
    for (const auto* items : {&remote, &local}) {
        // Averages and signals cannot be joined themselves, so each item goes back to its days,
        // and the result is computed from the days of both sides.
        for (const auto& item : *items) merge_market_observation(merged, item.id, observation_of(item));
    }
    return compute_market_items(merged);
}

std::optional<std::uint64_t> newest_time(const MarketItems& items) {
    std::optional<std::uint64_t> newest;
    // An empty optional is less than any time, so items without one change nothing.
    for (const auto& item : items) newest = std::max(newest, item.seen);
    return newest;
}

std::string hash_realm_snapshot(const MarketItems& items) {
    std::vector<const CachedMarketItem*> byId;
    for (const auto& item : items) byId.push_back(&item);
    // The fingerprint does not depend on the order of the list, except among items with the same
    // id.
    std::ranges::stable_sort(byId, {}, &CachedMarketItem::id);

    Sha256 digest;
    std::string bytes;
    for (const auto* item : byId) {
        bytes.clear();
        append(bytes, item->id);
        append(bytes, item->price);
        // An unknown quantity gets a number of its own, so that it differs from 0 and still takes
        // four bytes.
        append(bytes, item->quantity.value_or(0xFFFFFFFF));
        const auto ranges = item->ranges.list();
        // The number of ranges comes first, so that the end of one item cannot be taken for the
        // start of the next.
        append(bytes, static_cast<std::uint32_t>(ranges.size()));
        for (const auto& [day, low, high] : ranges) {
            append(bytes, day);
            append(bytes, low);
            append(bytes, high);
        }
        digest.update(bytes);
    }
    return digest.finish_hex();
}

void sort_market_items(MarketItems& items) {
    if (!std::ranges::is_sorted(items, {}, &CachedMarketItem::id)) {
        // A stable sort leaves the later of two equal ids behind the other, where
        // find_market_item() looks for it.
        std::ranges::stable_sort(items, {}, &CachedMarketItem::id);
    }
}

const CachedMarketItem* find_market_item(const MarketItems& items, std::uint32_t id) {
    // This finds the first item with a greater id, so the one before it is the last with this id.
    // In 3, 5, 5, 8, a search for 5 stops at 8 and returns the second 5. If nothing is before it,
    // as in an empty list, there is no match.
    const auto behind = std::ranges::upper_bound(items, id, {}, &CachedMarketItem::id);
    return behind == items.begin() || std::prev(behind)->id != id ? nullptr : &*std::prev(behind);
}

}  // namespace tallowick
