/*
 * Sends the prices of local auction scans to the server and keeps notes of what has arrived. Both
 * ways in, the manual sync and the automatic upload, build a Sender, load the scans, put the
 * realms in order and hand each one to send_realm. That groups the prices by time, posts one
 * request per group and writes its progress into a ClientUploadRecord. The record is a working
 * copy, so nothing lasts until market.uploads.keep stores it. Both functions hold
 * market.uploads.lock from reading the record to storing it.
 */
#include "market_upload.h"

#include <algorithm>
#include <future>
#include <map>

#include "app_config.h"
#include "auction_files.h"
#include "clock.h"
#include "gzip.h"
#include "market_view.h"
#include "realm_key.h"
#include "region.h"
#include "service_answer.h"
#include "session.h"
#include "system.h"
#include "text.h"

namespace tallowick {
namespace {

using namespace std::chrono_literals;

const ServiceWording uploading{
    .unreachable = "Could not connect to Tallowick Cloud. Please check your internet connection.",
    .refused = "Tallowick Cloud could not accept the upload right now (status {}).",
    .invalid = "Received an invalid response from Tallowick Cloud."};

// The gzip level with the least work: packing is quick, and the body gets somewhat larger for it.
constexpr int fastestLevel = 1;

// post_market_upload fills this by position, so a new or moved field must be matched in the braces
// there.
struct MarketUploadItem {
    std::uint32_t itemId = 0;
    std::uint64_t currentCopper = 0;
    std::optional<std::uint32_t> availableQty;
    std::vector<DayRange> history;
};

constexpr auto describe(Type<MarketUploadItem>) {
    return record(field<&MarketUploadItem::itemId>,
        field<&MarketUploadItem::currentCopper>,
        field<&MarketUploadItem::availableQty>,
        field<&MarketUploadItem::history>);
}

// This is also filled by position. Several neighbours are strings, so the compiler would not
// notice if two of them changed places.
struct MarketUploadPayload {
    std::string flavor;
    std::string region;
    std::string ruleset;
    std::string realm;
    std::optional<std::string> uploader;
    std::uint64_t scannedAt = 0;
    std::vector<MarketUploadItem> items;
};

constexpr auto describe(Type<MarketUploadPayload>) {
    return record(field<&MarketUploadPayload::flavor>,
        field<&MarketUploadPayload::region>,
        field<&MarketUploadPayload::ruleset>,
        field<&MarketUploadPayload::realm>,
        field<&MarketUploadPayload::uploader>(left_out),
        field<&MarketUploadPayload::scannedAt>,
        field<&MarketUploadPayload::items>);
}

// The player's session and the server's address.
struct Sender {
    // Without a session the constructor stops early: the token stays empty and there is no
    // battletag. A battletag of blanks counts as none.
    Sender(const AppConfig& config, const WowClient& client) : server(server_base_url(config)) {
        region = region_of(config, client);
        const auto session = current_session(config);
        if (!session) return;
        token = session->token;
        const auto tag = trim(session->user.battletag);
        if (!tag.empty()) battletag = tag;
    }

    // Notes about earlier uploads only count for the same server and region.
    ClientUploadRecord continue_from(const ClientUploadRecord& record) const {
        // The record holds the region in lower case, so "EU" from the settings matches a stored
        // "eu". On a mismatch, the new record has no hashes and no price notes, and thus every
        // realm counts as not sent.
        if (record.serverUrl == server && record.region == ascii_lower(region)) return record;
        return {.serverUrl = server, .region = ascii_lower(region)};
    }

    void note_upload(ClientUploadRecord& record) const {
        record.lastUploadedAt = unix_time_secs();
        record.uploaderBattletag = battletag;
    }

