#include "market_cache.h"

#include <algorithm>
#include <chrono>
#include <span>

#include "auction_files.h"
#include "auctionator.h"
#include "auctioneer.h"
#include "clock.h"
#include "digest.h"
#include "files.h"
#include "large_pages.h"
#include "numbered_markets.h"
#include "played_market.h"
#include "sort.h"
#include "text.h"
#include "write_later.h"

namespace tallowick {
namespace {

constexpr std::string_view beginningOfName = "market-cache-";

// Client ids are paths: one client has one file in whatever letter case it is found.
fs::path file_name(const WowClient& client) {
    return std::string(beginningOfName) + fnv1a_hex(ascii_lower(client.id)) + ".json";
}

// Players move their game, and what was kept of the former place has up to a hundred megabytes. After so long
// no price in it counts.
void remove_forgotten_markets(const fs::path& folder) {
    constexpr std::chrono::hours longest(90 * 24);
    const auto now = fs::file_time_type::clock::now();
    for (const auto& file : entries_of(folder)) {
        if (!file.path().filename().native().starts_with(beginningOfName)) continue;
        std::error_code error;
        const auto written = fs::last_write_time(file, error);
        if (!error && now - written > longest) fs::remove(file, error);
    }
}

// Tells whether a kept market still holds.
struct Signature {
    explicit Signature(const std::vector<AuctionSourceFile>& sources) {
        for (const auto& source : sources) {
            if (!path.empty()) path += '|';
            path += to_utf8(source.path.native()) + ":" + std::to_string(source.mtime) + ":" +
                    std::to_string(source.size);
            newest = std::max(newest, source.mtime);
            size += source.size;
        }
    }
    bool fits(const MarketCacheFile& market, const std::optional<std::string>& digest) const {
        return market.has_times && market.source_path == path && market.mtime == newest &&
               market.file_size == size &&
               (!digest || (!market.source_sha256.empty() && market.source_sha256 == *digest));
    }

    std::string path;
    std::uint64_t newest = 0, size = 0;
};

RealmMap read_source(const AuctionSourceFile& source, const std::vector<std::string>& folders) {
    RealmMap realms;
    const auto text = read_file(source.path);
    if (!text) return realms;
    // The clock may have been ahead when the game wrote the file.
    const auto written = std::min(source.mtime, unix_time_secs());
    const AuctioneerFile file{*text, written, folders};
    switch (source.kind) {
        case AuctionSourceKind::Auctionator:
            read_auctionator_file(*text, realms);
            date_auctionator_prices(realms, written);
            break;
        case AuctionSourceKind::AucStatSimple:
            read_auc_stat_simple_file(file, realms);
            break;
        case AuctionSourceKind::AucStatStdDev:
            read_auc_stat_stddev_file(file, realms);
            break;
        case AuctionSourceKind::AuctioneerOverTime:
            read_stats_over_time_file(file, realms);
            break;
    }
    return realms;
}

// What the market before tells of a realm's times. Only the first file after a scan has its time: the game
// writes the same prices again at each logout, that evening and weeks afterwards. What is new was seen since
// the files before, also by somebody who scans in the evening and logs out after midnight.
class KnownTimes {
public:
    KnownTimes(const MarketCacheFile& before, const std::string& realm, const RealmItems& observed)
        : written_(before.mtime), observed_(observed) {
        if (const auto known = before.by_realm.find(realm); known != before.by_realm.end())
            known_ = known->second;
    }

    // The items are asked for in their order.
    std::optional<std::uint64_t> time_of(const CachedMarketItem& item) {
        while (!known_.empty() && known_.front().id < item.id) known_ = known_.subspan(1);
        const bool isKnown = !known_.empty() && known_.front().id == item.id;
        const auto* before = isKnown ? &known_.front() : nullptr;
        const auto last = last_day(&item), lastBefore = last_day(before);
        if (!item.seen || last.day < lastBefore.day || (before && before->seen > now_)) return item.seen;
        const bool isSameDay = before && last.day == lastBefore.day;
        const bool isUnchanged = isSameDay && last == lastBefore && item.price == before->price &&
                                 item.quantity == before->quantity;
        if (isUnchanged) return before->seen ? before->seen : item.seen;
        const auto until = observed_.at(item.id).seenUntil;
        const auto seen = written_ < until ? until : *item.seen;
        return isSameDay ? std::max(before->seen, std::optional(seen)) : seen;
    }

private:
    static DayRange last_day(const CachedMarketItem* item) {
        return item && !item->ranges.empty() ? item->ranges.back() : DayRange();
    }

