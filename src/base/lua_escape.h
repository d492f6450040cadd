#pragma once

#include <string>

namespace tallowick {

inline bool is_lua_space(char c) { return c == ' ' || c == '\n' || c == '\r' || c == '\t' || c == '\f'; }

// Appends what an escape in a Lua text stands for, such as "\n" or "\195". It begins behind the backslash;
// the answer is where the text goes on. At the end a byte must stand that belongs to no escape: a 0 or the
// closing quote.
const char* append_lua_escape(std::string& text, const char* at, const char* end);

}  // namespace tallowick
