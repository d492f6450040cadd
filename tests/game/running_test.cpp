/*
 * Checks that a process counts as the running game by its name or its first argument, but not by
 * later arguments.
 */
#include "running.h"

#include <gtest/gtest.h>

namespace tallowick {

TEST(Running, FindsTheGameByNameOrFirstArgument) {
    EXPECT_TRUE(is_game_among({{1, "wowclassic.exe", {}}}));
    EXPECT_TRUE(
        is_game_among({{1, "bash", {}}, {2, "main", {"C:\\Games\\WoW\\_retail_\\WoW.exe", "-launch"}}}));
    EXPECT_FALSE(is_game_among({{1, "less", {"less", "Wow.exe"}}, {2, "WowUp.exe", {}}}));
}

}  // namespace tallowick
