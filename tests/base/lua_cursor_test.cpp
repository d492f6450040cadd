#include "lua_cursor.h"

#include <gmock/gmock.h>

namespace tallowick {
namespace {

using testing::ElementsAre;
using testing::Pair;

template <class Read>
auto read(const std::string& text, Read read) {
    LuaCursor cursor(text);
    return read(cursor);
}

TEST(LuaCursor, ReadsStringsAsTheGameWritesThem) {
    struct {
        std::string text;
        std::optional<std::string> bytes;
    } cases[] = {
        {R"("a\"b\\c\n\r\000d")", std::string("a\"b\\c\n\r\0d", 9)},
        {R"('\65\066\0677')", "ABC7"},
        {R"("\x41\x4" )", "Ax4"},
        {R"("\u{e9}\u{d800}\u{110000}\z
            end")",
            "\xC3\xA9"
            "end"},
        {"[[\nabc]]", "abc"},
        {"[==[a]]b]==]", "a]]b"},
        {"\"no end", "no end"},
        {"[[no end", std::nullopt},
        {"12", std::nullopt},
    };
    for (const auto& [text, bytes] : cases) {
        LuaCursor cursor(text);
        EXPECT_EQ(cursor.read_lua_string(), bytes) << text;
    }
}

TEST(LuaCursor, ReadsNumbersThatArePrices) {
    struct {
        std::string text;
        std::optional<std::uint64_t> number;
    } cases[] = {
        {"130,", 130},
        {"2.5", 3},
        {".5", 1},
        {"1e3", 1000},
        {"1e-999", 0},
        {"99999999999999999999999", 18446744073709551615u},
        {"1e999", std::nullopt},
        {"-5", std::nullopt},
        {"1e", std::nullopt},
        {"nan", std::nullopt},
        {"--[[ a\n b ]] 7", 7},
    };
    for (const auto& [text, number] : cases) {
        EXPECT_EQ(read(text, [](LuaCursor& cursor) { return cursor.read_lua_number(); }), number) << text;
    }
}

TEST(LuaCursor, WalksOverTablesAndPassesOverWhatNobodyWants) {
    const std::string text =
        R"({ [1]=10, ["2"]="}{", 30, [12345.6]=40; name = 5, -- [9]=9
        [6]={["}"]={}}, [7]=0x10 })";
    std::vector<std::pair<std::uint32_t, std::uint64_t>> numbers;
    read(text, [&](LuaCursor& cursor) { return cursor.read_lua_number_list(numbers), 0; });
    EXPECT_THAT(numbers, ElementsAre(Pair(1, 10), Pair(12346, 40), Pair(7, 0)));
}

TEST(LuaCursor, ComesToAnEndWhereTheTextHasNone) {
    for (const std::string text :
        {"{[[", "{[=[ [[ x", "{--[[ ", "{[\"a", "{a={b={", "{]]]=", "{[1", "{\"\\"}) {
        int entries = 0;
        read(text, [&](LuaCursor& cursor) {
            return cursor.read_lua_table([&](const auto&) { return ++entries, false; });
        });
        EXPECT_LT(entries, 10) << text;
    }
}

TEST(LuaCursor, FindsAGlobalAtTheBeginningOfALine) {
    const std::string text = "-- DB = {1}\nXDB = 2\nDB\t = 7\nDB = 8";
    auto found = find_lua_global_table(text, "DB");
    ASSERT_TRUE(found);
    EXPECT_EQ(found->read_lua_number(), 7u);
    EXPECT_FALSE(find_lua_global_table(text, "Other"));
}

}  // namespace
}  // namespace tallowick
