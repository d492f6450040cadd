#pragma once

#include <string>
#include <string_view>

#include "flavor.h"

// Auction houses are told apart by realm and faction: "Stormrage-Horde".
namespace tallowick {

// The add-ons write the faction behind the realm or keep it apart.
std::string normalize_realm_key(std::string_view key, std::string_view faction = {});

// Some add-ons write the names of realms without their blanks and hyphens.
std::string without_blanks(std::string_view realm);

// How well a market's key fits a realm that somebody names: 0 when it is the same, 1 when one of them leaves
// out the faction or, as some add-ons do, the blanks, 2 when it is another.
int realm_distance(std::string_view key, std::string_view realm);

// Where the market server files a realm. Only WoW Forever has rulesets; they stand in the place of its
// realms.
struct MarketPlace {
    std::string ruleset;
    std::string realm;
};
MarketPlace realm_ruleset_and_key(Flavor flavor, std::string_view realm);

}  // namespace tallowick
