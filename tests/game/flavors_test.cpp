#include "flavors.h"

#include <gtest/gtest.h>

namespace tallowick {

TEST(Flavors, KnowTheirGameVersions) {
    struct {
        Flavor flavor;
        std::string_view version;
        bool accepted;
    } cases[] = {
        {Flavor::classic_era, " 1.15.7 ", true},
        {Flavor::classic_era, "11.5.0", false},
        {Flavor::retail, "10.2.7", false},
        {Flavor::retail_ptr, "12.0.1", true},
        {Flavor::classic_ptr, "5.5.0", true},
        {Flavor::unknown, "", true},
    };
    for (const auto& [flavor, version, accepted] : cases) {
        EXPECT_EQ(flavor_accepts_version(flavor, version), accepted) << version;
    }
}

}  // namespace tallowick
