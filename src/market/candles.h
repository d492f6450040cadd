#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "market_item.h"

namespace tallowick {

// One day of an item as charts draw it.
struct OhlcCandle {
    std::string day;
    std::uint64_t open = 0, high = 0, low = 0, close = 0;
    std::optional<std::uint32_t> qty;
    std::uint32_t samples = 0;
};

constexpr auto describe(Type<OhlcCandle>) {
    return record(field<&OhlcCandle::day>,
        field<&OhlcCandle::open>,
        field<&OhlcCandle::high>,
        field<&OhlcCandle::low>,
        field<&OhlcCandle::close>,
        field<&OhlcCandle::qty>,
        field<&OhlcCandle::samples>);
}

// Dates are "2026-12-31". Those before 2020 are counted from 1970.
std::optional<std::uint32_t> parse_market_date(std::string_view text);
std::string market_date_text(std::int64_t unixSeconds);

// Adds what the server says of a day; a price of 0 is not known. False when it says nothing.
struct ServerDay {
    std::string day;
    std::uint64_t low = 0, high = 0, price = 0;
};
bool add_server_day(ItemObservation& item, const ServerDay& day);

// Nothing when no day has a price.
std::optional<CachedMarketItem> candles_to_market_item(
    std::uint32_t id, const std::vector<OhlcCandle>& candles);

// The last `days` days that an item remembers. `time` stands for the only one when it remembers none.
std::vector<OhlcCandle> candles_of(const CachedMarketItem& item, std::uint32_t days, std::uint64_t time);

}  // namespace tallowick