    std::string server;
    std::string region;
    std::string token;  // empty if nobody is signed in
    std::optional<std::string> battletag;
};

// Compares the present prices with the hash that send_realm stored once the whole realm was
// through. A realm without a hash has not arrived.
bool has_arrived(const ClientUploadRecord& record, const std::string& realm, const MarketItems& items) {
    const auto hash = record.realmHashes.find(ascii_lower(realm));
    return hash != record.realmHashes.end() && hash->second == hash_realm_snapshot(items);
}

using ItemsOfOneTime = std::vector<const CachedMarketItem*>;

// An upload has a single time for all of its prices. So prices from the same logout are sent together; at a
// logout, the game writes the files of several add-ons one after another. Prices that are months older than
// the newest one are never sent. Neither are prices without a time, because they would look new.
std::map<std::uint64_t, ItemsOfOneTime> items_by_time(
    const MarketItems& items, const ArrivedPrices& arrived) {
    constexpr std::uint64_t longestAgo = 90 * secondsPerDay, longestLogout = 20;
    // This is read below only after an item with a time was found. The test there adds to the
    // older time instead of subtracting from the newer one, because unsigned numbers would wrap
    // around below zero.
    const auto newest = newest_time(items);
    std::map<std::uint64_t, ItemsOfOneTime> byTime;
    for (const auto& item : items) {
        const bool isNews = item.seen && !arrived.contain(item);
        if (isNews && *item.seen + longestAgo >= *newest) byTime[*item.seen].push_back(&item);
    }
    // Neighbouring groups are joined into the later one, and this can form a chain. With the times
    // 100, 115 and 130, the first group moves to 115 and then both move to 130, although 100 and
    // 130 are 30 seconds apart. Erasing the earlier entry of a map leaves the iterator to the
    // later one valid.
    for (auto later = byTime.begin(); later != byTime.end(); ++later) {
        if (later == byTime.begin()) continue;
        const auto earlier = std::prev(later);
        if (later->first - earlier->first > longestLogout) continue;
        later->second.insert(later->second.end(), earlier->second.begin(), earlier->second.end());
        byTime.erase(earlier);
    }
    return byTime;
}

// The items are pointers into the loaded scans, which must outlive this call. The given time is
// sent for all of them.
MarketSyncResult post_market_upload(Market& market, const Sender& sender, const WowClient& client,
    const std::string& realmKey, const ItemsOfOneTime& items, std::uint64_t scannedAt) {
    auto [ruleset, realm] = realm_ruleset_and_key(client.flavor, realmKey);
    MarketUploadPayload payload{std::string(text_of(client.flavor)),
        sender.region,
        std::move(ruleset),
        std::move(realm),
        sender.battletag,
        scannedAt};
    payload.items.reserve(items.size());
    for (const auto* item : items)
        payload.items.push_back({item->id, item->price, item->quantity, item->ranges.list()});

    return read_answer<MarketSyncResult>(uploading, [&] {
        // The Content-Encoding header and to_gzip belong together. If one is removed, the header
        // no longer describes the body.
        auto answer = market.http.send({.method = "POST",
            .url = sender.server + "/api/v1/upload",
            .headers = {{"Content-Type", "application/json"},
                {"Content-Encoding", "gzip"},
                {"User-Agent", "Tallowick/1.0"},
                {"Authorization", "Bearer " + sender.token}},
            .body = to_gzip(write_json(payload), fastestLevel),
            .silenceLimit = 60s});
        note_refusal(answer);
        return answer;
    });
}

// Sends the prices that are new in the files since the last successful upload, the oldest first, and stores
// what the server accepts. Does nothing if there are none.
std::optional<MarketSyncResult> send_realm(Market& market, const Sender& sender, const WowClient& client,
    const MarketCacheFile& scans, const std::string& realm, ClientUploadRecord& record) {
    // Otherwise a request with an empty bearer token would go out.
    if (sender.token.empty()) throw Failure("Sign in with Battle.net first to upload market scans.");
    std::optional<MarketSyncResult> result;
    const auto& items = scans.by_realm.at(realm);
    // This is a reference into the record, and a realm without notes gets an empty entry. What is
    // written here therefore stays in the caller's record even if a later request throws.
    auto& arrived = record.realmPrices[ascii_lower(realm)];
    // The program has lost its data about the files, so the readings are counted from the start again.
    if (std::max(arrived.reading, arrived.begunReading) > scans.reading) arrived = {};
    // The groups are complete before the first request, so changing the notes inside the loop does
    // not affect which prices are sent.
    for (const auto& [time, seen] : items_by_time(items, arrived)) {
        // Each answer replaces the one before, so the count is carried over: 30 and then 12
        // accepted prices give 42. The other fields are those of the last answer.
        const auto accepted = result ? result->accepted : 0;
        result = post_market_upload(market, sender, client, realm, seen, time);
        result->accepted += accepted;
        // Groups go out from the oldest to the newest, so this time marks how far the reading has
        // got if the next request fails.
        arrived.begunReading = scans.reading;
        arrived.begunUntil = time;
        sender.note_upload(record);
    }
    // Reached when all groups are through, but also when there were none. Then the hash is stored
    // as well, so has_arrived skips the realm until its prices change, and the caller gets an
    // empty result.
    arrived = {scans.reading};
    record.realmHashes[ascii_lower(realm)] = hash_realm_snapshot(items);
    return result;
}

// The files are read completely each time the player returns to the window, perhaps while the game is
// running.
std::optional<std::string> hash_in_background(const WowClient& client) {
    // The caller waits in get(), so the captured reference stays valid, and an exception from the
    // thread is thrown again here.
    return std::async(std::launch::async, [&] {
        yield_to_other_programs();
        return hash_market_sources(find_auction_addon_files(client));
    }).get();
}

// The wanted realm comes first. Realms whose name is a guess are left out.
std::vector<std::string> upload_order(
    Flavor flavor, const MarketCacheFile& scans, const std::string& wanted) {
    // The partition is stable: if C is wanted, A, B, C becomes C, A, B.
    auto order = without(scans.realms, scans.guessed);
    std::ranges::stable_partition(
        order, [&](const std::string& realm) { return realm_distance(flavor, realm, wanted) == 0; });
    return order;
}

}  // namespace

MarketSyncResult sync_market_to_server(
    Market& market, const WowClient& client, const std::optional<std::string>& wanted) {
    const Sender sender(market.store.read_config(), client);
    if (sender.server.empty()) throw Failure("Market Server URL is not configured in Settings.");
    const auto scans = market.scans.load_market_cache(client);
    if (!scans) throw Failure("No local Auctionator scan found to upload.");
    const auto realm = chosen_realm(market.store.read_config(), client, wanted).value_or("");
    const auto order = upload_order(client.flavor, *scans, realm);
    if (order.empty()) throw Failure("No local Auctionator scan found to upload.");
    const auto& chosen = order.front();

    const std::lock_guard guard(market.uploads.lock);
    auto record = sender.continue_from(market.uploads.record_of(client.id));
    // Without notes, all prices with a time count as new, which is what lets the player send a
    // realm again. If sending throws, the stored record still has its notes.
    record.realmPrices.erase(ascii_lower(chosen));
    const auto result = send_realm(market, sender, client, *scans, chosen, record);
    if (!result) throw Failure("No local Auctionator scan found to upload.");
    // The file hash makes upload_market_scans return early, so it may be stored only when every
    // realm in the list has arrived. If one of two realms was sent here, the old hash stays and
    // the automatic upload still sends the other.
    const bool complete = std::ranges::all_of(
        order, [&](const std::string& name) { return has_arrived(record, name, scans->by_realm.at(name)); });
    if (complete && !scans->source_sha256.empty()) record.fileSha256 = scans->source_sha256;
    market.uploads.keep(client.id, record);
    return *result;
}

MarketAutoUpload upload_market_scans(
    Market& market, const WowClient& client, const std::optional<std::string>& wanted) {
    // Taken before the record is read, so a second call waits and then sees what the first one has
    // stored.
    const std::lock_guard guard(market.uploads.lock);
    const Sender sender(market.store.read_config(), client);
    MarketAutoUpload result{client.id};
    if (sender.server.empty()) return result;
    result.fileSha256 = hash_in_background(client);
    if (!result.fileSha256) return result;

    const auto stored = market.uploads.record_of(client.id);
    // Taken from the stored record, not from the continued one, so the early returns below report
    // the last upload even after a change of server or region.
    result.lastUploadedAt = known_time(stored.lastUploadedAt);
    auto record = sender.continue_from(stored);
    // Nobody being signed in is no error here, unlike in send_realm.
    if (record.fileSha256 == *result.fileSha256 || sender.token.empty()) return result;
    const auto scans = market.scans.load_market_cache(client, result.fileSha256);
    if (!scans) return result;

    std::optional<Failure> failure;
    const auto realm = chosen_realm(market.store.read_config(), client, wanted).value_or("");
    for (const auto& name : upload_order(client.flavor, *scans, realm)) {
        // The file hash covers all realms, so it also changes when just one of them has new
        // prices. This skips the others.
        if (has_arrived(record, name, scans->by_realm.at(name))) continue;
        try {
            const auto sent = send_realm(market, sender, client, *scans, name, record);
            if (!sent) continue;
            result.totalAccepted += sent->accepted;
            result.uploadedRealms.push_back(name);
        } catch (const Failure& failed) {
            // The first failure is kept and the remaining realms are still tried.
            if (!failure) failure = failed;
        }
    }
    // After a failure the old file hash stays, so the next call tries again. Realms that arrived
    // are then skipped by their own hashes.
    if (!failure) record.fileSha256 = scans->source_sha256;
    // Must come before the throw below, or the progress of a partly sent realm would be lost.
    market.uploads.keep(client.id, record);
    result.uploaded = !result.uploadedRealms.empty();
    if (failure && !result.uploaded) throw *failure;
    result.lastUploadedAt = known_time(record.lastUploadedAt);
    return result;
}

MarketAutoUpload check_market_auto_sync(
    Market& market, const Events& events, const WowClient& client, const std::optional<std::string>& realm) {
    auto result = upload_market_scans(market, client, realm);
    // The lock is free again by now. If the upload throws, no event is sent and the failure goes
    // on to the caller.
    if (result.uploaded) events.emit(marketUploaded, result);
    return result;
}

}  // namespace tallowick
