/*
 * Checks two small decisions: whether a version belongs to a flavor, and whether a list of
 * processes contains the game.
 */
#include "clients.h"

#include <gtest/gtest.h>

#include "running.h"

namespace tallowick {

TEST(Clients, KnowTheVersionsOfTheirFlavor) {
    EXPECT_TRUE(flavor_accepts_version(Flavor::classic_era, " 1.15.7 "));
    EXPECT_FALSE(flavor_accepts_version(Flavor::retail, "10.2.7"));
    EXPECT_TRUE(flavor_accepts_version(Flavor::unknown, ""));
}

TEST(Running, FindsTheGameByNameOrFirstArgument) {
    EXPECT_TRUE(is_game_among({{1, "wowclassic.exe", {}}}));
    EXPECT_TRUE(
        is_game_among({{1, "bash", {}}, {2, "main", {"C:\\Games\\WoW\\_retail_\\WoW.exe", "-launch"}}}));
    // Neither a later argument nor a name that merely begins like the game's is a match.
    EXPECT_FALSE(is_game_among({{1, "less", {"less", "Wow.exe"}}, {2, "WowUp.exe", {}}}));
}

}  // namespace tallowick
