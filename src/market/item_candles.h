#pragma once

#include "candles.h"
#include "market.h"

namespace tallowick {

struct ItemCandleHistory {
    std::uint32_t itemId = 0;
    std::string source = "community";  // or "local"
    std::vector<OhlcCandle> candles;
};

constexpr auto describe(Type<ItemCandleHistory>) {
    return record(field<&ItemCandleHistory::itemId>,
        field<&ItemCandleHistory::source>,
        field<&ItemCandleHistory::candles>);
}

// The server's chart of an item; where it has none, what the player's own scans remember. `atOnce` asks no
// server.
ItemCandleHistory get_item_candles(Market& market, const WowClient& client,
    const std::optional<std::string>& realm, std::uint32_t itemId, std::optional<std::uint32_t> days,
    std::optional<bool> atOnce = {});

}  // namespace tallowick
