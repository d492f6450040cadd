#pragma once

#include <string>
#include <string_view>

#include "flavor.h"

// An auction house is identified by its realm and faction: "Stormrage-Horde". On Retail and Mists of Pandaria
// both factions share it: "Stormrage".
namespace tallowick {

// Some add-ons write the faction after the realm, others store it separately.
std::string normalize_realm_key(std::string_view key, std::string_view faction = {});

// Some add-ons write realms without their blanks and hyphens.
std::string without_blanks(std::string_view realm);

// The key of a market as today's Auctionator would write it, whatever an older version or another add-on
// wrote. The blanks of a realm's name can be missing.
std::string market_key(Flavor flavor, std::string_view written);

// The same text for all spellings of a market.
std::string market_id(Flavor flavor, std::string_view written);

// A market's key without the faction.
std::string_view realm_of_market(std::string_view key);

// How well a market's key fits a realm's name: 0 if they mean the same market in any spelling, 1 if only the
// faction is missing in one of them, 2 if they are different.
int realm_distance(Flavor flavor, std::string_view key, std::string_view realm);

// The name under which the market server stores a realm. Only WoW Forever has rulesets, which replace the
// realm.
struct MarketPlace {
    std::string ruleset;
    std::string realm;
};
MarketPlace realm_ruleset_and_key(Flavor flavor, std::string_view realm);

}  // namespace tallowick
