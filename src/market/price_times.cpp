#include "price_times.h"

#include <algorithm>

#include "clock.h"

namespace tallowick {
namespace {

// A mark for the prices and the quantity of an item. It only changes when the add-on sees the item again.
std::uint32_t mark_of(std::uint64_t price, std::optional<std::uint32_t> quantity, const DayRange& last) {
    std::uint64_t mark = 0;
    for (const std::uint64_t number :
        {price, std::uint64_t(quantity.value_or(~0u)), std::uint64_t(last.day), last.low, last.high}) {
        mark = (mark ^ number) * 0x9E3779B97F4A7C15;
        mark ^= mark >> 32;
    }
    return static_cast<std::uint32_t>(mark);
}

std::uint32_t mark_of(const ItemObservation& item) {
    const auto last = item.days.empty() ? MarketDay() : item.days.back();
    const auto quantity = item.isLowestOfDay ? std::nullopt : item.quantity;
    return mark_of(item.current, quantity, {last.day, last.low, last.high});
}

// A clock that was ahead leaves days in the file that are still in the future, with the number of pieces of
// that time.
void forget_future_days(ItemObservation& item, std::uint32_t tomorrow) {
    const auto isFuture = [&](const MarketDay& day) { return day.day > tomorrow; };
    if (std::erase_if(item.days, isFuture) > 0) item.quantity.reset();
}

// A new price gets the latest possible time. A price that may have been in the file for a long time gets the
// earliest.
std::uint64_t time_within(const TimeSpan& span, std::uint64_t written, bool isNews) {
    if (written < span.until) return written;
    return isNews ? span.until - 1 : span.from;
}

}  // namespace

void read_value(JsonReader& reader, std::unordered_map<std::uint32_t, KnownPrice>& prices) {
    reader.begin_array("a sequence");
    while (reader.next_element()) {
        std::uint32_t item = 0;
        KnownPrice price;
        read_day(reader, item, price.mark, price.seen, price.reading);
        prices.emplace(item, price);
    }
}

void write_value(JsonWriter& writer, const std::unordered_map<std::uint32_t, KnownPrice>& prices) {
    writer.begin_array();
    for (const auto& [item, price] : prices) {
        writer.element();
        write_list(writer, {item, price.mark, price.seen, price.reading});
    }
    writer.end_array();
}

KnownPrices prices_in_market(const std::map<std::string, MarketItems>& byRealm, std::uint64_t written) {
    KnownPrices known{written};
    for (const auto& [realm, items] : byRealm) {
        for (const auto& item : items) {
            const auto mark = mark_of(item.price, item.quantity, newest_range(item));
            if (item.seen)
                known.realms[realm].emplace(item.id, KnownPrice{mark, *item.seen, item.reading.value_or(0)});
        }
    }
    return known;
}

void PriceTimes::begin_reading(std::uint64_t now) {
    reading = std::max(reading + 1, now);  // increases, even if the file with the last number was lost
    for (auto& [file, known] : files) {
        for (auto& [realm, prices] : known.realms) {
            for (auto& [item, price] : prices) {
                price.seen = std::min(price.seen, now);
                if (price.reading == 0) price.reading = reading;  // older versions did not count the readings
            }
        }
    }
}

void date_prices(RealmMap& realms, std::uint64_t written, std::uint64_t reading, KnownPrices& known) {
    const auto now = unix_time_secs(), latest = std::min(written, now);  // the clock may have been ahead
    const auto tomorrow = market_day(now) + 1;
    const bool isFirst = known.written == 0;
    const auto before = known.written > now ? 0 : known.written;  // a time in the future is ignored
    for (auto& [realm, items] : realms) {
        auto& prices = known.realms[realm];
        for (auto& [id, item] : items) {
            if (item.within) {
                auto& price = prices[id];
                const auto mark = mark_of(item);
                const bool isNews = !isFirst && before < item.within->until;
                if (price.mark != mark) price = {mark, time_within(*item.within, latest, isNews), reading};
                item.seen = price.seen;
                item.reading = price.reading;
            }
            forget_future_days(item, tomorrow);
        }
    }
    known.written = written;
}

}  // namespace tallowick
