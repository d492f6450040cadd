#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "games.h"

// Compares names, which players, the game and Warcraft Logs write in different ways.
namespace tallowick {

// The name without blanks at both ends. Empty if it contains no letter.
std::optional<std::string> filled(const std::optional<std::string>& name);

// A realm in the form that Warcraft Logs uses in addresses: "Azjol-Nerub" becomes "azjolnerub", and "Area 52"
// becomes "area-52".
std::string wcl_slug(std::string_view realm);

// The servers of Warcraft Logs that the realm can be. `realm` is its name in the game or in an address. WoW
// Forever has a server for each ruleset; if the realm does not tell the ruleset, it can be all of them.
std::vector<std::string> wcl_servers(Game game, std::string_view realm);

// Whether two names can mean the same realm. An empty name matches every realm.
bool may_be_same_realm(Game game, std::string_view one, std::string_view other);

// Whether two names can mean the same region of the game.
bool may_be_same_region(std::string_view one, std::string_view other);

// Removes all characters that cannot be in the name of a class or specialization or in a report's code. So
// nothing else can get into a query.
std::string plain_name(std::string_view name);
std::string plain_code(std::string_view code);

// Whether two names mean the same character. In WoW Forever characters have two names, which the game and the
// services join in different ways.
bool is_same_character(std::string_view one, std::string_view other);
std::string character_key(std::string_view name);

}  // namespace tallowick
