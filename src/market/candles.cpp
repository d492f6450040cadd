/*
 * Turns price charts into market items and market items back into charts. On the way in,
 * add_server_day fills in missing prices before compute_market_item gets the collected days. On
 * the way out, candles_of rebuilds candles from stored lows and highs and puts the current price
 * on the last one. parse_market_date and date_of_day have to agree on which days are counted from
 * 2020 and which from 1970.
 */
#include "candles.h"

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <numeric>
#include <span>

#include "calendar.h"
#include "text.h"

namespace tallowick {
namespace {

constexpr std::int64_t largestNumber = 1'000'000;  // the largest number in a date

std::optional<std::int64_t> parse_signed(std::string_view digits) {
    const bool negative = digits.starts_with('-');
    const auto number = parse_whole<std::uint64_t>(digits.substr(negative));
    if (!number || *number > static_cast<std::uint64_t>(largestNumber)) return std::nullopt;
    return negative ? -static_cast<std::int64_t>(*number) : static_cast<std::int64_t>(*number);
}

std::string date_of_day(std::uint32_t day) {
    // Smaller numbers count from 2020 and reach into 2061; from this one on, they count from 1970.
    // So 366 is 2021-01-01 and 18000 is 2019-04-14.
    constexpr std::uint32_t firstFrom1970 = 15001;
    const auto epoch = day < firstFrom1970 ? marketEpoch : 0;
    return market_date_text(day * secondsPerDay + epoch);
}

}  // namespace

std::optional<std::uint32_t> parse_market_date(std::string_view text) {
    const auto parts = split(text, '-');
    if (parts.size() != 3) return std::nullopt;
    const auto year = parse_signed(parts[0]), month = parse_signed(parts[1]), day = parse_signed(parts[2]);
    if (!year || !month || !day) return std::nullopt;
    const auto since1970 = days_from_civil(*year, *month, *day);
    const auto since2020 = since1970 - static_cast<std::int64_t>(marketEpoch / secondsPerDay);
    // "2020-01-02" gives 1 and "2019-12-31" gives 18261. Dates before 1970 give 1.
    return static_cast<std::uint32_t>(since2020 >= 0 ? since2020 : std::max<std::int64_t>(since1970, 1));
}

std::string market_date_text(std::int64_t unixSeconds) {
    using namespace std::chrono;
    const year_month_day date(floor<days>(sys_seconds(seconds(unixSeconds))));
    char text[32];
    std::snprintf(
        text, sizeof text, "%04d-%02u-%02u", int(date.year()), unsigned(date.month()), unsigned(date.day()));
    return text;
}

bool add_server_day(ItemObservation& item, const ServerDay& seen) {
    const auto day = parse_market_date(seen.day);
    // With a low of 80, a high of 120 and no price, 120 is the price. A missing low becomes the
    // price.
    const auto price = seen.price ? seen.price : std::max(seen.low, seen.high);
    if (!day || price == 0) return false;
    const auto low = seen.low ? seen.low : price;
    item.add_day({*day, price, low, std::max({seen.high, low, price})});
    return true;
}

std::optional<CachedMarketItem> candles_to_market_item(
    std::uint32_t id, const std::vector<OhlcCandle>& candles) {
    ItemObservation item;
    for (const auto& candle : candles) {
        if (!add_server_day(item, {candle.day, candle.low, candle.high, candle.close})) continue;
        // The last candle with a price sets the current one, so the candles must be ordered from
        // old to new. The quantity may come from an earlier candle.
        item.current = candle.close ? candle.close : std::max(candle.low, candle.high);
        if (candle.qty) item.quantity = candle.qty;
    }
    if (!item.has_price()) return std::nullopt;
    return compute_market_item(id, item);
}

std::vector<OhlcCandle> candles_of(const CachedMarketItem& item, std::uint32_t days) {
    auto known = item.ranges.list();
    if (known.empty()) {
        for (const auto& [day, copper] : item.days.list()) known.push_back({day, copper, copper});
    }
    std::vector<OhlcCandle> candles;
    for (const auto& [day, low, high] : std::span(known).last(std::min<std::size_t>(days, known.size()))) {
        const auto least = low ? low : high, most = std::max(least, high);
        // Ranges have no closing price, so the middle is used: 80 and 120 give 100. With the lower
        // one first, a half is rounded down.
        const auto close =
            low && high ? std::midpoint(std::min(low, high), std::max(low, high)) : std::max(low, high);
        // Opens at the previous close, moved into the day's range: 100 becomes 110 if the day has
        // 110 to 130.
        const auto open = candles.empty() ? least : std::clamp(candles.back().close, least, most);
        candles.push_back({date_of_day(day), open, most, least, close, std::nullopt, 1});
    }
    if (item.price == 0) return candles;
    if (candles.empty()) {
        if (!item.seen) return candles;
        const auto day = date_of_day(LocalDays().day_of(*item.seen));
        return {{day, item.price, item.price, item.price, item.price, item.quantity, 1}};
    }
    auto& last = candles.back();
    // The current price replaces the estimated close and widens the day's range if it lies
    // outside.
    last.close = item.price;
    last.high = std::max(last.high, item.price);
    last.low = std::min(last.low, item.price);
    last.qty = item.quantity;
    return candles;
}

}  // namespace tallowick
