/*
 * Two tables run versions and add-on interface numbers through the flavor checks. Each row is one
 * call, and its input is printed when the result differs.
 */
#include "flavors.h"

#include <gtest/gtest.h>

namespace tallowick {

TEST(Flavors, KnowTheirGameVersions) {
    // The spaces around 1.15.7 must not matter, and the unknown flavor accepts even an empty
    // version.
    struct {
        Flavor flavor;
        std::string_view version;
        bool accepted;
    } cases[] = {
        {Flavor::classic_era, " 1.15.7 ", true},
        {Flavor::classic_era, "11.5.0", false},
        {Flavor::retail, "11.2.7", false},
        {Flavor::retail_ptr, "12.0.1", true},
        {Flavor::classic_ptr, "5.5.0", true},
        {Flavor::unknown, "", true},
    };
    for (const auto& [flavor, version, accepted] : cases) {
        EXPECT_EQ(flavor_accepts_version(flavor, version), accepted) << version;
    }
}

// The numbers form a comma-separated list, with or without a space, and one fitting number is
// enough: 120000 gets the second row accepted although 110207 alone is refused below.
TEST(Flavors, KnowTheAddonsThatWereMadeForThem) {
    struct {
        Flavor flavor;
        const char* numbers;
        bool accepted;
    } cases[] = {
        {Flavor::retail, "110207, 50504", false},
        {Flavor::retail, "120000, 110207", true},
        {Flavor::retail, "50504, 11509", false},
        {Flavor::classic_era, "120105,11404", true},
        {Flavor::classic_era, "120105, 16001", false},
        {Flavor::classic_anniversary, "11509", false},
        {Flavor::forever, "16001", true},
        {Flavor::forever, "110002", true},
        {Flavor::forever, "11509, 50504", false},
    };
    for (const auto& [flavor, numbers, accepted] : cases)
        EXPECT_EQ(flavor_accepts_interface(flavor, numbers), accepted) << numbers;
    EXPECT_TRUE(flavor_refuses_interface(Flavor::retail, "110207"));
    // A list without numbers gives no ground for a refusal.
    EXPECT_FALSE(flavor_refuses_interface(Flavor::retail, ""));
    EXPECT_FALSE(flavor_refuses_interface(Flavor::classic_era, "11404"));
}

}  // namespace tallowick
