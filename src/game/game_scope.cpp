/*
 * Turns typed or received texts into a GameScope and reduces two scopes to comparable keys.
 * build_game_scope lowers the flavor before it calls normalize_ruleset, because that compares it
 * with "forever" exactly; other callers must pass it in lower case too. The realm keeps its
 * spelling and faction in the scope, and scope_realm_key strips them only for the comparison.
 */
#include "game_scope.h"

#include <algorithm>

#include "flavors.h"
#include "text.h"

namespace tallowick {
namespace {

constexpr std::size_t longestRegion = 8, longestRuleset = 24;

std::string ruleset_slug(std::string_view text) {
    auto slug = scope_slug(text, longestRuleset);
    // With dashes only, "RP PvP" and "rp_pvp" both give "rp-pvp", so ruleset_label needs one row
    // for them.
    std::replace_if(slug.begin(), slug.end(), [](char c) { return c == ' ' || c == '_'; }, '-');
    return slug;
}

// The usual name of a ruleset, whatever spelling or short form the text has. An unknown text is returned as
// it is.
std::string ruleset_label(const std::string& slug) {
    constexpr std::pair<std::string_view, std::string_view> labels[] = {
        {"hc", "hardcore"},
        {"rp", "roleplay"},
        {"normal", "pve"},
        {"rppvp", "roleplay-pvp"},
        {"rp-pvp", "roleplay-pvp"},
    };
    for (const auto& [written, label] : labels) {
        if (slug == written) return std::string(label);
    }
    return slug;
}

}  // namespace

std::string scope_slug(std::string_view text, std::size_t most) {
    std::string slug;
    for (const char c : lower(trim(text))) {
        // The limit counts kept characters, not those read: with a limit of 3, "EU (West)" gives
        // "eu " here.
        if (slug.size() == most) break;
        if ((c >= 'a' && c <= 'z') || (c >= '0' && c <= '9') || c == ' ' || c == '-' || c == '_') slug += c;
    }
    // Dropped characters or the cut can leave a blank at the end, so the slug is trimmed again:
    // "eu " becomes "eu".
    return std::string(trim(slug));
}

std::string_view strip_faction_suffix(std::string_view realm) {
    realm = trim(realm);
    for (const std::string_view suffix :
        {"-Horde", "-Alliance", "-Neutral", " Horde", " Alliance", " Neutral"}) {
        // A realm that is nothing but a suffix stays as it is, so the result does not become
        // empty. At most one suffix is removed.
        if (realm.size() <= suffix.size()) continue;
        const auto rest = realm.size() - suffix.size();
        if (equal_ignoring_case(realm.substr(rest), suffix)) return trim(realm.substr(0, rest));
    }
    return realm;
}

std::string normalize_ruleset(std::string_view flavor, std::string_view ruleset, std::string_view realm) {
    if (flavor != "forever") return "default";
    const auto given = ruleset_slug(ruleset);
    if (!given.empty() && given != "default") return ruleset_label(given);
    // Without a usable ruleset, the realm's name decides: "Normal-Horde" gives "normal" and then
    // "pve". If that is missing too, the ruleset is "pvp".
    const auto fromRealm = lower(strip_faction_suffix(realm));
    if (fromRealm.empty() || fromRealm == "default") return "pvp";
    return ruleset_label(ruleset_slug(fromRealm));
}

GameScope build_game_scope(
    std::string_view flavor, std::string_view region, std::string_view ruleset, std::string_view realm) {
    GameScope scope{lower(trim(flavor)), scope_slug(region, longestRegion), "", std::string(trim(realm))};
    if (scope.region.empty()) scope.region = "us";
    scope.ruleset = normalize_ruleset(scope.flavor, ruleset, realm);
    return scope;
}

GameScope game_scope_for_flavor(
    Flavor flavor, std::string_view region, std::string_view ruleset, std::string_view realm) {
    return build_game_scope(traits_of(flavor).scope, region, ruleset, realm);
}

std::string scope_realm_key(const GameScope& scope) {
    return scope.flavor == "forever" ? scope.ruleset : lower(strip_faction_suffix(scope.realm));
}

bool same_game_scope(const GameScope& one, const GameScope& other) {
    return one.flavor == other.flavor && scope_realm_key(one) == scope_realm_key(other);
}

}  // namespace tallowick
