#pragma once

#include <memory>
#include <mutex>

#include "http.h"
#include "item_names.h"
#include "market_cache.h"
#include "remote_market.h"
#include "store.h"
#include "upload_records.h"

namespace tallowick {

// The data that all commands of the market share while the program is running.
struct Market {
    Market(const AppStore& store, HttpClient& http)
        : store(store),
          http(http),
          scans(store.app_data_dir()),
          community(store.app_data_dir(), http),
          names(store, http),
          uploads(store.app_data_dir()) {}

    const AppStore& store;
    HttpClient& http;
    MarketCaches scans;
    RemoteMarkets community;
    ItemNames names;
    MarketUploads uploads;

    // The realm that was shown last, with the prices of both sources.
    struct Merged {
        std::mutex lock;
        std::shared_ptr<const MarketItems> local, remote, items;
    } merged{};
};

}  // namespace tallowick
