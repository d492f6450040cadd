#pragma once

#include <concepts>
#include <optional>
#include <string>
#include <type_traits>
#include <vector>

#include "record.h"
#include "text.h"

// In answers of Warcraft Logs, a field may be missing, null or of another type. All of these mean that there
// is no value.
namespace tallowick {

template <class T>
struct Perhaps : std::optional<T> {
    using std::optional<T>::optional;
};

// The list without elements of another type.
template <class T>
struct Entries : std::vector<T> {
    using std::vector<T>::vector;
};

namespace records {
template <class T>
constexpr bool isOptional<Perhaps<T>> = true;
template <class T>
constexpr bool isOptional<Entries<T>> = true;
}  // namespace records

template <class T>
void read_value(JsonReader& reader, Perhaps<T>& value) {
    value.reset();
    const char first = reader.next();
    if constexpr (std::same_as<T, bool>) {
        if (first == 't' || first == 'f') {
            value = reader.read_bool();
            return;
        }
    } else if constexpr (std::is_arithmetic_v<T>) {
        if (first == '-' || is_digit(first)) {
            const auto number = reader.read_number("a number");
            if constexpr (std::is_floating_point_v<T>) {
                value = number.floatingValue;
            } else if (number.kind == JsonNumber::whole) {
                value = static_cast<T>(number.wholeValue);
            }
            return;
        }
    } else if (first == (std::same_as<T, std::string> ? '"' : '{')) {
        return read_value(reader, value.emplace());
    }
    reader.skip();
}

template <class T>
void read_value(JsonReader& reader, Entries<T>& entries) {
    entries.clear();
    if (reader.next() != '[') return reader.skip();
    reader.begin_array();
    while (reader.next_element()) {
        Perhaps<T> entry;
        read_value(reader, entry);
        if (entry) entries.push_back(*std::move(entry));
    }
}

// Reads the data of an answer. The whole of it may be null.
template <class Data>
Data read_loosely(std::string_view json) {
    return try_read_json<Data>(json).value_or(Data{});
}

}  // namespace tallowick
