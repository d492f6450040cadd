#include "item_candles.h"

#include <algorithm>

#include "app_config.h"
#include "market_view.h"
#include "realm_key.h"
#include "session.h"

namespace tallowick {
namespace {

using namespace std::chrono_literals;

struct ServerItemCandles {
    std::vector<OhlcCandle> candles;
};
constexpr auto describe(Type<ServerItemCandles>) { return record(field<&ServerItemCandles::candles>); }

std::vector<OhlcCandle> ask_server_for_candles(
    HttpClient& http, const RemotePlace& place, std::uint32_t item, std::uint32_t days) {
    if (place.server.empty() || place.realm.empty()) return {};
    auto query = place.query();
    query.emplace_back("days", std::to_string(std::clamp(days, 1u, 365u)));
    try {
        const auto answer =
            http.send({.url = place.server + "/api/v1/item/" + std::to_string(item) + "/candles",
                .query = std::move(query),
                .headers = {{"User-Agent", "Tallowick/1.0"}},
                .timeLimit = 8s});
        if (!answer.ok()) return {};
        return try_read_json<ServerItemCandles>(answer.body).value_or(ServerItemCandles()).candles;
    } catch (const HttpFailure&) {
        return {};
    }
}

}  // namespace

ItemCandleHistory get_item_candles(Market& market, const WowClient& client,
    const std::optional<std::string>& wantedRealm, std::uint32_t itemId, std::optional<std::uint32_t> days) {
    const auto config = market.store.read_config();
    const auto server = server_base_url(market.store);
    const auto wanted = chosen_realm(config, client, wantedRealm);
    const auto scans = market.scans.load_market_cache(client);
    const auto region = chosen_region(config);
    const auto community =
        market.community.fetch_remote_market({server, client.flavor, region, wanted, {itemId}});

    const bool hasCommunity = community && !community->realms.empty();
    const auto realm = wanted         ? *wanted
                       : scans        ? scans->realms.front()
                       : hasCommunity ? community->realms.front()->realm
                                      : "";
    const auto entry = community ? community->find(realm) : nullptr;
    const RemotePlace place{server,
        std::string(text_of(client.flavor)),
        entry ? entry->region : region,
        entry ? entry->ruleset : realm_ruleset_and_key(client.flavor, realm).ruleset,
        realm};

    const auto window = days.value_or(30);
    ItemCandleHistory history{itemId};
    history.candles = ask_server_for_candles(market.http, place, itemId, window);
    if (!history.candles.empty()) return history;

    const auto local = items_of_realm(scans, realm);
    if (const auto* item = local ? find_market_item(*local, itemId) : nullptr) {
        return {itemId, "local", candles_of(*item, window, scans->mtime)};
    }
    if (const auto* item = entry ? find_market_item(entry->items, itemId) : nullptr) {
        history.candles = candles_of(*item, window, entry->last_updated);
    }
    return history;
}

}  // namespace tallowick
