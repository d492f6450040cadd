#include "realm_key.h"

#include "game_scope.h"
#include "text.h"

namespace tallowick {
namespace {

constexpr std::string_view factions[] = {"Alliance", "Horde", "Neutral"};
constexpr std::size_t longestRuleset = 24;

bool ends_ignoring_case(std::string_view text, std::string_view end) {
    return text.size() >= end.size() && equal_ignoring_case(text.substr(text.size() - end.size()), end);
}

std::string_view canonical_faction(std::string_view faction) {
    for (const auto known : factions) {
        if (equal_ignoring_case(faction, known)) return known;
    }
    return faction;
}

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

int realm_distance(std::string_view key, std::string_view realm) {
    const auto one = normalize_realm_key(key), other = normalize_realm_key(realm);
    if (equal_ignoring_case(one, other)) return 0;
    const auto name = strip_faction_suffix(one), otherName = strip_faction_suffix(other);
    if (!equal_ignoring_case(without_blanks(name), without_blanks(otherName))) return 2;
    const auto faction = one.substr(name.size()), otherFaction = other.substr(otherName.size());
    return faction.empty() || otherFaction.empty() || equal_ignoring_case(faction, otherFaction) ? 1 : 2;
}

MarketPlace realm_ruleset_and_key(Flavor flavor, std::string_view realm) {
    auto key = normalize_realm_key(realm);
    return {flavor == Flavor::forever ? ruleset_of(key) : "default", std::move(key)};
}

}  // namespace tallowick
