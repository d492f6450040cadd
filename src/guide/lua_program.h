#pragma once

#include <initializer_list>
#include <string>
#include <string_view>

struct lua_State;

namespace tallowick {

// Lua sources that run inside the program. They know nothing of the computer: they cannot open files, start
// other programs or load further code. A Failure tells what went wrong and in which line.
class LuaProgram {
public:
    LuaProgram();
    ~LuaProgram();
    LuaProgram(const LuaProgram&) = delete;
    LuaProgram& operator=(const LuaProgram&) = delete;

    // Runs a source. All sources get the same private table, as the files of an add-on do in the game. `name`
    // is the source's name in messages about its faults.
    void run(std::string_view name, std::string_view source);

    // Calls a function of the private table with values in JSON, and returns its result in JSON. Empty tables
    // are left out of the result, because Lua does not tell an empty list from an empty record.
    std::string call(std::string_view function, std::initializer_list<std::string> arguments);

private:
    void finish(int arguments, int results);

    lua_State* const lua_;
};

}  // namespace tallowick
