/*
 * Brings the price lists of a RealmMap under proper market names. join_spellings unites the
 * spellings of one market, and name_numbered_markets finds names for markets that have just a
 * number or lack their faction, using the played and the other scanned markets. Both take entries
 * out of the map and put them back through add_realms, which merges item by item if a name is
 * already taken.
 */
#include "numbered_markets.h"

#include <algorithm>

#include "realm_key.h"
#include "text.h"

namespace tallowick {
namespace {

bool is_number(std::string_view market) {
    const auto name = realm_of_market(market);
    // The test for an empty name is needed, because all_of is true for an empty text.
    return !name.empty() && std::ranges::all_of(name, is_digit);
}

bool has_name(const std::string& market, Flavor flavor) {
    const auto name = realm_of_market(market);
    // If the realm part is the whole text, no faction follows it.
    const bool lacksFaction = flavor == Flavor::forever && name == market;
    return !name.empty() && !is_number(market) && !lacksFaction;
}

// Whether a market without a name can be this one. In Retail, markets have no faction.
bool can_be(Flavor flavor, const std::string& market, std::string_view nameless) {
    const auto name = realm_of_market(nameless);
    if (!name.empty() && !is_number(nameless)) return realm_distance(flavor, market, nameless) < 2;
    // What follows the realm part is the faction. A number says nothing about the name, so only
    // the factions can rule a market out, and a missing one fits both.
    const auto faction = nameless.substr(name.size());
    const auto otherFaction = std::string_view(market).substr(realm_of_market(market).size());
    return faction.empty() || otherFaction.empty() || equal_ignoring_case(faction, otherFaction);
}

void add_realm(RealmMap& realms, const std::string& name, RealmMap::node_type items) {
    // Changing the key of the extracted node moves the prices without copying them.
    items.key() = name;
    RealmMap more;
    more.insert(std::move(items));
    add_realms(realms, std::move(more));
}

}  // namespace

void join_spellings(RealmMap& realms, Flavor flavor) {
    RealmMap joined;
    std::map<std::string, std::string> names;  // by id; the first in the alphabet has its blanks
    while (!realms.empty()) {
        auto items = realms.extract(realms.begin());
        // If the id is already known, emplace keeps the first name, and later spellings join it.
        const auto known =
            names.emplace(market_id(flavor, items.key()), market_key(flavor, items.key())).first;
        add_realm(joined, known->second, std::move(items));
    }
    realms = std::move(joined);
}

std::vector<std::string> name_numbered_markets(
    RealmMap& realms, const std::vector<std::string>& played, Flavor flavor) {
    std::vector<std::string> nameless, named, guessed;
    // Collected beforehand, because the loop below changes the map.
    for (const auto& [realm, items] : realms) (has_name(realm, flavor) ? named : nameless).push_back(realm);

    for (const auto& unnamed : nameless) {
        const auto fits = [&](const std::string& market) { return can_be(flavor, market, unnamed); };
        const auto market = std::ranges::find_if(played, fits);
        const bool isPlayed = market != played.end();
        const auto scanned = std::ranges::find_if(named, [&](const std::string& realm) {
            return isPlayed ? realm_distance(flavor, realm, *market) < 2 : fits(realm);
        });
        const bool isScanned = scanned != named.end();
        // Two numbers are two markets. A former name can be the same market as a number.
        const auto isOther = [&](const std::string& other) {
            // With the numbers 12 and 34 and no factions, each could be the other's market, so
            // neither is certain.
            return other != unnamed && is_number(other) && is_number(unnamed) && fits(other);
        };
        // Only in WoW Forever do all add-ons use the same names for markets.
        const bool isCertain = std::ranges::count_if(played, fits) == 1 &&
                               std::ranges::none_of(nameless, isOther) &&
                               (isScanned || flavor == Flavor::forever);

        auto items = realms.extract(unnamed);
        // The entry is already out of the map, so its prices are dropped here rather than mixed
        // into a scanned market that may be another one.
        if (isScanned && !isCertain) continue;
        const auto name = isScanned ? *scanned : isPlayed ? market_key(flavor, *market) : unnamed;
        if (!isCertain) guessed.push_back(name);
        add_realm(realms, name, std::move(items));
    }
    return guessed;
}

void add_realms(RealmMap& realms, RealmMap more) {
    // Moves the realms whose names are new. Those left behind exist in both maps, so at() below
    // finds them.
    realms.merge(more);
    for (auto& [realm, items] : more) {
        auto& known = realms.at(realm);
        for (auto& [id, item] : items) merge_market_observation(known, id, std::move(item));
    }
}

}  // namespace tallowick
