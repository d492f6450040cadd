/*
 * Holds the companion add-on against the program's own flavor tables, in both directions. The
 * first test turns each version of each flavor into an interface number, passes them all to a Lua
 * script in one call and compares its output with lines built in the same loop. The second reads
 * the numbers in the `.toc` file and turns them back into versions. Paths are relative, so the
 * tests must start in the folder that holds `tests` and `companion`.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>

#include "files.h"
#include "flavors.h"
#include "text.h"
#include "write_file.h"

namespace tallowick {
namespace {

// Version "1.15." is interface 11500.
std::string interface_of(std::string_view version) {
    const auto parts = split(version, '.');
    const auto part = [&](std::size_t at) { return parse_whole<unsigned>(parts[at]).value_or(0); };
    return std::to_string(10'000 * part(0) + 100 * part(1));
}

TEST(CompanionGames, AreThoseOfTheDesktop) {
    std::string numbers, expected;
    for (const auto& [folder, flavor] : flavor_folders()) {
        for (const auto version : traits_of(flavor).versions) {
            const auto number = interface_of(version);
            EXPECT_TRUE(flavor_accepts_interface(flavor, number)) << number;
            numbers += " " + number;
            // One line for each number, in the order of `numbers`, because the two texts are
            // compared as a whole.
            expected += std::string(traits_of(flavor).scope) + " " +
                        std::string(text_of(*traits_of(flavor).game)) + "\n";
        }
    }
    const TemporaryFolder folder;
    const auto told = folder.path() / "told";
    ASSERT_EQ(std::system(("lua5.1 tests/companion/games.lua" + numbers + " >" + told.native()).c_str()), 0);
    EXPECT_EQ(read_file(told), expected) << numbers;
}

// The game does not load an add-on if its `.toc` file does not name the game's version.
TEST(CompanionGames, AreNamedInTheTableOfContents) {
    const auto contents = read_file("companion/TallowickCompanion/TallowickCompanion.toc").value_or("");
    constexpr std::string_view key = "## Interface: ";
    const auto begin = contents.find(key) + key.size();
    const auto numbers = contents.substr(begin, contents.find('\n', begin) - begin);
    for (const auto& [folder, flavor] : flavor_folders()) {
        const auto isOfIt = [&](std::string_view text) {
            const auto number = parse_whole<unsigned>(trim(text)).value_or(0);
            // The last two digits are the patch and are dropped: 11507 gives "1.15.", and 120107
            // gives "12.1.".
            const auto version =
                std::to_string(number / 10'000) + "." + std::to_string(number / 100 % 100) + ".";
            return flavor_accepts_version(flavor, version);
        };
        EXPECT_TRUE(std::ranges::any_of(split(numbers, ','), isOfIt)) << traits_of(flavor).label;
    }
}

}  // namespace
}  // namespace tallowick
