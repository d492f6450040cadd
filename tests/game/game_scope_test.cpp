/*
 * Builds game scopes from loosely written text, compares them, and normalizes realm names and
 * rulesets.
 */
#include "game_scope.h"

#include <gtest/gtest.h>

namespace tallowick {

TEST(GameScope, TellsWorldsApart) {
    const auto scope = build_game_scope(" Classic_Era ", "EU", "", " Stonegarde-Horde");
    EXPECT_EQ(scope.flavor, "classic_era");
    EXPECT_EQ(scope.region, "eu");
    EXPECT_EQ(scope.ruleset, "default");
    EXPECT_EQ(scope.realm, "Stonegarde-Horde");
    // Region, ruleset, letter case and faction suffix all differ here, yet the scopes count as the
    // same. In the next check the flavor alone sets them apart.
    EXPECT_TRUE(
        same_game_scope(scope, game_scope_for_flavor(Flavor::classic_era, "us", "pvp", "stonegarde")));
    EXPECT_FALSE(same_game_scope(scope, game_scope_for_flavor(Flavor::classic, "eu", "", "Stonegarde")));
    EXPECT_EQ(build_game_scope("retail", "?!", "", "").region, "us");
}

TEST(GameScope, CutsOneFactionSuffix) {
    // One separator goes with the faction, so the space is cut in the second row and the hyphen
    // stays. A realm that is just Horde is kept whole.
    const std::pair<std::string_view, std::string_view> cases[] = {
        {"Stonegarde-HORDE", "Stonegarde"},
        {"Stonegarde- Alliance", "Stonegarde-"},
        {"Horde", "Horde"},
        {" Ясеневый лес ", "Ясеневый лес"},
    };
    for (const auto& [realm, cut] : cases) EXPECT_EQ(strip_faction_suffix(realm), cut);
}

TEST(GameScope, ReadsRulesetsAsPeopleWriteThem) {
    struct {
        std::string_view ruleset, realm, label;
    } cases[] = {
        {"RP PvP", "", "roleplay-pvp"},
        {"Normal", "", "pve"},
        {"HC", "", "hardcore"},
        {"Seasonal Fresh", "", "seasonal-fresh"},
        {"", "Hardcore-Horde", "hardcore"},
        {"default", "rp pvp", "roleplay-pvp"},
        {"", "roleplay_pvp", "roleplay-pvp"},
        {"", "", "pvp"},
        {"", "Stone Garde", "stone-garde"},
    };
    for (const auto& [ruleset, realm, label] : cases) {
        // An empty or default ruleset leaves the label to the realm, and with both empty it is
        // pvp.
        EXPECT_EQ(normalize_ruleset("forever", ruleset, realm), label) << ruleset << "/" << realm;
        // Retail gives default for the same input.
        EXPECT_EQ(normalize_ruleset("retail", ruleset, realm), "default");
    }
}

}  // namespace tallowick
