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

// Returns the server's chart of an item. If there is none, it is made from the player's own scans. With
// `atOnce`, the server is not asked.
ItemCandleHistory get_item_candles(Market& market, const WowClient& client,
    const std::optional<std::string>& realm, std::uint32_t itemId, std::optional<std::uint32_t> days,
    std::optional<bool> atOnce = {});

}  // namespace tallowick
