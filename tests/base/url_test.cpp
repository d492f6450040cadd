/*
 * Takes addresses apart and puts queries together, comparing each part with what a browser would
 * make of the same text. It covers web addresses as well as schemes that have no host.
 */
#include "url.h"

#include <gmock/gmock.h>

using namespace tallowick;
using testing::ElementsAre;
using testing::Pair;

TEST(Url, IsTakenApartAsBrowsersDo) {
    struct {
        std::string_view text, scheme, host, path, query;
    } cases[] = {
        {" CurseForge://install?addonId=3358\n", "curseforge", "install", "", "addonId=3358"},
        {"curseforge:3358", "curseforge", "-", "3358", ""},
        {"tallowick://Auth/Callback?code=a%20b#top", "tallowick", "Auth", "/Callback", "code=a%20b"},
        {"tallowick:///x", "tallowick", "", "/x", ""},
        {"tallowick:/a/./b/../c/..", "tallowick", "-", "/a/", ""},
        {"HTTPS:\\\\Example.COM:443\\a b", "https", "example.com", "/a%20b", ""},
        {"http://user:pass@[::1]:8080?x", "http", "[::1]", "/", "x"},
        {"mailto:someone@example.com", "mailto", "-", "someone@example.com", ""},
    };
    for (const auto& [text, scheme, host, path, query] : cases) {
        const auto url = parse_url(text);
        ASSERT_TRUE(url) << text;
        EXPECT_EQ(url->scheme, scheme);
        EXPECT_EQ(url->host.value_or("-"), host) << text;
        EXPECT_EQ(url->path, path) << text;
        EXPECT_EQ(url->query, query) << text;
    }
    // Refused are texts without a proper scheme, https without a host, a blank in the host, and
    // ports that are no number, exceed 65535 or lack a host.
    for (const auto* text :
        {"", "3358", "/a", "1a:b", "https://", "https://a b/", "x://a:b", "x://a:70000", "x://:1"})
        EXPECT_FALSE(parse_url(text)) << text;
}

TEST(Url, QueryIsReadAndWrittenLikeAForm) {
    // The empty part between `&&` gives no pair, the value of `c` keeps its second equals sign,
    // and broken percent codes stay unchanged.
    EXPECT_THAT(parse_url("x://y?a=1+2%2B3&&b&c=%zz=%4")->query_pairs(),
        ElementsAre(Pair("a", "1 2+3"), Pair("b", ""), Pair("c", "%zz=%4")));
    EXPECT_EQ(
        form_encode({{"q", "topic:wow addon~"}, {"ids", "[1,2]"}}), "q=topic%3Awow+addon%7E&ids=%5B1%2C2%5D");
    EXPECT_EQ(percent_encode("../é ~"), "..%2F%C3%A9%20~");
}
