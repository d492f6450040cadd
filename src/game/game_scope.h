#pragma once

#include <string>
#include <string_view>

#include "flavor.h"

namespace tallowick {

// The game world that a piece of a player's data belongs to.
struct GameScope {
    std::string flavor;
    std::string region;
    std::string ruleset;
    std::string realm;
};

// The texts may come from people or the server: letter case, blanks and faction suffixes do not matter.
GameScope build_game_scope(
    std::string_view flavor, std::string_view region, std::string_view ruleset, std::string_view realm);
GameScope game_scope_for_flavor(
    Flavor flavor, std::string_view region, std::string_view ruleset, std::string_view realm);

// Worlds of the "forever" flavor are told by their ruleset, all others by their realm; the region
// does not matter.
bool same_game_scope(const GameScope& one, const GameScope& other);
std::string scope_realm_key(const GameScope& scope);

std::string normalize_ruleset(std::string_view flavor, std::string_view ruleset, std::string_view realm);

// "Stonegarde-Horde" is the realm "Stonegarde".
std::string_view strip_faction_suffix(std::string_view realm);

// At most `most` of the text's ASCII letters, digits, blanks, "-" and "_", in lower case.
std::string scope_slug(std::string_view text, std::size_t most);

}  // namespace tallowick
