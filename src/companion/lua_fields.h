#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "lua.h"
#include "record.h"
#include "text_list.h"

// How values of the companion's tables become fields of records. A value of the wrong kind counts as missing.
namespace tallowick {

// Without outer blanks; nothing when that leaves nothing.
std::optional<std::string> lua_trimmed_string(std::string_view text);

// A whole number above 0, else 0.
std::int64_t lua_count(std::optional<double> number);

// 0 for a missing number and for one that is infinite or undefined, which JSON cannot hold.
double lua_number_or_zero(const LuaTable& table, std::string_view key);

// A key as a whole number, perhaps after a sign.
std::optional<std::int64_t> lua_key_number(std::string_view key);

// What a list holds, in its order: texts that are not blank, and ids above 0.
TextList lua_string_list(const LuaTable& list);
std::vector<std::int64_t> lua_id_list(const LuaTable& list);

// Puts the value under the key into a record's field, as the field's type wants it.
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
// Fields that are always there hold counts.
inline void take(const LuaTable& table, std::string_view key, std::string& field) {
    field = lua_trimmed_string(table.text(key)).value_or("");
}
inline void take(const LuaTable& table, std::string_view key, std::int64_t& field) {
    field = lua_count(table.number(key));
}
inline void take(const LuaTable& table, std::string_view key, double& field) {
    field = lua_number_or_zero(table, key);
}

// All fields of a record whose names the companion uses too.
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
