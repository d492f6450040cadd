#include "wcl_api.h"

#include <gtest/gtest.h>

namespace tallowick {
namespace {

TEST(WclApi, EachVersionOfTheGameHasItsSite) {
    struct {
        Flavor flavor;
        std::optional<std::string> site;
        std::string api, page;
    } cases[] = {
        {Flavor::retail, {}, "www", "www"},
        {Flavor::classic_ptr, {}, "classic", "classic"},
        {Flavor::forever, {}, "fresh", "forever"},
        {Flavor::retail, "SoD", "vanilla", "sod"},
        {Flavor::classic_era, " classic ", "vanilla", "vanilla"},
        {Flavor::classic_anniversary, "evil.example/", "fresh", "fresh"},
    };
    for (const auto& [flavor, site, api, page] : cases) {
        EXPECT_EQ(wcl_api_endpoint(flavor, site), "https://" + api + ".warcraftlogs.com/api/v2/client");
        EXPECT_EQ(wcl_site_base(flavor, site), "https://" + page + ".warcraftlogs.com");
    }
}

TEST(WclApi, ATokenServesItsOwnClientUntilTwoMinutesBeforeItsEnd) {
    WclTokenCache tokens;
    tokens.keep({"mine", "token", 1121});
    EXPECT_EQ(tokens.find("mine", 1000), "token");
    EXPECT_EQ(tokens.find("mine", 1001), std::nullopt);
    EXPECT_EQ(tokens.find("other", 1000), std::nullopt);
    tokens.forget("another token");
    EXPECT_EQ(tokens.find("mine", 1000), "token");
    tokens.forget("token");
    EXPECT_EQ(tokens.find("mine", 1000), std::nullopt);
    tokens.keep({"mine", "token", 1121});
    tokens.clear();
    EXPECT_EQ(tokens.find("mine", 1000), std::nullopt);
}

}  // namespace
}  // namespace tallowick
