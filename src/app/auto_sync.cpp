#include "auto_sync.h"

#include <chrono>
#include <thread>

#include "discovery.h"
#include "loot_awards.h"
#include "sync.h"
#include "system.h"

namespace tallowick {
namespace {

void attempt(const std::function<void()>& step) {
    try {
        step();
    } catch (const std::exception&) {
        // Nobody waits for it; the command tells the player who asks.
    }
}

}  // namespace

void sync_all_clients(const AppStore& store, HttpClient& http, const Events& events) {
    const auto clients = discover_wow_clients(store);
    for (const auto& client : clients) {
        attempt([&] { sync_codex_from_client(store, http, events, client); });
        attempt([&] { sync_loot_awards(store, http, events, client, clients); });
    }
}

void auto_sync_task(const AppStore& store, HttpClient& http, const Events& events) {
    using namespace std::chrono_literals;
    yield_to_other_programs();
    std::this_thread::sleep_for(8s);
    for (;; std::this_thread::sleep_for(10min)) attempt([&] { sync_all_clients(store, http, events); });
}

}  // namespace tallowick
