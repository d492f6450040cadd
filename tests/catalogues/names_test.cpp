/*
 * Feeds tables of input text to the functions that shorten add-on names, read addresses, build
 * search texts, parse numbers and turn BBCode into HTML, and compares the results exactly. No test
 * needs a server or leaves state for another. A failed row does not stop its loop, and the input
 * streamed after the check tells which row it was. The rows set limits as well as normal results,
 * so a change to one of these functions has to fit the odd inputs too.
 */
#include <gtest/gtest.h>

#include "addon_names.h"
#include "bbcode.h"
#include "curseforge.h"
#include "curseforge_mirror.h"
#include "github.h"

namespace tallowick {

// The key is in lower case, without spaces and punctuation. The order of the endings matters: "Foo
// Addon (Classic)" loses the brackets and then "Addon", but in "Foo (Classic) Addon" the brackets
// are not at the end, so "classic" stays in the key. A name that is nothing but such a word, like
// "Classic", is kept whole.
TEST(AddonNames, FoldsWhatPeopleAppend) {
    struct {
        std::string_view name, key;
    } cases[] = {
        {"  ElvUI - Retail ", "elvui"},
        {"Details! Damage Meter", "details"},
        {"Classic", "classic"},
        {"Foo Addon (Classic)", "foo"},
        {"Foo (Classic) Addon", "fooclassic"},
        {"Deadly Boss Mods (DBM)", "deadlybossmods"},
        {"WeakAuras 2", "weakauras"},
        {"Аддон", "аддон"},
        {"汉化补丁 UI", "汉化补丁ui"},
        {"界面增强 UI", "界面增强ui"},
        {"!!!", ""},
    };
    for (const auto& [name, key] : cases) EXPECT_EQ(strip_flavor_suffix(name), key) << name;
}

// The earliest separator wins: "Tools for Raiders by Someone" ends before "for", not before "by".
// A dash at the very beginning does not separate anything, otherwise "- what - is left" would have
// an empty title.
TEST(AddonNames, FindsTheTitleProper) {
    struct {
        std::string_view title, base;
    } cases[] = {
        {"Bartender4 - Action Bars", "Bartender4"},
        {"Tools for Raiders by Someone", "Tools"},
        {"Raid Tools by Someone", "Raid Tools"},
        {"Deadly – Boss [x]", "Deadly"},
        {"- what - is left", "- what"},
        {"Details!!!", "Details"},
    };
    for (const auto& [title, base] : cases) EXPECT_EQ(normalize_addon_title(title), base) << title;
}

TEST(Addresses, NameARepository) {
    for (const char* text :
        {"https://github.com/a/b/", "https://github.com/a/b.git", "github.com/a/b", " a/b "}) {
        EXPECT_EQ(parse_github_repo_url(text), "a/b") << text;
    }
    // A further path segment, a query or a missing owner gives no result instead of a guess at the
    // nearest repository.
    for (const char* text :
        {"a/b/c", "https://github.com/a/b?tab=x", "https://GITHUB.com/a/b", "a/b more", "a", "/b", ""}) {
        EXPECT_EQ(parse_github_repo_url(text), std::nullopt) << text;
    }
}

// The slug ends at the next slash and is put in lower case. A bare slug is refused, because the
// address has to show that CurseForge is meant.
TEST(Addresses, NameACurseForgeProject) {
    EXPECT_EQ(parse_curseforge_slug_input("https://www.CurseForge.com/wow/addons/Deadly-Boss-Mods/files?x#y"),
        "deadly-boss-mods");
    for (const char* text : {"https://www.curseforge.com/wow/x",
             "curseforge.com/wow/addons/",
             "curseforge.com/wow/addons/a%2Fb",
             "deadly-boss-mods"}) {
        EXPECT_EQ(parse_curseforge_slug_input(text), std::nullopt) << text;
    }
}

// Other ASCII characters collapse into one hyphen, and none is left at the ends. Letters outside
// ASCII vanish without a hyphen, so "Ünïcode" becomes "ncode".
TEST(Addresses, GiveEachSearchTextItsSlug) {
    EXPECT_EQ(slugify_query("Deadly Boss Mods"), "deadly-boss-mods");
    EXPECT_EQ(slugify_query("--Hello__World--"), "hello-world");
    EXPECT_EQ(slugify_query("Ünïcode"), "ncode");
    EXPECT_EQ(slugify_query("a"), std::nullopt);
    EXPECT_EQ(slugify_query(std::string(41, 'a')), std::nullopt);
    // Slashes at the end of the base address and blanks around the search text are dropped. The
    // plus has to become %2B, as a server may read a bare one as a space.
    EXPECT_EQ(build_mirror_search_url("http://m//", " ä b+c ", "retail", 100, 50),
        "http://m/mods/search?gameId=1&index=100&pageSize=50&sortField=2&sortOrder=desc"
        "&searchFilter=%C3%A4%20b%2Bc&flavor=retail");
}

// 4294967295 is the largest 32-bit value. One more must give no value instead of wrapping round to
// 0.
TEST(Identifiers, AreDigitsOnly) {
    EXPECT_EQ(parse_optional_u32("42"), 42u);
    EXPECT_EQ(parse_optional_u32("+4294967295"), 4294967295u);
    for (const char* text : {"", "+", "++1", "-1", " 42", "42 ", "4294967296", "0x1"}) {
        EXPECT_EQ(parse_optional_u32(text), std::nullopt) << text;
    }
    EXPECT_EQ(parse_optional_u32(std::nullopt), std::nullopt);
}

// Unknown tags stay as text, while a known tag that is never closed disappears and leaves its
// content. Double quotes are escaped inside attributes but not in running text.
TEST(Bbcode, BecomesHtml) {
    struct {
        std::string_view bbcode, html;
    } cases[] = {
        {"a & b < c > \"d\"", "a &amp; b &lt; c &gt; \"d\""},
        {"[URL=\"http://x/?a&b\"] go  on [/url]", "<a href=\"http://x/?a&amp;b\"> go  on </a>"},
        {"[url] http://x [/URL]", "<a href=\"http://x\">http://x</a>"},
        {"[img] http://x/y.png [/img]", "<img src=\"http://x/y.png\" alt=\"\" />"},
        {"[B]x[/b][list=1][*]y[/list]", "<strong>x</strong><ul><li>y</ul>"},
        {"[quote=Ann]q[/quote][code]c[/code]", "<blockquote>q</blockquote><pre><code>c</code></pre>"},
        {"[color=#fff]c[/color] [size=3]s[/size] [not a tag] [/]", "c s [not a tag] [/]"},
        {"[url=http://x]never closed", "never closed"},
        {"[url=][url=y]z[/url]", "<a href=\"y\">z</a>"},
        {"  one\r\ntwo\nthree \n", "one<br />two<br />three"},
        {" [color=red] [/color] ", ""},
        // Text from strangers must not be able to end the attribute.
        {"[url]x\" onclick=\"y[/url]", "<a href=\"x&quot; onclick=&quot;y\">x\" onclick=\"y</a>"},
        {"[url=a[b c]t[/url]", "<a href=\"a%5Bb c\">t</a>"},
        {"[img]x[i]y[/i][b[/img]", "<img src=\"xy%5Bb\" alt=\"\" />"},
        {"[img][url=x]y[/url][/img]", "<img src=\"<a href=&quot;x&quot;>y</a>\" alt=\"\" />"},
        {"[x=[img]][url=a onclick=b]c[/url][/img]",
            "[x=<img src=\"%5D<a href=&quot;a onclick=b&quot;>c</a>\" alt=\"\" />"},
    };
    for (const auto& [bbcode, html] : cases) EXPECT_EQ(bbcode_to_html(bbcode), html) << bbcode;
}

// With each of these texts, a simple reader would be busy for minutes.
TEST(Bbcode, IsReadInOneGo) {
    for (const std::string piece : {"[url=a]", "[url=", "[url]", "[img]", "[b=", "[", "[url=][/url"}) {
        std::string text;
        while (text.size() < 1'000'000) text += piece;
        // None of the pieces completes a closing tag, so the output has no reason to grow beyond
        // the input.
        EXPECT_LE(bbcode_to_html(text).size(), text.size()) << piece;
    }
}

}  // namespace tallowick
