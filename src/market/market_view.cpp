/*
 * Decides which market is shown and joins its prices from the player's scans and the server.
 * known_markets collects the realm names of both sources and settles on one, and build_market_view
 * then takes, or merges, the prices of that realm. The helpers compare names by market_id and
 * realm_distance, so that several spellings count as one market. Merged prices are kept in
 * market.merged under a lock of their own and shared between views. The last functions turn single
 * items into what the page shows.
 */
#include "market_view.h"

#include <algorithm>
#include <iterator>
#include <set>

#include "app_config.h"
#include "clock.h"
#include "market_catalogue.h"
#include "played_market.h"
#include "realm_key.h"
#include "region.h"
#include "session.h"
#include "text.h"

namespace tallowick {
namespace {

// The first names stay. The others of a market are other spellings of it.
std::vector<std::string> one_name_each(Flavor flavor, std::vector<std::string> realms) {
    // The insertion reports false if the id is already in the set, and such a realm is erased.
    std::set<std::string> known;
    std::erase_if(
        realms, [&](const std::string& realm) { return !known.insert(market_id(flavor, realm)).second; });
    return realms;
}

// Scanned realms come first, so the player's own spelling wins over the server's.
std::vector<std::string> realms_with_prices(
    Flavor flavor, const LocalMarket& local, const RemoteMarket& remote) {
    auto realms = local ? local->realms : std::vector<std::string>();
    for (const auto& entry : remote ? remote->realms : std::vector<RemoteRealm>())
        realms.push_back(entry->realm);
    return one_name_each(flavor, std::move(realms));
}

// Names that the server merely lists are added last, so they never replace the spelling of a realm
// with prices.
std::vector<std::string> all_realms(Flavor flavor, const LocalMarket& local, const RemoteMarket& remote) {
    auto realms = realms_with_prices(flavor, local, remote);
    if (remote) std::ranges::copy(remote->all_realm_names, std::back_inserter(realms));
    return one_name_each(flavor, std::move(realms));
}

// Players upload the same market in several spellings. The one that was seen last is used.
RemoteRealm find_market(Flavor flavor, const RemoteMarket& remote, std::string_view realm) {
    // Stays nullptr if no entry is the wanted market. If two entries have the same time, the first
    // one is kept.
    RemoteRealm newest;
    for (const auto& entry : remote ? remote->realms : std::vector<RemoteRealm>()) {
        const bool isIt = realm_distance(flavor, entry->realm, realm) == 0;
        if (isIt && (!newest || newest->last_updated < entry->last_updated)) newest = entry;
    }
    return newest;
}

// The realms that fit a name, but only the closest ones: an older version or the game may have chosen a realm
// by its name without a faction.
std::vector<std::string> fitting_realms(
    Flavor flavor, const std::vector<std::string>& realms, const std::string& wanted) {
    if (wanted.empty()) return {};
    // The distances are tried one after the other, so the results are never mixed. If three realms
    // have the distances 1, 0 and 1, only the middle one is returned. Anything farther away does
    // not fit.
    for (const int distance : {0, 1}) {
        std::vector<std::string> fitting;
        std::ranges::copy_if(realms, std::back_inserter(fitting), [&](const std::string& realm) {
            return realm_distance(flavor, realm, wanted) == distance;
        });
        if (!fitting.empty()) return fitting;
    }
    return {};
}

// The realm that was scanned last. Its number of items does not matter, because an old scan may have more.
// Without any scan, the first realm.
std::string last_scanned(const std::vector<std::string>& realms, const LocalMarket& scans) {
    // The search below must not get an empty list, because its result is dereferenced.
    if (realms.size() < 2) return realms.empty() ? "" : realms.front();
    // An empty time is less than any other, and the first of equals wins. For the times none, 500
    // and 300, the second realm is chosen.
    return *std::ranges::max_element(realms, {}, [&](const std::string& realm) {
        const auto items = items_of_realm(scans, realm);
        return items ? newest_time(*items) : std::nullopt;
    });
}

// Made again only if one of the two sources changes.
std::shared_ptr<const MarketItems> merge(
    Market& market, const std::shared_ptr<const MarketItems>& local, const RemoteRealm& realm) {
    // Points to the items but shares ownership of the whole realm entry, so nothing is copied and
    // the entry lives as long as this pointer.
    const std::shared_ptr<const MarketItems> remote(realm, &realm->items);
    auto& merged = market.merged;
    const std::lock_guard guard(merged.lock);
    // Addresses are compared, not prices, so changed prices must come in a new object. The stored
    // pointers keep both old sources alive, and hence a new object cannot turn up at an old
    // address.
    if (merged.local != local || merged.remote != remote) {
        // The result is a new object. Views that still hold the former one are not disturbed.
        merged.items = std::make_shared<const MarketItems>(merge_local_remote_items(*remote, *local));
        merged.local = local;
        merged.remote = remote;
    }
    return merged.items;
}

}  // namespace

std::optional<std::string> chosen_realm(
    const AppConfig& config, const WowClient& client, const std::optional<std::string>& realm) {
    // An empty string counts as named too, and hides the stored choice.
    if (realm) return realm;
    const auto chosen = config.marketSelectedRealms.find(client.id);
    if (chosen == config.marketSelectedRealms.end()) return std::nullopt;
    return chosen->second;
}

KnownMarkets known_markets(Market& market, const WowClient& client, const std::optional<std::string>& realm,
    const std::vector<std::uint32_t>& extraItems, bool atOnce) {
    const auto config = market.store.read_config();
    const auto chosen = chosen_realm(config, client, realm);
    const auto markets = played_markets(client);
    const auto played = markets.empty() ? "" : markets.front();
    KnownMarkets known;
    known.scans = market.scans.load_market_cache(client);
    RemoteMarket community;
    // Each call replaces the community prices and the list of realms, so everything below works
    // with the answer to the last question. Only realms with prices are returned.
    const auto find = [&](const std::string& wanted) {
        community = market.community.fetch_remote_market({server_base_url(config),
            client.flavor,
            known_region(config, client).value_or(""),
            wanted,
            extraItems,
            atOnce});
        known.realms = all_realms(client.flavor, known.scans, community);
        return fitting_realms(
            client.flavor, realms_with_prices(client.flavor, known.scans, community), wanted);
    };
    auto fitting = find(chosen.value_or(played));
    // If the chosen realm has no prices, it may be connected with one that has. Nothing on the disk tells
    // which.
    if (fitting.empty() && chosen) fitting = find(played);
    // The fallbacks go from better to worse: any realm with prices, then names without prices that
    // fit the wanted one, then all names. If there are no names either, the active realm is empty.
    if (fitting.empty()) fitting = realms_with_prices(client.flavor, known.scans, community);
    if (fitting.empty())  // there are no prices at all
        fitting = fitting_realms(client.flavor, known.realms, chosen.value_or(played));
    if (fitting.empty()) fitting = known.realms;
    known.active = last_scanned(fitting, known.scans);
    known.community = find_market(client.flavor, community, known.active);
    const auto isActive = [&](const std::string& realm) {
        // The same reach as in fitting_realms, which accepts the distances 0 and 1.
        return realm_distance(client.flavor, known.active, realm) < 2;
    };
    const bool isOwn =
        items_of_realm(known.scans, known.active) || isActive(played) || isActive(chosen.value_or(""));
    if (isOwn) return known;
    const auto names = fitting_realms(client.flavor, known.realms, played);
    // Prefers the spelling from the list of realms. If the played realm is not known, this is an
    // empty string but still a value, and remove_foreign_signals looks at whether there is a
    // value.
    known.missing = names.empty() ? played : names.front();
    return known;
}

MarketView build_market_view(Market& market, const WowClient& client, const std::optional<std::string>& realm,
    const std::vector<std::uint32_t>& extraItems, bool atOnce) {
    // The names are bound by position and must follow the order of the fields in KnownMarkets.
    const auto [scans, remote, realms, active, missing] =
        known_markets(market, client, realm, extraItems, atOnce);

    MarketView view;
    // Set before the early returns, since users of a view rely on a pointer that is not null.
    view.items = std::make_shared<const MarketItems>();
    view.lastAutoUploadedAt = known_time(market.uploads.record_of(client.id).lastUploadedAt);
    if (scans && !scans->source_sha256.empty()) view.localScanSha256 = scans->source_sha256;
    view.realms = realms;
    if (view.realms.empty()) return view;

    view.hasLocalScan = scans != nullptr;
    view.activeRealm = active;
    view.missingRealm = missing;
    view.activeRuleset = realm_ruleset_and_key(client.flavor, view.activeRealm).ruleset;

    const auto local = items_of_realm(scans, view.activeRealm);
    if (!local && !remote) return view;
    view.source = !remote ? "local" : !local ? "community" : "hybrid";
    // A single source is shared without copying. Only two sources need the merge.
    view.items = !remote  ? local
                 : !local ? std::shared_ptr<const MarketItems>(remote, &remote->items)
                          : merge(market, local, remote);
    // The server's count may be higher than the number of items at hand: 300 items and a count of
    // 9000 give 9000.
    view.totalScannedItems = std::max<std::uint64_t>(view.items->size(), remote ? remote->item_count : 0);
    // The later of the two times. A missing one is less than any time, so the other is used.
    view.lastScannedAt = std::max(
        local ? newest_time(*local) : std::nullopt, remote ? known_time(remote->last_updated) : std::nullopt);
    return view;
}

// The client's name for the item goes before the catalogue's, and an item in neither is shown by
// its number, such as "Item #123". The category comes from the catalogue alone.
MarketListItem market_item_display(Flavor flavor, std::uint32_t item, const ItemNames::Names& names) {
    const auto* known = find_catalogue_item(flavor, item);
    const auto name = names.find(item);
    return {item,
        name != names.end() ? name->second
        : known             ? std::string(known->name)
                            : "Item #" + std::to_string(item),
        std::string(known ? known->category : "AH")};
}

// The signal is set here without regard to whose market it is. remove_foreign_signals clears it
// afterwards.
MarketTrendItem make_market_trend_item(
    const CachedMarketItem& item, std::string_view name, std::string_view category) {
    MarketTrendItem trend{.itemId = item.id,
        .name = std::string(name),
        .category = std::string(category),
        .currentCopper = item.price,
        .avg7dCopper = item.weekMean,
        .avg30dCopper = item.monthMean,
        .min30dCopper = item.lowest,
        .max30dCopper = item.highest,
        .pctVsAvg = item.change,
        .signal = std::string(advice_of(item)),
        .availableQty = item.quantity,
        .seenAt = item.seen,
        .isOld = is_old_price(item),
        .isMixed = is_mixed(item)};
    for (const auto& [day, copper] : item.days.list()) trend.history.push_back({day, copper});
    return trend;
}

void remove_foreign_signals(const MarketView& view, std::vector<MarketTrendItem>& items) {
    if (!view.missingRealm) return;
    for (auto& item : items) item.signal.clear();
}

}  // namespace tallowick
