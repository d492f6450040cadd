#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "lua.h"
#include "record.h"
#include "text_list.h"

// Reads values of the companion's tables into fields of records. A value of the wrong type counts as missing.
namespace tallowick {

// The text without blanks at its ends; nothing if it is then empty.
std::optional<std::string> lua_trimmed_string(std::string_view text);

// A whole number above 0, else 0.
std::int64_t lua_count(std::optional<double> number);

// 0 for a missing number, and for infinite or undefined ones, because JSON cannot contain them.
double lua_number_or_zero(const LuaTable& table, std::string_view key);

// A key as a whole number, which may have a sign.
std::optional<std::int64_t> lua_key_number(std::string_view key);

// The values of a list in their order: texts that are not blank, and ids above 0.
TextList lua_string_list(const LuaTable& list);
std::vector<std::int64_t> lua_id_list(const LuaTable& list);

// Reads the value with this key into a record's field, converted to the field's type.
inline void take(const LuaTable& table, std::string_view key, std::optional<std::string>& field) {
    field = lua_trimmed_string(table.text(key));
}
inline void take(const LuaTable& table, std::string_view key, std::optional<std::int64_t>& field) {
    if (const auto number = table.number(key)) field = to_whole(*number);
}
inline void take(const LuaTable& table, std::string_view key, TextList& field) {
    field = lua_string_list(table.table(key));
}
inline void take(const LuaTable& table, std::string_view key, std::vector<std::int64_t>& field) {
    field = lua_id_list(table.table(key));
}
// Fields that are not optional contain counts.
inline void take(const LuaTable& table, std::string_view key, std::string& field) {
    field = lua_trimmed_string(table.text(key)).value_or("");
}
inline void take(const LuaTable& table, std::string_view key, std::int64_t& field) {
    field = lua_count(table.number(key));
}
inline void take(const LuaTable& table, std::string_view key, double& field) {
    field = lua_number_or_zero(table, key);
}

// Reads all fields of a record that have the same names in the companion's table.
template <class T, auto... members>
void take_all(const LuaTable& table, T& record, Record<members...>) {
    auto key = keys_of<T>.begin();
    (..., take(table, *key++, record.*members));
}
template <Described T>
T read_fields(const LuaTable& table) {
    T record;
    take_all(table, record, describe(Type<T>{}));
    return record;
}

}  // namespace tallowick
