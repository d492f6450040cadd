/*
 * Checks which Warcraft Logs host is asked, how long a token is reused, and how a session shares
 * answers and budgets its points. The present time is passed in as a number, so expiry is tested
 * without waiting.
 */
#include "wcl_api.h"

#include <gtest/gtest.h>

namespace tallowick {
namespace {

// The site text goes before the flavor, and the API host may differ from the page host: "SoD" on
// retail asks vanilla but links to sod. Text that names no site, like the last one, leaves the
// flavor's own host.
TEST(WclApi, EachVersionOfTheGameHasItsSite) {
    struct {
        Flavor flavor;
        std::optional<std::string> site;
        std::string api, page;
    } cases[] = {
        {Flavor::retail, {}, "www", "www"},
        {Flavor::classic_ptr, {}, "classic", "classic"},
        {Flavor::forever, {}, "forever", "forever"},
        {Flavor::retail, "SoD", "vanilla", "sod"},
        {Flavor::classic_era, " classic ", "vanilla", "vanilla"},
        {Flavor::classic_anniversary, "evil.example/", "fresh", "fresh"},
    };
    for (const auto& [flavor, site, api, page] : cases) {
        EXPECT_EQ(wcl_api_endpoint(flavor, site), "https://" + api + ".warcraftlogs.com/api/v2/client");
        EXPECT_EQ(wcl_site_base(flavor, site), "https://" + page + ".warcraftlogs.com");
    }
}

TEST(WclApi, AnExpansionTellsTheGame) {
    const std::pair<std::uint32_t, std::optional<Flavor>> cases[] = {
        {6, Flavor::retail},
        {1001, Flavor::classic_anniversary},
        {1003, std::nullopt},  // Cataclysm Classic, which nobody can play now
        {1004, Flavor::classic},
        {2000, Flavor::classic_era},
        {3001, Flavor::forever},
    };
    for (const auto& [expansion, flavor] : cases) EXPECT_EQ(flavor_of_wcl_expansion(expansion), flavor);
}

// With an end of 1121, 121 seconds remain at 1000 and the token is given out; at 1001 only 120
// remain and it is not.
TEST(WclApi, ATokenServesItsOwnSiteAndClientUntilTwoMinutesBeforeItsEnd) {
    WclTokenCache tokens;
    tokens.keep({"www", "mine", "token", 1121});
    tokens.keep({"forever", "mine", "another token", 1121});
    EXPECT_EQ(tokens.find("www", "mine", 1000), "token");
    EXPECT_EQ(tokens.find("www", "mine", 1001), std::nullopt);
    EXPECT_EQ(tokens.find("www", "other", 1000), std::nullopt);
    EXPECT_EQ(tokens.find("fresh", "mine", 1000), std::nullopt);
    tokens.forget("token");
    EXPECT_EQ(tokens.find("www", "mine", 1000), std::nullopt);
    EXPECT_EQ(tokens.find("forever", "mine", 1000), "another token");
    tokens.clear();
    EXPECT_EQ(tokens.find("forever", "mine", 1000), std::nullopt);
}

TEST(WclApi, WhoAsksMeanwhileWaitsForTheSameAnswer) {
    WclSession session;
    std::promise<WclAnswer> slow;
    // This callable blocks until set_value below, on this same thread, so ask_once has to return
    // before the callable is done.
    const auto first = session.ask_once("rankings", [&] { return slow.get_future().get(); });
    const auto second = session.ask_once("rankings", [] { return WclAnswer{"another"}; });
    slow.set_value({"slow"});
    EXPECT_EQ(first.get().data + ' ' + second.get().data, "slow slow");
    // The answer is shared only while the question is pending: once it is delivered, the same key
    // runs its new callable.
    EXPECT_EQ(session.ask_once("rankings", [] { return WclAnswer{"new"}; }).get().data, "new");
}

TEST(WclApi, DetailsLeaveEnoughPointsForARaid) {
    WclSession session;
    EXPECT_TRUE(session.can_spare(50, 0));  // nothing is known yet
    session.learn({.points = 1000, .end = 3600, .rankingPoints = 250, .spentOnRankings = 60});
    EXPECT_TRUE(session.can_spare(50, 0));
    EXPECT_FALSE(session.can_spare(100, 0));
    // At 3600 the learned period has ended, so its figures no longer hold back a request that was
    // refused at 0.
    EXPECT_TRUE(session.can_spare(100, 3600));  // the next hour
    session.learn({.points = 3600, .end = 3600, .spentOnRankings = 900});
    EXPECT_TRUE(session.can_spare(100, 0));
}

}  // namespace
}  // namespace tallowick
