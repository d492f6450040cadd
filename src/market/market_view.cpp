#include "market_view.h"

#include <algorithm>

#include "app_config.h"
#include "auction_files.h"
#include "clock.h"
#include "game_scope.h"
#include "market_catalogue.h"
#include "realm_key.h"
#include "region.h"
#include "session.h"
#include "text.h"

namespace tallowick {
namespace {

void add_realm(std::vector<std::string>& realms, const std::string& realm) {
    if (!has_ignoring_case(realms, realm)) realms.push_back(realm);
}

// The game's folders name the realm without a faction, as others may without its blanks.
bool is_market_of(std::string_view key, std::string_view folder) {
    return equal_ignoring_case(without_blanks(strip_faction_suffix(key)), without_blanks(folder));
}

// Made once for as long as both sources stay what they are.
std::shared_ptr<const MarketItems> merge(
    Market& market, const std::shared_ptr<const MarketItems>& local, const RemoteRealm& realm) {
    const std::shared_ptr<const MarketItems> remote(realm, &realm->items);
    auto& merged = market.merged;
    const std::lock_guard guard(merged.lock);
    if (merged.local != local || merged.remote != remote) {
        merged.items = std::make_shared<const MarketItems>(merge_local_remote_items(*remote, *local));
        merged.local = local;
        merged.remote = remote;
    }
    return merged.items;
}

}  // namespace

std::vector<std::string> all_realms(
    const WowClient& client, const LocalMarket& local, const RemoteMarket& remote) {
    auto realms = local ? local->realms : std::vector<std::string>();
    if (remote) {
        for (const auto& entry : remote->realms) add_realm(realms, entry->realm);
        for (const auto& name : remote->all_realm_names) add_realm(realms, name);
    }
    for (const auto& folder : list_wtf_realm_characters(client)) {
        // WoW Forever has no realms: its folders have numbers, which say nothing to the player.
        const bool isNumber = std::ranges::all_of(folder, is_digit);
        const bool isListed =
            std::ranges::any_of(realms, [&](const std::string& key) { return is_market_of(key, folder); });
        if (!isNumber && !isListed) realms.push_back(folder);
    }
    return realms;
}

std::string active_realm(const std::vector<std::string>& realms, const std::optional<std::string>& wanted) {
    if (realms.empty()) return "";
    if (!wanted) return realms.front();
    auto found = std::ranges::find_if(
        realms, [&](const std::string& name) { return equal_ignoring_case(name, *wanted); });
    if (found == realms.end())
        found = std::ranges::find_if(realms, [&](const auto& name) { return is_market_of(name, *wanted); });
    return found == realms.end() ? realms.front() : *found;
}

std::optional<std::string> chosen_realm(
    const AppConfig& config, const WowClient& client, const std::optional<std::string>& realm) {
    if (realm) return realm;
    const auto chosen = config.marketSelectedRealms.find(client.id);
    if (chosen == config.marketSelectedRealms.end()) return std::nullopt;
    return chosen->second;
}

MarketView build_market_view(Market& market, const WowClient& client, const std::optional<std::string>& realm,
    const std::vector<std::uint32_t>& extraItems, bool atOnce) {
    const auto config = market.store.read_config();
    const auto wanted = chosen_realm(config, client, realm);
    const auto scans = market.scans.load_market_cache(client);
    const auto community = market.community.fetch_remote_market({server_base_url(market.store),
        client.flavor,
        region_of(config, client),
        wanted,
        extraItems,
        atOnce});

    MarketView view;
    view.items = std::make_shared<const MarketItems>();
    view.lastAutoUploadedAt = known_time(market.uploads.record_of(client.id).lastUploadedAt);
    if (scans && !scans->source_sha256.empty()) view.localScanSha256 = scans->source_sha256;
    view.realms = all_realms(client, scans, community);
    if (view.realms.empty()) return view;

    view.hasLocalScan = scans != nullptr;
    view.activeRealm = active_realm(view.realms, wanted);
    view.activeRuleset = realm_ruleset_and_key(client.flavor, view.activeRealm).ruleset;

    const auto local = items_of_realm(scans, view.activeRealm);
    const auto remote = community ? community->find(view.activeRealm) : nullptr;
    if (!local && !remote) return view;
    view.source = !remote ? "local" : !local ? "community" : "hybrid";
    view.items = !remote  ? local
                 : !local ? std::shared_ptr<const MarketItems>(remote, &remote->items)
                          : merge(market, local, remote);
    view.totalScannedItems = std::max<std::uint64_t>(view.items->size(), remote ? remote->item_count : 0);
    view.lastScannedAt = std::max(
        local ? newest_time(*local) : std::nullopt, remote ? known_time(remote->last_updated) : std::nullopt);
    return view;
}

MarketListItem market_item_display(std::uint32_t item, const ItemNames::Names& names) {
    if (const auto* known = find_catalogue_item(item))
        return {item, std::string(known->name), std::string(known->category)};
    const auto name = names.find(item);
    return {item, name == names.end() ? "Item #" + std::to_string(item) : name->second, "AH"};
}

MarketTrendItem make_market_trend_item(
    const CachedMarketItem& item, std::string_view name, std::string_view category) {
    MarketTrendItem trend{item.id,
        std::string(name),
        std::string(category),
        item.c,
        item.a7,
        item.a30,
        item.mn,
        item.mx,
        item.pct,
        item.sig,
        item.q,
        {}};
    for (const auto& [day, copper] : item.h) trend.history.push_back({day, copper});
    return trend;
}

}  // namespace tallowick
