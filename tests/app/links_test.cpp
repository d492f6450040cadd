/*
 * Holds the three link parsers to links that are meant for them and to near misses, which have to
 * come back as nullopt. Scheme, path and query together decide what a link is, so a text that
 * suits one parser can be refused by another.
 */
#include "links.h"

#include <gtest/gtest.h>

namespace tallowick {

TEST(Links, RecognisesInstallLinks) {
    struct {
        std::string_view link;
        // Ids stay text: %20007 decodes to a space and 007, and the zeros outlive the trimming.
        std::optional<DeepLinkInstall> install;
    } cases[] = {
        {"curseforge://install?addonId=123&fileId=456", {{"123", "456"}}},
        {" CURSEFORGE://install?ProjectID=%20007 ", {{"007", std::nullopt}}},
        {"curseforge://x?id=1&modid=2&id=none", {{"2", std::nullopt}}},
        {"curseforge://99/12/34", {{"12", "34"}}},
        {"curseforge://x/12/34?fileId=5", {{"12", "5"}}},
        {"curseforge:12", std::nullopt},
        {"curseforge://x?addonId=12a", std::nullopt},
        {"tallowick://install?addonId=5", {{"5", std::nullopt}}},
        {"tallowick://auth/callback?code=7&state=8", std::nullopt},
        {"tallowick://guide?pack=7&id=7", std::nullopt},
        {"tallowick://guide?id=", std::nullopt},
        {"https://example.com/12/34", std::nullopt},
        {"/usr/bin/tallowick", std::nullopt},
    };
    for (const auto& [link, install] : cases) EXPECT_EQ(parse_deeplink(link), install) << link;
}

TEST(Links, RecognisesSignInCallbacks) {
    EXPECT_EQ(parse_auth_callback_url("tallowick://AUTH/callback?code=a+b&state=s"),
        (SignInCallback{"a b", "s", std::nullopt}));
    // An error callback needs neither code nor state, and the description is reported in place of
    // the short error.
    EXPECT_EQ(parse_auth_callback_url("tallowick://x/bnet/CallBack?error=no&error_description=why"),
        (SignInCallback{std::nullopt, std::nullopt, "why"}));
    // State alone is neither a sign-in nor an error.
    EXPECT_EQ(parse_auth_callback_url("tallowick://auth/callback?state=s"), std::nullopt);
    EXPECT_EQ(parse_auth_callback_url("curseforge://auth?code=1"), std::nullopt);
}

TEST(Links, RecognisesGuideLinks) {
    EXPECT_EQ(parse_guide_deeplink("tallowick://Guide-Pack?slug=x&flavor=forever"),
        (GuideDeepLink{"x", "forever"}));
    EXPECT_EQ(parse_guide_deeplink("tallowick://guide?flavor=forever"), std::nullopt);
}

}  // namespace tallowick
