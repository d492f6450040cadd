#include "lua.h"

#include <gmock/gmock.h>

#include <clocale>

namespace tallowick {
namespace {

// A value as text. The keys of tables are in the order of the file.
std::string show(const LuaTable& table) {
    std::string text = "{";
    for (const auto& value : table) {
        if (text.size() > 1) text += ' ';
        text.append(value.key()) += '=';
        if (value.is_table()) text += show(value.table());
        if (value.is_text()) text.append("'").append(value.text()) += '\'';
        if (value.boolean()) text += *value.boolean() ? "true" : "false";
        if (value.number()) {
            char digits[32];
            std::snprintf(digits, sizeof digits, "%.17g", *value.number());
            text += digits;
        }
    }
    return text + '}';
}

std::string read(std::string text, std::span<const std::string_view> members = {}) {
    const auto file = parse_lua_global_table(std::move(text), "DB", members);
    return file ? show(**file) : "nothing";
}

TEST(Lua, ReadsAndForgivesByTheRules) {
    struct {
        std::string text, result;
    } cases[] = {
        {"", "nothing"},
        {"DB", "nothing"},
        {"DB = nil", "nothing"},
        {"DB = 5", "nothing"},
        {"DBX = { a = 1 }", "{a=1}"},
        {"-- DB\nDB = {}", "{}"},
        {"DB = { 1, \"two\", true }", "{1=1 2='two' 3=true}"},
        {"DB = { [1] = 'a', [2] = 'b' }", "{1='a' 2='b'}"},
        {"DB = { [1] = 'a', 'b' }", "{1='b'}"},
        {"DB = { [\"x\"] = 1, y = 3, [\"x\"] = 2 }", "{x=2 y=3}"},
        {"DB = {,; a = 1,, b = 2;}", "{a=1 b=2}"},
        // If something cannot be read, its table ends there. If the text ends inside a table, that table is
        // left out.
        {"DB = { a = 1, b = 2", "nothing"},
        {"DB = { a = 1, b = { c = 2, ", "{a=1}"},
        {"DB = { a = 1, b = { c = 2, d = { e = 3", "nothing"},
        {"DB = { [abc] = 1 }", "nothing"},
        {"DB = { [true] = 1 }", "nothing"},
        {"DB = { a = nil, b = 1 }", "{}"},
        {"DB = { a = 1, b = nil }", "{a=1}"},
        {"DB = { x = { a = nil, b = 2 }, y = 3 }", "{x={} b=2}"},
        {"DB = { \"a\" \"b\" }", "{1='a' 2='b'}"},
        {"DB = { [\"k\" 5 }", "{k=5}"},
        {"DB = { --[[ note\na = 1 ]] }", "{a=1}"},
        {"DB = { 0x10 }", "{1=0}"},
        {"DB = { a\v= 1 }", "{}"},
        // Texts
        {"DB = { \"a\\\"b\", 'say \"hi\"', \"\\\\ \\n caf\\195\\169\" }",
            "{1='a\"b' 2='say \"hi\"' 3='\\ \n café'}"},
        {"DB = { \"abc", "nothing"},
        {"DB = { a = 1, b = { \"abc", "{a=1}"},
        {"DB = { \"\xC3\xA9\", \"\xC3\" }", "{1='\xC3\xA9' 2='\xEF\xBF\xBD'}"},
        // Numbers
        {"DB = { -1.5e3, 5., 1e400, -1e400, 1e-400, 123456789012345678 }",
            "{1=-1500 2=5 3=inf 4=-inf 5=0 6=1.2345678901234568e+17}"},
        {"DB = { 0.1, 41.3, 1e22, 9007199254740993 }",
            "{1=0.10000000000000001 2=41.299999999999997 3=1e+22 4=9007199254740992}"},
        {"DB = { .5 }", "{}"},
        {"DB = { +7 }", "{}"},
        {"DB = { 1, 1.2.3, 2 }", "{1=1}"},
        {"DB = { [2.9] = 1, [-1] = 2, [-0.5] = 3, [1e30] = 4, [.5] = 5, [+7] = 6, [007] = 7 }",
            "{2=1 -1=2 0=5 9223372036854775807=4 7=7}"},
    };
    for (const auto& [text, result] : cases) EXPECT_EQ(read(text), result) << text;
}

TEST(Lua, ANumberDoesNotDependOnTheLanguage) {
    const std::string before = std::setlocale(LC_NUMERIC, nullptr);
    std::setlocale(LC_NUMERIC, "de_DE.UTF-8");
    EXPECT_EQ(*(*parse_lua_global_table("DB = { 1.5e0, 0.25 }", "DB"))->number("1"), 1.5);
    std::setlocale(LC_NUMERIC, before.c_str());
}

TEST(Lua, FindsEntriesInTablesOfAllSizes) {
    for (const int size : {3, 16, 17, 5000}) {
        std::string list = "DB = { list = {", map = "}, map = { ";
        for (int i = 1; i <= size; ++i) {
            list += std::to_string(i * 2) + ",";
            map += "[\"npc " + std::to_string(i) + "\"] = " + std::to_string(i) + ", ";
        }
        const auto file = parse_lua_global_table(list + map + "[\"npc 2\"] = -2 } }", "DB");
        const auto& table = (*file)->table("map");
        const auto last = std::to_string(size);
        EXPECT_EQ((*file)->table("list").number(last), size * 2);
        EXPECT_EQ((*file)->table("list").find(std::to_string(size + 1)), nullptr);
        EXPECT_EQ((*file)->table("list").find("01"), nullptr);
        EXPECT_EQ(table.size(), size);
        EXPECT_EQ(table.number("npc " + last), size);
        EXPECT_EQ(table.number("npc 2"), -2);
        EXPECT_EQ(table.find("npc 0"), nullptr);
    }
}

TEST(Lua, PassesOverWhatIsNotAskedForByTheSameRules) {
    const std::string_view wanted[] = {"characters"};
    EXPECT_EQ(read("DB = { codex = { a = 'x}', { [1] = 2 } }, characters = { b = 1 }, 5 }", wanted),
        "{characters={b=1}}");
    const auto file = parse_lua_global_table("DB = { 1, characters = { b = 1 } }", "DB", wanted);
    EXPECT_EQ((*file)->table("characters").number("b"), 1);
    EXPECT_EQ(read("DB = { codex = { a = nil, characters = 1 }, characters = 2 }", wanted), "{characters=1}");
}

TEST(Lua, SurvivesAnyCutAndAnyDepth) {
    const std::string whole =
        "DB = {\r\n\t[\"a\"] = {\r\n\t\t\"x\\\"\", -- [1]\r\n\t\t-1.5e3, -- [2]\r\n\t},\r\n}";
    for (std::size_t size = 0; size != whole.size(); ++size) read(whole.substr(0, size));
    EXPECT_EQ(read(whole), "{a={1='x\"' 2=-1500}}");

    const std::string deep(100000, '{');
    read("DB = " + deep);
    read("DB = " + deep + std::string(deep.size(), '}'));
    EXPECT_EQ(read("DB = " + deep.substr(0, 200) + "1" + std::string(200, '}')).size(), 200 * 4 - 2 + 3);
}

TEST(Lua, LetsNoTextOutOfItsQuotes) {
    EXPECT_EQ(escape_lua_string("a\tb\r\n\"c\\\x01\x7F\u0085é"), R"("a b\n\"c\\é")");
}

}  // namespace
}  // namespace tallowick
