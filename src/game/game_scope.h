#pragma once

#include <string>
#include <string_view>

#include "flavor.h"

namespace tallowick {

// Players' data such as prices belong to one world of the game. This tells which.
struct GameScope {
    std::string flavor;
    std::string region;
    std::string ruleset;
    std::string realm;
};

// The texts may be typed by people or come from the server. Letter case, blanks and faction suffixes are
// ignored.
GameScope build_game_scope(
    std::string_view flavor, std::string_view region, std::string_view ruleset, std::string_view realm);
GameScope game_scope_for_flavor(
    Flavor flavor, std::string_view region, std::string_view ruleset, std::string_view realm);

// In the "forever" flavor, worlds differ by ruleset; in all other flavors, by realm. The region is ignored.
bool same_game_scope(const GameScope& one, const GameScope& other);
std::string scope_realm_key(const GameScope& scope);

std::string normalize_ruleset(std::string_view flavor, std::string_view ruleset, std::string_view realm);

// Removes the faction: "Stonegarde-Horde" becomes "Stonegarde".
std::string_view strip_faction_suffix(std::string_view realm);

// At most `most` of the text's ASCII letters, digits, blanks, "-" and "_", in lower case.
std::string scope_slug(std::string_view text, std::size_t most);

}  // namespace tallowick
