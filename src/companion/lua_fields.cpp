/*
 * Turns values of Lua tables, whose types and keys are not guaranteed, into strings, counts,
 * numbers and lists that records can hold. Unusable input ends as nothing, as 0 or as a skipped
 * element. Both list functions share one template that filters and sorts, and differ only in the
 * reader they pass to it.
 */
#include "lua_fields.h"

#include <algorithm>
#include <cmath>

#include "text.h"

namespace tallowick {
namespace {

// Calls read(entry) for each element of the list, and returns the results in the same order.
template <class Value>
std::vector<Value> in_order(const LuaTable& list, std::optional<Value> (*read)(const LuaValue& entry)) {
    std::vector<std::pair<std::uint64_t, Value>> found;
    found.reserve(list.size());
    for (const auto& entry : list) {
        // A key that is not a whole number drops its entry before the reader is called. Gaps
        // close: keys 3, 1 and "x" give the values of 1 and 3.
        const auto number = parse_whole<std::uint64_t>(entry.key());
        auto value = number ? read(entry) : std::nullopt;
        if (value) found.emplace_back(*number, std::move(*value));
    }
    std::ranges::stable_sort(found, {}, &std::pair<std::uint64_t, Value>::first);
    std::vector<Value> values;
    values.reserve(found.size());
    for (auto& [number, value] : found) values.push_back(std::move(value));
    return values;
}

}  // namespace

std::optional<std::string> lua_trimmed_string(std::string_view text) {
    text = trim(text);
    if (text.empty()) return std::nullopt;
    return std::string(text);
}

std::int64_t lua_count(std::optional<double> number) {
    // A missing number and a negative one both end as 0, which lua_id_list then takes as no id.
    return std::max<std::int64_t>(0, to_whole(number.value_or(0)));
}

double lua_number_or_zero(const LuaTable& table, std::string_view key) {
    const auto number = table.number(key).value_or(0);
    return std::isfinite(number) ? number : 0;
}

std::optional<std::int64_t> lua_key_number(std::string_view key) {
    // std::from_chars accepts a minus sign but no plus sign.
    if (key.starts_with('+')) key.remove_prefix(1);
    std::int64_t number = 0;
    const auto* end = key.data() + key.size();
    const auto read = std::from_chars(key.data(), end, number);
    // The whole key must be used up: "12a" stops at the "a" and gives nothing, as do an empty key
    // and a number too large for 64 bits.
    if (read.ec != std::errc() || read.ptr != end) return std::nullopt;
    return number;
}

TextList lua_string_list(const LuaTable& list) {
    return TextList(in_order<std::string_view>(list, [](const LuaValue& entry) {
        const auto text = trim(entry.text());
        return text.empty() ? std::nullopt : std::optional(text);
    }));
}

std::vector<std::int64_t> lua_id_list(const LuaTable& list) {
    return in_order<std::int64_t>(list, [](const LuaValue& entry) -> std::optional<std::int64_t> {
        const auto id = lua_count(entry.number());
        return id > 0 ? std::optional(id) : std::nullopt;
    });
}

}  // namespace tallowick
