#pragma once

#include <chrono>
#include <cstdint>
#include <filesystem>
#include <future>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "clock.h"
#include "flavor.h"
#include "http.h"
#include "market_item.h"
#include "shared_fetch.h"

namespace tallowick {

// One realm's prices from all players.
struct RemoteRealmEntry {
    std::string region;
    std::string ruleset;
    std::string realm;
    std::uint64_t item_count = 0;
    std::uint64_t last_updated = 0;
    // When the server was asked for the whole realm; 0 if the last answer had single items. Older versions
    // did not store it, and gave the prices other times.
    std::optional<std::uint64_t> asked_at;
    // The realm is complete; otherwise it only has the requested items.
    bool is_full_dump = false;
    std::vector<std::uint32_t> queried_ids;  // the ids of the requested items
    MarketItems items;
};

constexpr auto describe(Type<RemoteRealmEntry>) {
    return record(field<&RemoteRealmEntry::region>,
        field<&RemoteRealmEntry::ruleset>,
        field<&RemoteRealmEntry::realm>,
        field<&RemoteRealmEntry::item_count>,
        field<&RemoteRealmEntry::last_updated>,
        field<&RemoteRealmEntry::asked_at>(left_out),
        field<&RemoteRealmEntry::is_full_dump>,
        field<&RemoteRealmEntry::queried_ids>(or_default),
        field<&RemoteRealmEntry::items>);
}

using RemoteRealm = std::shared_ptr<const RemoteRealmEntry>;
void read_value(JsonReader& reader, RemoteRealm& realm);
void write_value(JsonWriter& writer, const RemoteRealm& realm);

// The prices of a flavor's realms. The most important realms for the player come first.
struct RemoteFlavorCache {
    std::string server_url;
    std::string flavor;
    std::string region;  // the region whose realms come first; older versions did not store it
    std::vector<std::string> all_realm_names;
    std::vector<RemoteRealm> realms;

    RemoteRealm find(std::string_view realm) const;  // letter case does not matter; nullptr if there is none
};

constexpr auto describe(Type<RemoteFlavorCache>) {
    return record(field<&RemoteFlavorCache::server_url>,
        field<&RemoteFlavorCache::flavor>,
        field<&RemoteFlavorCache::region>(or_default),
        field<&RemoteFlavorCache::all_realm_names>,
        field<&RemoteFlavorCache::realms>);
}

using RemoteMarket = std::shared_ptr<const RemoteFlavorCache>;

struct RemoteQuestion {
    std::string server;  // without a slash at its end
    Flavor flavor = Flavor::unknown;
    // Only realms of this region are used; if it is empty, the region is not known and all are.
    std::string region;
    std::string realm;                      // the faction may be missing
    std::vector<std::uint32_t> extraItems;  // items that are not in the catalogue
    bool atOnce = false;                    // use only prices that are already known
};

// The name under which the market server stores a realm.
struct RemotePlace {
    std::string server;
    std::string flavor;
    std::string region;
    std::string ruleset;
    std::string realm;

    QueryPairs query() const;
};

struct RemoteRealmSummary;

// The server's market. It is loaded again after three minutes.
class RemoteMarkets {
public:
    RemoteMarkets(std::filesystem::path folder, HttpClient& http) : folder_(std::move(folder)), http_(http) {}

    // If the server cannot be reached, the last known market, which may be empty.
    RemoteMarket fetch_remote_market(const RemoteQuestion& question);

    // If the server accepts requests but does not answer, it is not asked again for a while.
    bool is_silent();
    void note_silence();

private:
    struct Kept {
        SleeplessClock::time_point fetched;
        RemoteMarket market;
        std::set<std::string> empty;  // realms for which the server had no prices, in lower case
    };

    // Returns nothing if the answer does not have the expected form.
    template <class Body>
    std::optional<Body> ask(std::string url, std::chrono::seconds limit);
    SharedFetch<Kept>& kept_market(const RemoteQuestion& question);
    Kept fetch(const RemoteQuestion& question, std::set<std::string> empty);
    RemoteRealm fetch_realm(const RemoteQuestion& question, const RemoteRealmSummary& summary);
    // If the whole market cannot be loaded, asks for single items. If there is no answer to that either, the
    // realm's last known prices stay.
    RemoteRealm fetch_some_items(
        const RemoteQuestion& question, const RemotePlace& place, RemoteRealmEntry entry);
    MarketItems fetch_item_candles_batch(const RemotePlace& place, const std::vector<std::uint32_t>& items);
    RemoteMarket add_missing_items(SharedFetch<Kept>& shared, Kept kept, const RemoteQuestion& question);
    RemoteMarket last_known(const RemoteQuestion& question);
    std::filesystem::path file_of(const RemoteQuestion& question) const;

    std::filesystem::path folder_;
    HttpClient& http_;
    std::mutex lock_;  // guards the four members below
    SleeplessClock::time_point silentUntil_{};
    std::map<std::string, SharedFetch<Kept>> markets_;
    std::map<std::filesystem::path, RemoteMarket> lastKnown_;  // the content of the files
    std::future<void> writing_;
};

}  // namespace tallowick
