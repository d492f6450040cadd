/*
 * Gets an item's chart from the server and falls back on prices that are already here. A failed
 * request looks like an empty chart, so get_item_candles then compares the player's scan with the
 * community's entry and draws the one seen last. The `source` of the result starts as "community"
 * and changes only when the player's scan is used.
 */
#include "item_candles.h"

#include <algorithm>

#include "app_config.h"
#include "market_view.h"
#include "realm_key.h"
#include "region.h"
#include "session.h"

namespace tallowick {
namespace {

using namespace std::chrono_literals;

struct ServerItemCandles {
    std::vector<OhlcCandle> candles;
};
constexpr auto describe(Type<ServerItemCandles>) { return record(field<&ServerItemCandles::candles>); }

std::vector<OhlcCandle> ask_server_for_candles(
    Market& market, const RemotePlace& place, std::uint32_t item, std::uint32_t days) {
    if (place.server.empty() || place.realm.empty() || market.community.is_silent()) return {};
    auto query = place.query();
    // Keeps the request between 1 and 365 days. Charts that are made here use the number
    // unchanged.
    query.emplace_back("days", std::to_string(std::clamp(days, 1u, 365u)));
    try {
        const auto answer =
            market.http.send({.url = place.server + "/api/v1/item/" + std::to_string(item) + "/candles",
                .query = std::move(query),
                .headers = {{"User-Agent", "Tallowick/1.0"}},
                .timeLimit = 8s});
        if (!answer.ok()) return {};
        return try_read_json<ServerItemCandles>(answer.body).value_or(ServerItemCandles()).candles;
    } catch (const HttpFailure& failure) {
        // Only a timeout is noted as silence. Other failures just give no candles.
        if (failure.cause == HttpFailure::Cause::timeout) market.community.note_silence();
        return {};
    }
}

}  // namespace

ItemCandleHistory get_item_candles(Market& market, const WowClient& client,
    const std::optional<std::string>& wantedRealm, std::uint32_t itemId, std::optional<std::uint32_t> days,
    std::optional<bool> atOnce) {
    const auto [scans, entry, realms, realm, missing] =
        known_markets(market, client, wantedRealm, {itemId}, atOnce.value_or(false));
    const auto window = days.value_or(30);
    ItemCandleHistory history{itemId};
    if (!atOnce.value_or(false)) {
        // Without an entry for the realm, the place is derived from the client and its realm.
        const RemotePlace place{server_base_url(market.store),
            std::string(text_of(client.flavor)),
            entry ? entry->region : region_of(market.store.read_config(), client),
            entry ? entry->ruleset : realm_ruleset_and_key(client.flavor, realm).ruleset,
            entry ? entry->realm : realm};
        history.candles = ask_server_for_candles(market, place, itemId, window);
        if (!history.candles.empty()) return history;
    }
    const auto local = items_of_realm(scans, realm);
    const auto* own = local ? find_market_item(*local, itemId) : nullptr;
    const auto* others = entry ? find_market_item(entry->items, itemId) : nullptr;
    // An unknown time is less than a known one, and a tie goes to the player's scan, also if both
    // times are unknown.
    if (own && (!others || own->seen >= others->seen)) {
        return {itemId, "local", candles_of(*own, window)};
    }
    // If neither has the item, the result has no candles and still says "community".
    if (others) history.candles = candles_of(*others, window);
    return history;
}

}  // namespace tallowick
