/*
 * Feeds short samples in several alphabets to the text helpers, from checking and mending UTF-8 to
 * trimming, splitting, folding, filling templates and decoding HTML characters. Malformed samples
 * are included because the helpers must leave such bytes alone or replace them.
 */
#include "text.h"

#include <gtest/gtest.h>

#include "fill.h"
#include "letters.h"

namespace tallowick {

TEST(Text, KnowsUtf8) {
    for (const char* text : {"", "abc", "é€😀", "twelve ascii é"}) EXPECT_TRUE(is_utf8(text)) << text;
    // In order: an overlong form, half of a surrogate pair, a value above U+10FFFF, a character
    // cut short and a lone continuation byte.
    for (const char* text : {"\xC0\x80", "\xED\xA0\x80", "\xF5\x80\x80\x80", "abc\xE2\x82", "\x80"}) {
        EXPECT_FALSE(is_utf8(text)) << text;
    }
    // The two bytes of the unfinished character give one replacement together, not one each.
    EXPECT_EQ(to_utf8("a\xFF\xE2\x82z"), "a\uFFFD\uFFFDz");
}

TEST(Text, TrimsUnicodeWhiteSpace) {
    EXPECT_EQ(trim("\u3000 \t\u00A0a b\u2003\n"), "a b");
    EXPECT_EQ(trim(" \n"), "");
    EXPECT_EQ(trim("é"), "é");
    EXPECT_EQ(trim("Pr\xC3\xA0 \xA9"), "Pr\xC3\xA0 \xA9");  // a "©" in another encoding than UTF-8
}

TEST(Text, SplitsWordsAtUnicodeWhiteSpace) {
    EXPECT_EQ(split_words(" one\u2003två  \t3 "), (std::vector<std::string_view>{"one", "två", "3"}));
    EXPECT_TRUE(split_words(" \u00A0").empty());
}

TEST(Text, LowersAsciiOrUnicode) {
    EXPECT_EQ(ascii_lower("ÄB"), "Äb");
    EXPECT_EQ(lower("ÄB"), "äb");
    EXPECT_TRUE(equal_ignoring_case("AddOns", "addons"));
    EXPECT_FALSE(equal_ignoring_case("Ä", "ä"));
}

TEST(Text, IsFilledAtItsPlaces) {
    EXPECT_EQ(fill("{} ({}/{} pulls)", "Flask", 2u, std::string("3")), "Flask (2/3 pulls)");
    // The named place takes one argument for both its uses, and the `{}` that is inserted is not
    // filled again.
    EXPECT_EQ(fill("f{fight}: {}, [{fight}] { data }", 7, "{}"), "f7: {}, [7] { data }");
    // Two unnamed places, `a` and `b` make four: a repeated name counts once, and `{ }`, `{1}` and
    // a lone brace count for nothing.
    EXPECT_EQ(count_places("{} {} {a} {b} {a} { } {1} {"), 4);
}

TEST(Letters, FoldAsPeopleSearchAndSort) {
    struct {
        std::string_view text, folded;
    } cases[] = {
        {"Élan ÄÖÜ", "elan aou"},
        {"Ёмкость Й", "емкость и"},
        {"E\u0301", "e"},
        {"Größe", "grosse"},
        {"한국어 界面", "한국어 界面"},
        {"ｆｕｌｌ", "full"},
    };
    for (const auto& [text, result] : cases) EXPECT_EQ(folded(text), result) << text;
}

TEST(Text, ReadsCharactersThatAreWrittenAsInHtml) {
    struct {
        // Decoding happens once, so `&amp;lt;` ends as `&lt;`. Numbers that are no character, such
        // as 0, d800 or 9999999, stay as written.
        std::string_view html, text;
    } cases[] = {
        {"Bags &amp; Bars", "Bags & Bars"},
        {"&#1052;&#x438;&#1088;", "Мир"},
        {"&amp;lt; &lt;b&gt; &quot;&#39;", "&lt; <b> \"'"},
        {"R&D; &; &#; &#0; &#xd800; &#9999999; &amp", "R&D; &; &#; &#0; &#xd800; &#9999999; &amp"},
    };
    for (const auto& [html, text] : cases) EXPECT_EQ(unescape_html(html), text);
}

}  // namespace tallowick
