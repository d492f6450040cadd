#pragma once

#include <string>
#include <string_view>

#include "flavor.h"

// An auction house is identified by its realm and faction: "Stormrage-Horde".
namespace tallowick {

// Some add-ons write the faction after the realm, others store it separately.
std::string normalize_realm_key(std::string_view key, std::string_view faction = {});

// Some add-ons write realms without their blanks and hyphens.
std::string without_blanks(std::string_view realm);

// How well a market's key fits a realm's name: 0 if they are equal, 1 if only the faction or the blanks are
// missing in one of them, 2 if they are different.
int realm_distance(std::string_view key, std::string_view realm);

// The name under which the market server stores a realm. Only WoW Forever has rulesets, which replace the
// realm.
struct MarketPlace {
    std::string ruleset;
    std::string realm;
};
MarketPlace realm_ruleset_and_key(Flavor flavor, std::string_view realm);

}  // namespace tallowick
