#include "numbered_markets.h"

#include <algorithm>

#include "game_scope.h"
#include "realm_key.h"
#include "text.h"

namespace tallowick {
namespace {

bool is_number(const std::string& market) {
    const auto name = strip_faction_suffix(market);
    return !name.empty() && std::ranges::all_of(name, is_digit);
}

// Whether the names can mean markets of the same faction. In Retail, markets have no faction.
bool same_faction(const std::string& one, const std::string& other) {
    const auto faction = one.substr(strip_faction_suffix(one).size());
    const auto otherFaction = other.substr(strip_faction_suffix(other).size());
    return faction.empty() || otherFaction.empty() || equal_ignoring_case(faction, otherFaction);
}

// In other games, both factions share a market. Its name is the realm's name without blanks.
std::string usual_name(const std::string& market, Flavor flavor) {
    return flavor == Flavor::forever ? market : without_blanks(strip_faction_suffix(market));
}

}  // namespace

std::vector<std::string> name_numbered_markets(
    RealmMap& realms, const std::vector<std::string>& played, Flavor flavor) {
    std::vector<std::string> numbered, named, guessed;
    for (const auto& [realm, items] : realms) (is_number(realm) ? numbered : named).push_back(realm);

    for (const auto& number : numbered) {
        const auto fits = [&](const std::string& market) { return same_faction(market, number); };
        const auto market = std::ranges::find_if(played, fits);
        const bool isPlayed = market != played.end();
        const auto scanned = std::ranges::find_if(named, [&](const std::string& realm) {
            return isPlayed ? realm_distance(realm, *market) < 2 : fits(realm);
        });
        const bool isScanned = scanned != named.end();
        // Only in WoW Forever do all add-ons use the same names for markets.
        const bool isCertain = std::ranges::count_if(played, fits) == 1 &&
                               std::ranges::count_if(numbered, fits) == 1 &&
                               (isScanned || flavor == Flavor::forever);

        auto items = realms.extract(number);
        if (isScanned && !isCertain) continue;
        items.key() = isScanned ? *scanned : isPlayed ? usual_name(*market, flavor) : number;
        if (!isCertain) guessed.push_back(items.key());
        RealmMap more;
        more.insert(std::move(items));
        add_realms(realms, std::move(more));
    }
    return guessed;
}

void add_realms(RealmMap& realms, RealmMap more) {
    realms.merge(more);
    for (auto& [realm, items] : more) {
        auto& known = realms.at(realm);
        for (auto& [id, item] : items) merge_market_observation(known, id, std::move(item));
    }
}

}  // namespace tallowick
