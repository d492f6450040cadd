#pragma once

#include <filesystem>
#include <future>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <set>
#include <string>

#include "clients.h"
#include "market_cache_file.h"

namespace tallowick {

using LocalMarket = std::shared_ptr<const MarketCacheFile>;  // all readers share the same object

// Reads the add-ons' files once. The result is kept in memory and in a file until the add-ons' files change.
// The times of the prices are in a second file. That one is written at once, because the times cannot be
// calculated again.
class MarketCaches {
public:
    explicit MarketCaches(std::filesystem::path folder) : folder_(std::move(folder)) {}

    // Returns the market. With a digest of the sources, only if it was made from exactly these. Returns
    // nothing if no item has a price.
    LocalMarket load_market_cache(const WowClient& client, const std::optional<std::string>& digest = {});

    // The items that are traded at all.
    std::set<std::uint32_t> collect_market_item_ids(const WowClient& client);

private:
    struct Kept {
        std::mutex loading;
        LocalMarket market;
        std::future<void> writing;  // writes the file; nobody has to wait for it
    };

    std::filesystem::path folder_;
    std::mutex lock_;
    std::map<std::string, std::shared_ptr<Kept>> byClient_;
};

// A realm's items. The realm's letter case does not matter. The result shares the market's memory, and is
// nullptr if there is none.
std::shared_ptr<const MarketItems> items_of_realm(const LocalMarket& market, std::string_view realm);

}  // namespace tallowick