    std::uint64_t written_, now_ = unix_time_secs();
    const RealmItems& observed_;
    std::span<const CachedMarketItem> known_;
};

std::uint32_t newest_day(const MarketItems& items) {
    std::uint32_t newest = 0;
    for (const auto& item : items)
        newest = item.days.empty() ? newest : std::max(newest, item.days.back().day);
    return newest;
}

// The largest realms first; of equal ones that with the newest prices.
std::vector<std::string> realms_in_order(const std::map<std::string, MarketItems>& byRealm) {
    std::vector<std::string> realms;
    for (const auto& [realm, items] : byRealm) realms.push_back(realm);
    sort_by(realms, [&](const std::string& realm) {
        const auto& items = byRealm.at(realm);
        return std::pair(~items.size(), ~newest_day(items));
    });
    return realms;
}

LocalMarket read_sources(const WowClient& client, const std::vector<AuctionSourceFile>& sources,
    const Signature& signature, const std::optional<std::string>& digest, const MarketCacheFile* before) {
    const ReturnsFreeMemory afterwards;
    auto hashed = digest ? std::future<std::optional<std::string>>()
                         : std::async(std::launch::async, [&] { return hash_market_sources(sources); });
    RealmMap realms;
    const auto folders = list_wtf_realm_characters(client);
    for (const auto& source : sources) add_realms(realms, read_source(source, folders));

    auto market = std::make_shared<MarketCacheFile>();
    market->guessed = name_numbered_markets(realms, played_markets(client), client.flavor);
    for (const auto& [realm, observations] : realms) {
        auto items = compute_market_items(observations);
        if (items.empty()) continue;
        if (before) {
            KnownTimes known(*before, realm, observations);
            for (auto& item : items) item.seen = known.time_of(item);
        }
        market->by_realm.emplace(realm, std::move(items));
    }
    market->source_path = signature.path;
    market->source_sha256 = digest ? *digest : hashed.get().value_or("");
    market->mtime = signature.newest;
    market->file_size = signature.size;
    market->has_times = true;
    market->realms = realms_in_order(market->by_realm);
    return market->by_realm.empty() ? nullptr : market;
}

// On the first start no market was kept, but the game has kept the files that it replaced last.
LocalMarket read_market_before(const WowClient& client, const std::vector<AuctionSourceFile>& sources) {
    const auto files = files_before(sources);
    return files.empty() ? nullptr : read_sources(client, files, Signature(files), "", nullptr);
}

}  // namespace

LocalMarket MarketCaches::load_market_cache(
    const WowClient& client, const std::optional<std::string>& digest) {
    const auto sources = find_auction_addon_files(client);
    if (sources.empty()) return nullptr;
    const Signature signature(sources);

    std::shared_ptr<Kept> kept;
    {
        const std::lock_guard guard(lock_);
        auto& place = byClient_[client.id];
        if (!place) place = std::make_shared<Kept>();
        kept = place;
    }
    // Those who ask while the files are read wait for the same result.
    const std::lock_guard guard(kept->loading);
    const auto file = folder_ / file_name(client);
    if (!kept->market) {
        if (auto read = read_market_cache_file(read_file(file).value_or("")))
            kept->market = std::make_shared<const MarketCacheFile>(std::move(*read));
    }
    if (kept->market && signature.fits(*kept->market, digest)) return kept->market;
    const auto before = kept->market ? kept->market : read_market_before(client, sources);
    const auto market = read_sources(client, sources, signature, digest, before.get());
    if (!market) return nullptr;
    remove_forgotten_markets(folder_);
    kept->writing = write_later(file, market, std::move(kept->writing));
    return kept->market = market;
}

std::set<std::uint32_t> MarketCaches::collect_market_item_ids(const WowClient& client) {
    std::set<std::uint32_t> ids;
    const auto market = load_market_cache(client);
    if (!market) return ids;
    for (const auto& [realm, items] : market->by_realm) {
        for (const auto& item : items) ids.insert(item.id);
    }
    ids.erase(0);
    return ids;
}

std::shared_ptr<const MarketItems> items_of_realm(const LocalMarket& market, std::string_view realm) {
    if (!market) return nullptr;
    for (const auto& [name, items] : market->by_realm) {
        if (equal_ignoring_case(name, realm)) return {market, &items};
    }
    return nullptr;
}

}  // namespace tallowick
