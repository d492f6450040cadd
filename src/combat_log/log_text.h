#pragma once

#include <charconv>
#include <cstdint>
#include <limits>
#include <optional>
#include <string_view>
#include <type_traits>

#include "text.h"

// Faster forms of trim() and std::from_chars, for texts as nearly every field of a log has them.
namespace tallowick {

inline std::string_view trimmed(std::string_view text) {
    const auto prints = [](char character) { return static_cast<signed char>(character) > ' '; };
    return !text.empty() && prints(text.front()) && prints(text.back()) ? text : trim(text);
}

// Reads a number that consists only of digits and is short enough for every type.
template <class Number>
std::optional<Number> read_digits(std::string_view text) {
    const bool negative = std::is_signed_v<Number> && text.starts_with('-');
    if (negative) text.remove_prefix(1);
    if (text.empty() || text.size() > std::numeric_limits<Number>::digits10) return std::nullopt;
    Number number = 0;
    for (const char character : text) {
        const auto digit = static_cast<unsigned char>(character - '0');
        if (digit > 9) return std::nullopt;
        number = 10 * number + digit;
    }
    return negative ? -number : number;
}

// Reads the whole text as a number, which may have a sign. A "+" before another sign is not allowed.
template <class Number>
std::optional<Number> read_any_number(std::string_view text) {
    if (text.starts_with('+')) {
        text.remove_prefix(1);
        if (text.starts_with('-')) return std::nullopt;
    }
    Number number = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    if (error != std::errc() || end != text.data() + text.size()) return std::nullopt;
    return number;
}

template <class Number>
std::optional<Number> read_whole_number(std::string_view text) {
    if (text.empty() || text.front() > '9') return std::nullopt;  // most often the field is a name
    const auto digits = read_digits<Number>(text);
    return digits ? digits : read_any_number<Number>(text);
}

// Reads numbers with a point or an exponent, "inf" and "nan".
template <class Number>
std::optional<Number> read_real_number(std::string_view text) {
    // If both numbers are exact, their quotient is as exact as the type allows.
    static constexpr Number powersOfTen[] = {1, 1e1, 1e2, 1e3, 1e4, 1e5, 1e6, 1e7};
    constexpr std::uint32_t largestExact = 1 << 24;
    const bool negative = text.starts_with('-');
    std::uint32_t digits = 0;
    std::size_t point = text.size(), at = negative;
    for (; at < text.size() && text.size() <= 8; ++at) {
        const auto digit = static_cast<unsigned char>(text[at] - '0');
        if (digit <= 9) {
            digits = 10 * digits + digit;
        } else if (text[at] == '.' && point == text.size() && at != negative) {
            point = at;
        } else {
            break;
        }
    }
    if (at == text.size() && at > negative && digits <= largestExact) {
        const auto decimals = point == text.size() ? 0 : text.size() - point - 1;
        const auto number = static_cast<Number>(digits) / powersOfTen[decimals];
        return negative ? -number : number;
    }
    if (text.ends_with(')')) return std::nullopt;  // from_chars would take "nan(x)"
    return read_any_number<Number>(text);
}

}  // namespace tallowick
