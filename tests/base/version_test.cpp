/*
 * Reads version tags as people write them and compares them. A text that cannot be read gives no
 * version, and such a text does not count as older than another.
 */
#include "version.h"

#include <gtest/gtest.h>

namespace tallowick {

TEST(Version, ReadsWhatPeopleTag) {
    struct {
        // Small v's may stand before a capital one but not after it. The long number is 2 to the
        // power of 64, one more than 64 bits hold.
        std::string_view text;
        std::optional<Version> version;
    } cases[] = {
        {"v1.2.3", Version{1, 2, 3}},
        {"vvV2", Version{2, 0, 0}},
        {"Vv2", std::nullopt},
        {" 1.2.3-beta ", Version{1, 2, 3}},
        {"1.2.3.4", Version{1, 2, 3}},
        {"+1.+2", Version{1, 2, 0}},
        {"1..2", std::nullopt},
        {"1.2.3+build", std::nullopt},
        {"18446744073709551616", std::nullopt},
        {"", std::nullopt},
    };
    for (const auto& [text, version] : cases) EXPECT_EQ(parse_version(text), version) << text;
}

TEST(Version, IsNewerOnlyWhenLater) {
    EXPECT_TRUE(is_newer_version("0.107.5", "v0.108"));
    EXPECT_FALSE(is_newer_version("0.107.5", "0.107.5-hotfix"));
    EXPECT_FALSE(is_newer_version("x", "1"));
}

}  // namespace tallowick
