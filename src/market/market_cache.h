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

using LocalMarket = std::shared_ptr<const MarketCacheFile>;  // shared by all who read it

// Reads the add-ons' files once and keeps the result, here and in a file of the folder, until they change.
// What is known of the prices' times lies in a second file, which is saved at once: the market can be made
// again, the times cannot.
class MarketCaches {
public:
    explicit MarketCaches(std::filesystem::path folder) : folder_(std::move(folder)) {}

    // With a digest of the sources, only what was made from just these. Nothing when no item has a price.
    LocalMarket load_market_cache(const WowClient& client, const std::optional<std::string>& digest = {});

    // For whoever wants to know what is traded at all.
    std::set<std::uint32_t> collect_market_item_ids(const WowClient& client);

private:
    struct Kept {
        std::mutex loading;
        LocalMarket market;
        std::future<void> writing;  // of the file, which nobody waits for
    };

    std::filesystem::path folder_;
    std::mutex lock_;
    std::map<std::string, std::shared_ptr<Kept>> byClient_;
};

// The items of a realm in any letter case, sharing the market's memory; nullptr when it has none.
std::shared_ptr<const MarketItems> items_of_realm(const LocalMarket& market, std::string_view realm);

}  // namespace tallowick
