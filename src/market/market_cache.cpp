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

// Client ids are paths. The same client may be found in another letter case, but must always use the same
// file.
fs::path file_name(const WowClient& client, std::string_view what = {}) {
    return std::string(beginningOfName) + fnv1a_hex(ascii_lower(client.id)) + std::string(what) + ".json";
}

// If the player has moved the game, the old client's files are not needed any more and can have a hundred
// megabytes. They are deleted after this time, when no price in them is useful.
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

// Whether a stored market can still be used.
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
        // If the clock was ahead when the files were read, the times of the prices must be calculated again.
        const bool isTimed = market.read_at != 0 && market.read_at <= unix_time_secs();
        return isTimed && market.rules == marketRules && market.source_path == path &&
               market.mtime == newest && market.file_size == size &&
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

// Thrown if the game is writing a file and there is no older copy beside it.
struct GameIsWriting {};

// Reads one file after another. The prices of each file get their times before they are joined with those of
// others.
class SourceReader {
public:
    SourceReader(const WowClient& client, PriceTimes& times)
        : folders_(list_wtf_realm_characters(client)), times_(times) {}

    RealmMap read(const AuctionSourceFile& source) {
        auto& known = times_.files[to_utf8(source.path.native())];
        const auto text = read_saved_variables(source.path);
        isWhole_ = isWhole_ && text;
        // The program may not have been running at several logouts. The copy that the game keeps tells which
        // prices were there before the last one.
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

    bool is_whole() const { return isWhole_; }  // otherwise the game was writing one of the files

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

// The largest realms come first. If two are equal, the one with the newer prices does.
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
    market->rules = marketRules;
    RealmMap realms;
    SourceReader reader(client, times);
    for (const auto& source : sources) add_realms(realms, reader.read(source));

    join_spellings(realms, client.flavor);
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
    if (!reader.is_whole()) {  // the files are then read again next time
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
    // If several callers need the files at the same time, the files are read once and all get the same
    // result.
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
        // The times are saved at once, because they cannot be calculated again from the add-ons' files. The
        // market can.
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
