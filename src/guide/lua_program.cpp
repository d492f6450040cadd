/*
 * Keeps one Lua state alive between calls and translates between JSON and values on Lua's stack.
 * run() compiles a source and executes it with the private table as an argument, so that it can
 * put functions there. call() finds such a function by name, so the source that defines it has to
 * run first. Both go through finish(), which limits the instructions and turns Lua's errors into a
 * Failure.
 */
#include "lua_program.h"

#include <lua5.1/lua.hpp>  // the folder is named, because we have a lua.h, too

#include "failure.h"
#include "json.h"

namespace tallowick {
namespace {

const char privateTable[] = "private";

// Two seconds on a slow computer. The rules need a hundredth of that for the longest guide.
constexpr int mostInstructions = 200'000'000;

void stop(lua_State* lua, lua_Debug*) {
    luaL_where(lua, 0);
    lua_pushstring(lua, "this takes too long");
    lua_concat(lua, 2);
    lua_error(lua);
}

// Throws the error on the stack's top. Then the stack is empty again.
[[noreturn]] void fail(lua_State* lua) {
    const auto* text = lua_tostring(lua, -1);
    // Copied before the stack is emptied, because Lua owns the text and may free it afterwards. An
    // error value that is a table has no text.
    const std::string message = text ? text : "unknown";
    lua_settop(lua, 0);
    throw Failure("The guide's rules have a fault: " + message);
}

// Lua asks this function about errors outside of a protected call. If it returned, the program would end.
int panic(lua_State* lua) { fail(lua); }

void open_libraries(lua_State* lua) {
    const std::pair<const char*, lua_CFunction> libraries[] = {{"", luaopen_base},
        {LUA_TABLIBNAME, luaopen_table},
        {LUA_STRLIBNAME, luaopen_string},
        {LUA_MATHLIBNAME, luaopen_math}};
    for (const auto& [name, open] : libraries) {
        lua_pushcfunction(lua, open);
        lua_pushstring(lua, name);
        lua_call(lua, 1, 0);
    }
    // This has to follow the loop above, because the base library defines these names.
    for (const auto* name :
        {"dofile", "loadfile", "load", "loadstring", "print", "collectgarbage", "newproxy"}) {
        lua_pushnil(lua);
        lua_setglobal(lua, name);
    }
}

void push_text(lua_State* lua, std::string_view text) { lua_pushlstring(lua, text.data(), text.size()); }

// Leaves exactly one value on the stack. While a member is read, its table and key stay below it,
// so every level of nesting takes more slots.
void push_value(lua_State* lua, JsonReader& reader) {
    luaL_checkstack(lua, 4, "the value is too deep");
    const char next = reader.next();
    if (next == '{') {
        lua_newtable(lua);
        reader.begin_object();
        for (std::string_view key; reader.next_key(key);) {
            push_text(lua, key);
            push_value(lua, reader);
            lua_rawset(lua, -3);
        }
    } else if (next == '[') {
        lua_newtable(lua);
        reader.begin_array();
        for (int index = 1; reader.next_element(); ++index) {
            push_value(lua, reader);
            lua_rawseti(lua, -2, index);
        }
    } else if (next == '"') {
        push_text(lua, reader.read_string());
    } else if (next == 't' || next == 'f') {
        lua_pushboolean(lua, reader.read_bool());
    } else if (reader.take_null()) {
        // A member with null is missing in the table. In a list, null leaves a gap and the others
        // keep their places: [7,null,9] sets 1 and 3.
        lua_pushnil(lua);
    } else {
        lua_pushnumber(lua, reader.read_number("a number").floatingValue);
    }
}

// Leaves the stack as it was: at the end lua_next() takes the key and pushes nothing, otherwise it
// pushes a key and a value.
bool is_empty_table(lua_State* lua) {
    if (!lua_istable(lua, -1)) return false;
    lua_pushnil(lua);
    if (lua_next(lua, -2) == 0) return true;
    lua_pop(lua, 2);
    return false;
}

// Writes the value on the stack's top.
void write_lua_value(JsonWriter& writer, lua_State* lua) {
    // A table that contains itself ends here, too. No protected call is running, so panic() makes
    // the error a Failure.
    luaL_checkstack(lua, 4, "the value is too deep");
    const auto type = lua_type(lua, -1);
    if (type == LUA_TBOOLEAN) return writer.boolean(lua_toboolean(lua, -1));
    if (type == LUA_TNUMBER) {
        const auto number = lua_tonumber(lua, -1);
        const auto whole = static_cast<std::int64_t>(number);
        return static_cast<double>(whole) == number ? writer.negative(whole) : writer.floating(number);
    }
    if (type == LUA_TSTRING) {
        std::size_t size = 0;
        const auto* text = lua_tolstring(lua, -1, &size);
        return writer.string({text, size});
    }
    if (type != LUA_TTABLE) return writer.null();
    // A table with a length counts as a list, and its named fields are dropped: {4, 5, name="x"}
    // gives [4,5]. An empty table in a list is written as an empty record, so the others keep
    // their places.
    if (const auto count = lua_objlen(lua, -1); count != 0) {
        writer.begin_array();
        for (std::size_t index = 1; index <= count; ++index) {
            writer.element();
            lua_rawgeti(lua, -1, index);
            write_lua_value(writer, lua);
            lua_pop(lua, 1);
        }
        return writer.end_array();
    }
    writer.begin_object();
    for (lua_pushnil(lua); lua_next(lua, -2) != 0; lua_pop(lua, 1)) {
        // Only the field itself is tested: {a={b={}}} still gives {"a":{}}.
        if (is_empty_table(lua)) continue;
        writer.key(lua_tostring(lua, -2));
        write_lua_value(writer, lua);
    }
    writer.end_object();
}

}  // namespace

LuaProgram::LuaProgram() : lua_(luaL_newstate()) {
    if (!lua_) throw std::bad_alloc();
    // Comes first, because open_libraries() calls Lua without protection.
    lua_atpanic(lua_, panic);
    open_libraries(lua_);
    lua_newtable(lua_);
    lua_setfield(lua_, LUA_REGISTRYINDEX, privateTable);
}

LuaProgram::~LuaProgram() { lua_close(lua_); }

// Calls the function on the stack.
void LuaProgram::finish(int arguments, int results) {
    // Setting the hook restarts its count, so each call has the full number of instructions.
    lua_sethook(lua_, stop, LUA_MASKCOUNT, mostInstructions);
    if (lua_pcall(lua_, arguments, results, 0) != 0) fail(lua_);
}

void LuaProgram::run(std::string_view name, std::string_view source) {
    // The "@" marks a file name: messages then begin with the name and the line.
    const auto chunk = "@" + std::string(name);
    if (luaL_loadbuffer(lua_, source.data(), source.size(), chunk.c_str()) != 0) fail(lua_);
    push_text(lua_, name);
    lua_getfield(lua_, LUA_REGISTRYINDEX, privateTable);
    finish(2, 0);
}

std::string LuaProgram::call(std::string_view function, std::initializer_list<std::string> arguments) {
    lua_getfield(lua_, LUA_REGISTRYINDEX, privateTable);
    push_text(lua_, function);
    lua_rawget(lua_, -2);
    // lua_pcall() expects the function directly below its arguments, so the table has to go. An
    // unknown name gives nil, and calling that fails in finish().
    lua_remove(lua_, -2);
    for (const auto& json : arguments) {
        JsonReader reader(json);
        push_value(lua_, reader);
    }
    finish(static_cast<int>(arguments.size()), 1);
    JsonWriter writer;
    write_lua_value(writer, lua_);
    lua_settop(lua_, 0);
    return writer.take();
}

}  // namespace tallowick
