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

// One realm's prices as all players together know them.
struct RemoteRealmEntry {
    std::string region;
    std::string ruleset;
    std::string realm;
    std::uint64_t item_count = 0;
    std::uint64_t last_updated = 0;
    bool is_full_dump = false;               // else only what was asked for
    std::vector<std::uint32_t> queried_ids;  // these
    MarketItems items;
};

constexpr auto describe(Type<RemoteRealmEntry>) {
    return record(field<&RemoteRealmEntry::region>,
        field<&RemoteRealmEntry::ruleset>,
        field<&RemoteRealmEntry::realm>,
        field<&RemoteRealmEntry::item_count>,
        field<&RemoteRealmEntry::last_updated>,
        field<&RemoteRealmEntry::is_full_dump>,
        field<&RemoteRealmEntry::queried_ids>(or_default),
        field<&RemoteRealmEntry::items>);
}

using RemoteRealm = std::shared_ptr<const RemoteRealmEntry>;
void read_value(JsonReader& reader, RemoteRealm& realm);
void write_value(JsonWriter& writer, const RemoteRealm& realm);

// The prices of a flavor's realms, those first that matter most to the player.
struct RemoteFlavorCache {
    std::string server_url;
    std::string flavor;
    std::string region;  // whose realms come first; older versions did not note it
    std::vector<std::string> all_realm_names;
    std::vector<RemoteRealm> realms;

    RemoteRealm find(std::string_view realm) const;  // in any letter case; nullptr when there is none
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
    std::string region;  // the others' prices say nothing here; empty where nobody knows it: then all count
    std::string realm;   // perhaps without its faction
    std::vector<std::uint32_t> extraItems;  // beyond the catalogue
    bool atOnce = false;                    // only what is known already
};

// Where the market server files a realm, as it names it itself.
struct RemotePlace {
    std::string server;
    std::string flavor;
    std::string region;
    std::string ruleset;
    std::string realm;

    QueryPairs query() const;
};

struct RemoteRealmSummary;

// The server's market, asked again when it is three minutes old.
class RemoteMarkets {
public:
    RemoteMarkets(std::filesystem::path folder, HttpClient& http) : folder_(std::move(folder)), http_(http) {}

    // What was last known when the server cannot be reached, perhaps nothing.
    RemoteMarket fetch_remote_market(const RemoteQuestion& question);

    // A server that takes questions and does not answer is left alone for a while.
    bool is_silent();
    void note_silence();

private:
    struct Kept {
        SleeplessClock::time_point fetched;
        RemoteMarket market;
        std::set<std::string> empty;  // realms that had nothing when they were asked for, in lower case
    };

    // Nothing for whatever is not the expected answer.
    template <class Body>
    std::optional<Body> ask(std::string url, std::chrono::seconds limit);
    SharedFetch<Kept>& kept_market(const RemoteQuestion& question);
    Kept fetch(const RemoteQuestion& question, std::set<std::string> empty);
    RemoteRealm fetch_realm(const RemoteQuestion& question, const RemoteRealmSummary& summary);
    // Asks for single items where the whole market does not arrive. Without an answer the realm stays as it
    // was last known.
    RemoteRealm fetch_some_items(
        const RemoteQuestion& question, const RemotePlace& place, RemoteRealmEntry entry);
    MarketItems fetch_item_candles_batch(const RemotePlace& place, const std::vector<std::uint32_t>& items);
    RemoteMarket add_missing_items(SharedFetch<Kept>& shared, Kept kept, const RemoteQuestion& question);
    RemoteMarket last_known(const RemoteQuestion& question);
    std::filesystem::path file_of(const RemoteQuestion& question) const;

    std::filesystem::path folder_;
    HttpClient& http_;
    std::mutex lock_;  // of the four below
    SleeplessClock::time_point silentUntil_{};
    std::map<std::string, SharedFetch<Kept>> markets_;
    std::map<std::filesystem::path, RemoteMarket> lastKnown_;  // what the files hold
    std::future<void> writing_;
};

}  // namespace tallowick
