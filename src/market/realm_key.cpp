/*
 * Brings the many spellings of a market into one form and compares them. normalize_realm_key puts
 * the faction behind a hyphen, market_key then applies the rules of the flavor, and market_id
 * removes case, blanks and hyphens. realm_distance builds on all three, so a change to one of them
 * also changes which markets count as equal.
 */
#include "realm_key.h"

#include <algorithm>

#include "flavors.h"
#include "game_scope.h"
#include "text.h"

namespace tallowick {
namespace {

constexpr std::string_view factions[] = {"Alliance", "Horde", "Neutral"};
constexpr std::size_t longestRuleset = 24;

constexpr ByGame<bool> haveSharedHouses{
    .retail = true, .mists = true, .burning_crusade = false, .era = false, .forever = false};
// In its first weeks, WoW Forever had realms such as "CAMWOWEU5Realm2PvP", several for each ruleset.
constexpr std::string_view firstForeverRealms = "CAMWOW";

bool ends_ignoring_case(std::string_view text, std::string_view end) {
    return text.size() >= end.size() && equal_ignoring_case(text.substr(text.size() - end.size()), end);
}

std::string_view canonical_faction(std::string_view faction) {
    for (const auto known : factions) {
        if (equal_ignoring_case(faction, known)) return known;
    }
    return faction;
}

// Known names are looked up without regard to case, so "RP" gives "roleplay". Another name becomes
// a label of at most 24 characters: "My Realm!" gives "my-realm". If no character is left, it is
// "pvp".
std::string ruleset_of(std::string_view realm) {
    constexpr std::pair<std::string_view, std::string_view> rulesets[] = {
        {"", "pvp"},
        {"default", "pvp"},
        {"hc", "hardcore"},
        {"normal", "pve"},
        {"rp-pvp", "roleplay-pvp"},
        {"rppvp", "roleplay-pvp"},
        {"roleplay pvp", "roleplay-pvp"},
        {"rp", "roleplay"},
    };
    const auto name = ascii_lower(strip_faction_suffix(realm));
    for (const auto& [written, ruleset] : rulesets) {
        if (name == written) return std::string(ruleset);
    }
    std::string label;
    for (const char c : name) {
        if (label.size() == longestRuleset) break;
        if (is_ascii_letter_or_digit(c) || c == '_' || c == '-') label += c;
        if (c == ' ') label += '-';
    }
    return label.empty() ? "pvp" : label;
}

}  // namespace

std::string normalize_realm_key(std::string_view key, std::string_view faction) {
    key = trim(key);
    faction = canonical_faction(trim(faction));
    if (!faction.empty()) {
        // Here every blank becomes a hyphen, while the loop below keeps those within the realm's
        // name: "Golden Plains Horde" gives "Golden-Plains-Horde" or "Golden Plains-Horde". So
        // keys should be compared with market_id, not as text.
        if (ends_ignoring_case(key, faction)) return replace_all(key, " ", "-");
        return std::string(key) + "-" + std::string(faction);
    }
    for (const auto known : factions) {
        const auto suffix = " " + std::string(known);
        if (key.size() == suffix.size() || !ends_ignoring_case(key, suffix)) continue;
        return std::string(trim(key.substr(0, key.size() - suffix.size()))) + "-" + std::string(known);
    }
    return std::string(key);
}

std::string without_blanks(std::string_view realm) {
    return replace_all(replace_all(realm, " ", ""), "-", "");
}

std::string_view realm_of_market(std::string_view key) {
    for (const auto faction : factions) {
        if (ends_ignoring_case(key, "-" + std::string(faction)))
            return key.substr(0, key.size() - faction.size() - 1);
    }
    return key;
}

std::string market_key(Flavor flavor, std::string_view written) {
    const auto key = normalize_realm_key(written);
    const auto game = traits_of(flavor).game;
    if (game && haveSharedHouses[*game]) return without_blanks(realm_of_market(key));
    // Only what follows the last digit is kept: "CAMWOWEU5Realm2PvP" gives "PvP". Without a digit,
    // find_last_of returns npos, and npos + 1 is 0, so the whole key stays.
    if (game == Game::forever && key.starts_with(firstForeverRealms))
        return key.substr(key.find_last_of("0123456789") + 1);
    return key;
}

std::string market_id(Flavor flavor, std::string_view written) {
    return ascii_lower(without_blanks(market_key(flavor, written)));
}

int realm_distance(Flavor flavor, std::string_view key, std::string_view realm) {
    if (market_id(flavor, key) == market_id(flavor, realm)) return 0;
    const auto one = market_key(flavor, key), other = market_key(flavor, realm);
    const auto name = realm_of_market(one), otherName = realm_of_market(other);
    // realm_of_market returns the key unchanged if it has no faction. So "Firemaw" and
    // "Firemaw-Horde" have distance 1, but "Firemaw-Alliance" and "Firemaw-Horde" have 2, as
    // neither lacks one.
    const bool lacksFaction = name == one || otherName == other;
    return lacksFaction && market_id(flavor, name) == market_id(flavor, otherName) ? 1 : 2;
}

MarketPlace realm_ruleset_and_key(Flavor flavor, std::string_view realm) {
    auto key = normalize_realm_key(realm);
    // The parts in braces are evaluated from left to right, so the ruleset is read before the key
    // is moved away.
    return {flavor == Flavor::forever ? ruleset_of(key) : "default", std::move(key)};
}

}  // namespace tallowick
