/*
 * Runs Lua chunks under a file name and lets them put functions into the table that they get as
 * second argument, then calls these by name with JSON texts and reads the answer as JSON text. A
 * failure is compared as text, which has to hold the chunk's name and line where a script is at
 * fault. Two tests go on with the same program after a failure, as one bad script must not spoil
 * it.
 */
#include "lua_program.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "failure_of.h"

namespace tallowick {
namespace {

TEST(LuaProgram, TakesAndGivesRecords) {
    LuaProgram program;
    program.run(
        "a.lua", "local _, own = ...\nfunction own.same(...) return { all = { ... }, none = {} } end");
    // The empty table under none is left out of the answer, while an empty table as the whole
    // answer is written as {}.
    EXPECT_EQ(program.call("same", {R"({"a":[1,2.5,"\u00e4"],"b":{"c":true}})", "-3"}),
        R"({"all":[{"a":[1,2.5,"ä"],"b":{"c":true}},-3]})");
}

TEST(LuaProgram, NamesTheLineOfAFaultAndGoesOn) {
    LuaProgram program;
    program.run("a.lua", "local _, own = ...\nfunction own.fail()\n    return own.missing.name\nend");
    EXPECT_THAT(
        failure_of([&] { program.call("fail", {}); }), testing::HasSubstr("a.lua:3: attempt to index"));
    EXPECT_THAT(failure_of([&] { program.run("b.lua", "\nif"); }), testing::HasSubstr("b.lua:2: "));
    program.run("c.lua", "local _, own = ...\nfunction own.fail() return {} end");
    EXPECT_EQ(program.call("fail", {}), "{}");
}

// Answers are read outside of a protected call, where an error would end the program.
TEST(LuaProgram, OutlivesAnEndlessAnswer) {
    LuaProgram program;
    program.run("a.lua",
        "local _, own = ...\nfunction own.same(value) return value end\n"
        "function own.circle() local circle = {} circle[1] = circle return circle end");
    EXPECT_THAT(failure_of([&] { program.call("circle", {}); }), testing::HasSubstr("too deep"));
    EXPECT_EQ(program.call("same", {"7"}), "7");
}

TEST(LuaProgram, KnowsNothingOfTheComputerAndEnds) {
    LuaProgram program;
    program.run("a.lua",
        "for _, name in ipairs { 'io', 'os', 'debug', 'package', 'require', 'load', 'loadstring', "
        "'loadfile', "
        "'dofile' } do assert(_G[name] == nil, name) end");
    EXPECT_THAT(
        failure_of([&] { program.run("b.lua", "while true do end"); }), testing::HasSubstr("b.lua:1: "));
}

}  // namespace
}  // namespace tallowick
