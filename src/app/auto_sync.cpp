#include "auto_sync.h"

#include "background.h"
#include "discovery.h"
#include "loot_awards.h"
#include "market_upload.h"
#include "sync.h"
#include "system.h"

namespace tallowick {

void sync_all_clients(const AppStore& store, HttpClient& http, Market& market, const Events& events) {
    const auto clients = discover_wow_clients(store);
    for (const auto& client : clients) {
        attempt([&] { check_market_auto_sync(market, events, client, std::nullopt); });
        attempt([&] { sync_codex_from_client(store, http, events, client); });
        attempt([&] { sync_loot_awards(store, http, events, client, clients); });
    }
}

void start_auto_sync(const AppStore& store, HttpClient& http, Market& market, const Events& events) {
    using namespace std::chrono_literals;
    repeat(8s, 10min, [&] {
        yield_to_other_programs();
        sync_all_clients(store, http, market, events);
    });
}

}  // namespace tallowick
