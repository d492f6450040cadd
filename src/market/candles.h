#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "market_item.h"

namespace tallowick {

// One day in an item's price chart.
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

// Dates have the form "2026-12-31" and become days since the beginning of 2020. Earlier dates are counted
// from 1970.
std::optional<std::uint32_t> parse_market_date(std::string_view text);
std::string market_date_text(std::int64_t unixSeconds);

// Adds the server's prices for a day. A price of 0 means that it is not known. Returns false if there are no
// prices.
struct ServerDay {
    std::string day;
    std::uint64_t low = 0, high = 0, price = 0;
};
bool add_server_day(ItemObservation& item, const ServerDay& day);

// Returns nothing if no day has a price.
std::optional<CachedMarketItem> candles_to_market_item(
    std::uint32_t id, const std::vector<OhlcCandle>& candles);

// The last `days` days of an item. If there are none, the price with the day on which it was seen. Empty if
// that is not known either.
std::vector<OhlcCandle> candles_of(const CachedMarketItem& item, std::uint32_t days);

}  // namespace tallowick
