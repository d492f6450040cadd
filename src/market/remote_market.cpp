/*
 * Loads the prices of a flavor's realms from the market server and falls back to the last stored
 * answer. fetch_remote_market takes a kept market or lets fetch load the list of realms and then
 * the first of them in parallel; a realm without a usable full answer is asked for single items.
 * Each answer is dated by comparing it with the earlier one, and add_missing_items later fills
 * gaps for the items a caller needs. Finished markets are shared as constant objects, so a change
 * makes a new one. lock_ guards the members that several threads use, and is not held during
 * requests.
 */
#include "remote_market.h"

#include <algorithm>
#include <iterator>
#include <tuple>

#include "candles.h"
#include "market_catalogue.h"
#include "realm_key.h"
#include "sort.h"
#include "text.h"
#include "workers.h"
#include "write_later.h"

namespace tallowick {

struct RemoteRealmSummary {
    std::string region;
    std::string ruleset;
    std::string realm;
    std::int64_t itemCount = 0;
    std::int64_t lastUpdated = 0;
};
constexpr auto describe(Type<RemoteRealmSummary>) {
    return record(field<&RemoteRealmSummary::region>,
        field<&RemoteRealmSummary::ruleset>(mayBeNull),
        field<&RemoteRealmSummary::realm>,
        field<&RemoteRealmSummary::itemCount>(mayBeNull),
        field<&RemoteRealmSummary::lastUpdated>(mayBeNull));
}

namespace {

using namespace std::chrono_literals;

// A kept market is used for three minutes. After a timeout, nothing is requested for two minutes,
// so that not every search has to wait for the time limit again.
constexpr auto freshFor = 180s, silentFor = 120s;
// Only the first 12 realms of the sorted list are loaded, four at a time. One request asks for at
// most 180 items.
constexpr std::size_t fetchedRealms = 12, fetchedAtOnce = 4, itemsOfBatch = 180;

// The list of realms could not be loaded, so the one in the file is used.
struct Unreachable {};

struct ServerMarketItem {
    std::uint32_t id = 0;
    std::uint64_t price = 0;
    std::optional<std::uint32_t> quantity;
    std::vector<ServerDay> candles;
};
constexpr auto describe(Type<ServerMarketItem>) {
    return record(field<&ServerMarketItem::id>,
        field<&ServerMarketItem::price>("c", mayBeNull),
        field<&ServerMarketItem::quantity>("q"),
        field<&ServerMarketItem::candles>(mayBeNull));
}

struct ServerMarket {
    std::vector<ServerMarketItem> items;
    std::int64_t lastUpdated = 0;
};
constexpr auto describe(Type<ServerMarket>) {
    return record(field<&ServerMarket::items>, field<&ServerMarket::lastUpdated>(mayBeNull));
}

struct ItemCandles {
    std::uint32_t itemId = 0;
    std::vector<OhlcCandle> candles;
};
constexpr auto describe(Type<ItemCandles>) {
    return record(field<&ItemCandles::itemId>, field<&ItemCandles::candles>(mayBeNull));
}

struct CandleBatch {
    std::vector<ItemCandles> items;
};
constexpr auto describe(Type<CandleBatch>) { return record(field<&CandleBatch::items>); }

// The server's numbers are signed. Without this, -1 would become the largest unsigned number and
// win each std::max below.
std::uint64_t not_negative(std::int64_t number) { return std::max<std::int64_t>(number, 0); }

// The days are added before the check, so an item is only left out if neither its price nor its
// candles give it one.
std::optional<CachedMarketItem> market_items_from_server(const ServerMarketItem& item) {
    ItemObservation observation{item.price, item.quantity, {}};
    for (const auto& day : item.candles) add_server_day(observation, day);
    if (!observation.has_price()) return std::nullopt;
    return compute_market_item(item.id, observation);
}

// The server tells the day on which an item was seen, and the time when anything of the realm was. So a price
// gets the earliest possible time: the player's own scan of the same day counts until the server's price
// changes. A price without a day has no time.
void date_prices(RemoteRealmEntry& realm, const RemoteRealm& before) {
    const LocalDays localDays;
    const auto updated = realm.last_updated ? realm.last_updated : unix_time_secs();
    for (auto& item : realm.items) {
        // An earlier realm without asked_at is not compared at all. One with the value 0 is: it
        // was put together from single items.
        const auto* known = before && before->asked_at ? find_market_item(before->items, item.id) : nullptr;
        const auto newest = newest_range(item);
        if (known && known->price == item.price && newest_range(*known) == newest) {
            item.seen = known->seen;
        } else if (newest.day != 0) {
            // The server may be in a time zone in which the next day has already begun.
            const auto day = localDays.span_of(std::min(newest.day, localDays.day_of(updated)));
            // The whole realm's answer and the one for single items can differ though nothing has changed.
            const bool areAlike = known && *before->asked_at != 0 && realm.asked_at.value_or(0) != 0;
            // If both answers covered the whole realm, the price changed after the earlier
            // question. Asked at 10:00 and updated at 12:00 on the same day, it gets 10:00. If
            // they are not alike, it gets at least the time it had before, and an item that was
            // unknown gets the start of its day.
            const auto changed = areAlike ? std::min({*before->asked_at, updated, day.until})
                                 : known  ? known->seen.value_or(0)
                                          : 0;
            item.seen = std::max(day.from, changed);
        }
    }
}

// The catalogue comes first, then the player's own items. Zeros and repeated ids are left out: {0,
// 5, 5} adds 5 at most once.
std::vector<std::uint32_t> wanted_items(const RemoteQuestion& question) {
    std::vector<std::uint32_t> wanted;
    for (const auto& item : market_catalogue(question.flavor)) wanted.push_back(item.itemId);
    for (const auto id : question.extraItems) {
        if (id != 0 && std::ranges::find(wanted, id) == wanted.end()) wanted.push_back(id);
    }
    return wanted;
}

// The player's realm comes first, then those of the same region, the largest and newest first.
void sort_realms(std::vector<RemoteRealmSummary>& summaries, const RemoteQuestion& question) {
    const auto region = question.region.empty() ? "us" : question.region;
    sort_by(summaries, [&](const RemoteRealmSummary& summary) {
        // Smaller tuples come first, and false is before true. The operator ~ reverses the order
        // of numbers: ~5 is -6 and ~3 is -4, so 5 comes before 3. Unlike a minus sign, it cannot
        // overflow.
        return std::tuple(realm_distance(question.flavor, summary.realm, question.realm),
            !equal_ignoring_case(summary.region, region),
            ~summary.itemCount,
            ~summary.lastUpdated);
    });
}

}  // namespace

void read_value(JsonReader& reader, ServerDay& day) {
    read_day(reader, day.day, day.low, day.high, day.price);
}

void read_value(JsonReader& reader, RemoteRealm& realm) {
    RemoteRealmEntry entry;
    read_value(reader, entry);
    sort_market_items(entry.items);
    realm = std::make_shared<const RemoteRealmEntry>(std::move(entry));
}
// The pointer must not be null. fetch keeps this rule by adding only realms that were loaded.
void write_value(JsonWriter& writer, const RemoteRealm& realm) { write_value(writer, *realm); }

// Only case is ignored here. Other spellings, such as one without the faction, have to be resolved
// with realm_distance first.
RemoteRealm RemoteFlavorCache::find(std::string_view realm) const {
    const auto found = std::ranges::find_if(
        realms, [&](const RemoteRealm& entry) { return equal_ignoring_case(entry->realm, realm); });
    return found == realms.end() ? nullptr : *found;
}

// This takes lock_ itself, so it is called while the lock is not held.
bool RemoteMarkets::is_silent() {
    const std::lock_guard guard(lock_);
    return SleeplessClock::now() < silentUntil_;
}

void RemoteMarkets::note_silence() {
    const std::lock_guard guard(lock_);
    silentUntil_ = SleeplessClock::now() + silentFor;
}

// No value can mean silence, a failed request, an error status or an unreadable answer; callers
// cannot tell which. Only a timeout starts the silence, and then the requests that other workers
// have yet to begin return at once.
template <class Body>
std::optional<Body> RemoteMarkets::ask(std::string url, std::chrono::seconds limit) {
    if (is_silent()) return std::nullopt;
    try {
        const auto answer = http_.send(
            {.url = std::move(url), .headers = {{"User-Agent", "Tallowick/1.0"}}, .timeLimit = limit});
        return answer.ok() ? try_read_json<Body>(answer.body) : std::nullopt;
    } catch (const HttpFailure& failure) {
        if (failure.cause == HttpFailure::Cause::timeout) note_silence();
        return std::nullopt;
    }
}

QueryPairs RemotePlace::query() const {
    return {{"flavor", flavor}, {"region", region}, {"ruleset", ruleset}, {"realm", realm}};
}

// 400 items need three requests, with 180, 180 and 40 ids. A request that fails is skipped, so the
// result can lack items that the server has.
MarketItems RemoteMarkets::fetch_item_candles_batch(
    const RemotePlace& place, const std::vector<std::uint32_t>& items) {
    MarketItems found;
    for (std::size_t first = 0; first < items.size(); first += itemsOfBatch) {
        std::string ids;
        for (std::size_t i = first; i != std::min(items.size(), first + itemsOfBatch); ++i) {
            ids += (ids.empty() ? "" : ",") + std::to_string(items[i]);
        }
        const auto batch = ask<CandleBatch>(
            place.server + "/api/v1/candles?" + form_encode(place.query()) + "&days=30&itemIds=" + ids, 8s);
        if (!batch) continue;
        for (const auto& [id, candles] : batch->items) {
            if (auto item = candles_to_market_item(id, candles)) found.push_back(std::move(*item));
        }
    }
    sort_market_items(found);
    return found;
}

// The entry starts as a full dump that was asked for just now. fetch_some_items corrects both if
// the whole realm gives no prices.
RemoteRealm RemoteMarkets::fetch_realm(const RemoteQuestion& question, const RemoteRealmSummary& summary) {
    const RemotePlace place{question.server,
        std::string(text_of(question.flavor)),
        summary.region,
        summary.ruleset,
        summary.realm};
    RemoteRealmEntry entry{summary.region,
        summary.ruleset,
        normalize_realm_key(summary.realm),
        not_negative(summary.itemCount),
        not_negative(summary.lastUpdated),
        unix_time_secs(),
        true};
    const auto market =
        ask<ServerMarket>(place.server + "/api/v1/market?" + form_encode(place.query()) + "&days=30", 10s);
    for (const auto& item : market ? market->items : std::vector<ServerMarketItem>()) {
        if (auto priced = market_items_from_server(item)) entry.items.push_back(std::move(*priced));
    }
    if (entry.items.empty()) return fetch_some_items(question, place, std::move(entry));

    sort_market_items(entry.items);
    // market has a value here, since entry.items would otherwise be empty and the function would
    // have returned above.
    entry.last_updated = std::max(entry.last_updated, not_negative(market->lastUpdated));
    const auto before = last_known(question);
    const auto known = before ? before->find(entry.realm) : nullptr;
    date_prices(entry, known);
    entry.item_count = std::max<std::uint64_t>(entry.item_count, entry.items.size());
    return std::make_shared<const RemoteRealmEntry>(std::move(entry));
}

RemoteRealm RemoteMarkets::fetch_some_items(
    const RemoteQuestion& question, const RemotePlace& place, RemoteRealmEntry entry) {
    const auto before = last_known(question);
    const auto known = before ? before->find(entry.realm) : nullptr;
    entry.queried_ids = wanted_items(question);
    entry.items = fetch_item_candles_batch(place, entry.queried_ids);
    // Without new prices, the realm's last known state is kept. It is null if there is none, which
    // fetch counts as a realm without prices.
    if (entry.items.empty()) return known;

    // 0 marks an answer for single items. It must be set before date_prices, which would otherwise
    // compare this answer with one for the whole realm.
    entry.asked_at = 0;
    date_prices(entry, known);
    // Merging comes after dating, so that date_prices only handles the items that were just
    // loaded.
    if (known) entry.items = merge_local_remote_items(known->items, entry.items);
    // Together with an earlier full dump, the realm still counts as full, and add_missing_items
    // does not ask for more.
    entry.is_full_dump = known && known->is_full_dump;
    entry.item_count = std::max<std::uint64_t>(entry.item_count, entry.items.size());
    return std::make_shared<const RemoteRealmEntry>(std::move(entry));
}

// `empty` brings the names of realms that already turned out to have no prices. The result carries
// them on, together with the new ones.
RemoteMarkets::Kept RemoteMarkets::fetch(const RemoteQuestion& question, std::set<std::string> empty) {
    HttpResponse answer;
    try {
        answer = http_.send({.url = question.server + "/api/v1/realms",
            .query = {{"flavor", std::string(text_of(question.flavor))}},
            .headers = {{"User-Agent", "Tallowick/1.0"}},
            .timeLimit = 6s});
    } catch (const HttpFailure& failure) {
        if (failure.cause == HttpFailure::Cause::timeout) note_silence();
        throw Unreachable();
    }
    auto listed = try_read_json<std::vector<RemoteRealmSummary>>(answer.ok() ? answer.body : "");
    if (!listed) throw Unreachable();
    auto& summaries = *listed;
    // A realm for which the server gives no region stays in the list, and without a region in the
    // question all of them do.
    std::erase_if(summaries, [&](const RemoteRealmSummary& summary) {
        return !question.region.empty() && !summary.region.empty() &&
               !equal_ignoring_case(summary.region, question.region);
    });
    sort_realms(summaries, question);

    auto market = std::make_shared<RemoteFlavorCache>();
    market->server_url = question.server;
    market->flavor = text_of(question.flavor);
    market->region = question.region;
    // The names of all listed realms are kept, also of those that are not loaded.
    // fetch_remote_market needs them to see whether the server knows the player's realm at all.
    for (const auto& summary : summaries) {
        auto name = normalize_realm_key(summary.realm);
        auto& names = market->all_realm_names;
        if (!name.empty() && !has_ignoring_case(names, name)) names.push_back(std::move(name));
    }

    // Each worker writes only to its own place, so no lock is needed and the realms stay in sorted
    // order.
    std::vector<RemoteRealm> realms(std::min(summaries.size(), fetchedRealms));
    in_parallel(
        realms.size(),
        [&](std::size_t i) { realms[i] = fetch_realm(question, summaries[i]); },
        fetchedAtOnce);
    for (std::size_t i = 0; i != realms.size(); ++i) {
        if (realms[i]) market->realms.push_back(realms[i]);
        if (!realms[i]) empty.insert(ascii_lower(normalize_realm_key(summaries[i].realm)));
    }
    // After a timeout, having no realms does not mean that there are no prices. Without this, the
    // empty market would be kept as fresh instead of using the stored one.
    if (market->realms.empty() && is_silent()) throw Unreachable();
    // An empty market never replaces the last known one, neither in memory nor in the file.
    if (!market->realms.empty()) {
        const std::lock_guard guard(lock_);
        lastKnown_[file_of(question)] = market;
        writing_ = write_later<RemoteFlavorCache>(file_of(question), market, std::move(writing_));
    }
    return {SleeplessClock::now(), market, std::move(empty)};
}

// The name contains the flavor but not the region, so markets of two regions replace each other
// here. last_known therefore compares the region.
std::filesystem::path RemoteMarkets::file_of(const RemoteQuestion& question) const {
    return folder_ / ("remote-market-" + std::string(text_of(question.flavor)) + ".json");
}

// The reference is used after the lock is released, so entries of markets_ must stay where they
// are.
SharedFetch<RemoteMarkets::Kept>& RemoteMarkets::kept_market(const RemoteQuestion& question) {
    const std::lock_guard guard(lock_);
    return markets_[question.server + "|" + std::string(text_of(question.flavor)) + "|" + question.region];
}

RemoteMarket RemoteMarkets::fetch_remote_market(const RemoteQuestion& question) {
    if (question.server.empty()) return nullptr;
    if (question.atOnce || is_silent()) return last_known(question);
    auto& shared = kept_market(question);
    std::set<std::string> empty;  // the new market already knows that these have no prices
    // A fresh market can still lack the player's realm if it was loaded for a player of another
    // one. It is then loaded again with this realm sorted to the front. If the server does not
    // list the realm, or it is known to have no prices, loading again would not help, so the
    // market is used as it is.
    const auto usable = [&](const Kept& kept) {
        if (SleeplessClock::now() - kept.fetched >= freshFor) return false;
        empty = kept.empty;
        // The server may have the realm under another of its names.
        std::vector<std::string> names;
        std::ranges::copy_if(
            kept.market->all_realm_names, std::back_inserter(names), [&](const std::string& name) {
                return realm_distance(question.flavor, name, question.realm) < 2;
            });
        return names.empty() || std::ranges::any_of(names, [&](const std::string& name) {
            return kept.market->find(name) || empty.contains(ascii_lower(name));
        });
    };
    const auto fetch_now = [&] { return fetch(question, std::move(empty)); };
    try {
        auto kept = shared.get(usable, fetch_now);
        // Another caller may have loaded the market at the same time, with other realms in its answer.
        if (!usable(kept)) kept = shared.get(usable, fetch_now);
        return add_missing_items(shared, std::move(kept), question);
    } catch (const Unreachable&) {
        return last_known(question);
    }
}

// If the server cannot be reached, each search comes here, so a file of many megabytes is only read once.
// Realms of different regions can have the same name, and their prices must not be mixed.
RemoteMarket RemoteMarkets::last_known(const RemoteQuestion& question) {
    // The lock is held while the file is read, so other callers wait for the result instead of
    // reading it too. If the file cannot be read, `known` stays null and the next call tries
    // again.
    const std::lock_guard guard(lock_);
    auto& known = lastKnown_[file_of(question)];
    if (!known) {
        auto read = try_read_json<RemoteFlavorCache>(read_file(file_of(question)).value_or(""));
        if (read) known = std::make_shared<const RemoteFlavorCache>(std::move(*read));
    }
    const bool isOwn = known && known->region == question.region;
    return isOwn ? known : nullptr;
}

// If only some items of a realm are known, the others that the player needs are requested.
RemoteMarket RemoteMarkets::add_missing_items(
    SharedFetch<Kept>& shared, Kept kept, const RemoteQuestion& question) {
    // This copies the list of realms, but the realms themselves stay shared. Those that change are
    // replaced by new objects, so callers that hold the old market see no difference.
    auto market = *kept.market;
    bool asked = false;
    for (auto& realm : market.realms) {
        std::vector<std::uint32_t> missing;
        for (const auto id : question.extraItems) {
            if (std::ranges::find(realm->queried_ids, id) == realm->queried_ids.end()) missing.push_back(id);
        }
        if (realm->is_full_dump || missing.empty()) continue;

        auto entry = *realm;
        for (auto& item : fetch_item_candles_batch(
                 {question.server, market.flavor, entry.region, entry.ruleset, entry.realm}, missing)) {
            if (!find_market_item(realm->items, item.id)) entry.items.push_back(std::move(item));
        }
        // `realm` must still point to the old entry here. Items that were already known are found
        // there and keep their times; only the added ones get a new time.
        date_prices(entry, realm);
        sort_market_items(entry.items);
        // Ids for which nothing came back are noted too, so the next search does not ask for them
        // again.
        entry.queried_ids.insert(entry.queried_ids.end(), missing.begin(), missing.end());
        realm = std::make_shared<const RemoteRealmEntry>(std::move(entry));
        asked = true;
    }
    if (!asked) return kept.market;
    const auto before = kept.market;
    kept.market = std::make_shared<const RemoteFlavorCache>(std::move(market));
    // If another caller has replaced the market in the meantime, that one stays. This caller still
    // gets its own completed market.
    shared.replace([&](const Kept& now) { return now.market == before ? kept : now; });
    return kept.market;
}

}  // namespace tallowick
