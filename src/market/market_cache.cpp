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
#include "logout_files.h"
#include "numbered_markets.h"
#include "played_market.h"
#include "price_times.h"
#include "sort.h"
#include "text.h"
#include "write_later.h"

namespace tallowick {
namespace {

constexpr std::string_view beginningOfName = "market-cache-";

// Client ids are paths: one client has one file in whatever letter case it is found.
fs::path file_name(const WowClient& client, std::string_view what = {}) {
    return std::string(beginningOfName) + fnv1a_hex(ascii_lower(client.id)) + std::string(what) + ".json";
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
        // If the clock was ahead when the files were read, their prices need new times.
        const bool isTimed = market.read_at != 0 && market.read_at <= unix_time_secs();
        return isTimed && market.source_path == path && market.mtime == newest && market.file_size == size &&
               (!digest || (!market.source_sha256.empty() && market.source_sha256 == *digest));
    }

    std::string path;
    std::uint64_t newest = 0, size = 0;
};

RealmMap read_prices(
    const AuctionSourceFile& source, const std::string& text, const std::vector<std::string>& folders) {
    RealmMap realms;
    const auto written = std::min(source.mtime, unix_time_secs());  // the clock may have been ahead
    const AuctioneerFile file{text, written, folders};
    switch (source.kind) {
        case AuctionSourceKind::Auctionator:
            read_auctionator_file(text, realms);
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

// Thrown while the game writes a file, if it has kept no older one beside it.
struct GameIsWriting {};

// Reads files one by one: each price has its time before it meets those of others.
class SourceReader {
public:
    SourceReader(const WowClient& client, PriceTimes& times)
        : folders_(list_wtf_realm_characters(client)), times_(times) {}

    RealmMap read(const AuctionSourceFile& source) {
        auto& known = times_.files[to_utf8(source.path.native())];
        const auto text = read_saved_variables(source.path);
        isWhole_ = isWhole_ && text;
        // The program may have missed several logouts. The file that the game has replaced tells what was
        // known before the last one.
        auto replaced = file_before(source);
        const bool isMissed = replaced && source.mtime != known.written && replaced->mtime != known.written;
        if (!text && !replaced) throw GameIsWriting();
        if (!text || isMissed) {
            replaced->mtime = std::min(replaced->mtime, source.mtime);
            auto before = read_dated(*replaced, read_file(replaced->path).value_or(""), known);
            if (!text) return before;
        }
        return read_dated(source, *text, known);
    }

    bool is_whole() const { return isWhole_; }  // else the game was writing one of the files

private:
    RealmMap read_dated(const AuctionSourceFile& source, const std::string& text, KnownPrices& known) const {
        auto realms = read_prices(source, text, folders_);
        date_prices(realms, source.mtime, times_.reading, known);
        return realms;
    }

    const std::vector<std::string> folders_;
    PriceTimes& times_;
    bool isWhole_ = true;
};

PriceTimes read_times(
    const fs::path& file, const LocalMarket& market, const std::vector<AuctionSourceFile>& sources) {
    if (auto times = try_read_json<PriceTimes>(read_file(file).value_or(""))) return std::move(*times);
    PriceTimes times;
    if (!market) return times;
    const auto known = prices_in_market(market->by_realm, market->mtime);
    for (const auto& source : sources) times.files.emplace(to_utf8(source.path.native()), known);
    return times;
}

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
    const Signature& signature, const std::optional<std::string>& digest, PriceTimes& times) {
    auto hashed = digest ? std::future<std::optional<std::string>>()
                         : std::async(std::launch::async, [&] { return hash_market_sources(sources); });
    auto market = std::make_shared<MarketCacheFile>();
    market->read_at = unix_time_secs();
    times.begin_reading(market->read_at);
    market->reading = times.reading;
    RealmMap realms;
    SourceReader reader(client, times);
    for (const auto& source : sources) add_realms(realms, reader.read(source));

    market->guessed = name_numbered_markets(realms, played_markets(client), client.flavor);
    for (const auto& [realm, observations] : realms) {
        auto items = compute_market_items(observations);
        if (!items.empty()) market->by_realm.emplace(realm, std::move(items));
    }
    market->source_path = signature.path;
    market->source_sha256 = digest ? *digest : hashed.get().value_or("");
    market->mtime = signature.newest;
    market->file_size = signature.size;
    market->realms = realms_in_order(market->by_realm);
    if (!reader.is_whole()) {  // the files are read again at the next look
        market->read_at = 0;
        market->source_sha256.clear();
    }
    return market->by_realm.empty() ? nullptr : market;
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
    try {
        const ReturnsFreeMemory afterwards;
        const auto timesFile = folder_ / file_name(client, "-times");
        auto times = read_times(timesFile, kept->market, sources);
        const auto market = read_sources(client, sources, signature, digest, times);
        if (!market) return nullptr;
        remove_forgotten_markets(folder_);
        // The times are saved at once: unlike the market, they cannot be made again from the add-ons' files.
        std::error_code ignored;
        fs::create_directories(folder_, ignored);
        replace_file(timesFile, write_json(times));
        kept->writing = write_later(file, market, std::move(kept->writing));
        return kept->market = market;
    } catch (const GameIsWriting&) {
        return kept->market;
    }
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
