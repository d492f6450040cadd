#pragma once

#include <algorithm>
#include <charconv>
#include <concepts>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace tallowick {

bool is_utf8(std::string_view text);
std::string to_utf8(std::string_view bytes);  // each sequence that is not UTF-8 becomes U+FFFD
void append_utf8(std::string& text, char32_t character);

std::string_view trim(std::string_view text);  // Unicode white space, both ends
std::string_view first_characters(std::string_view text, std::size_t count);
std::string_view trim_ascii(std::string_view text);

constexpr bool is_digit(char c) { return c >= '0' && c <= '9'; }
constexpr bool is_ascii_letter(char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); }
constexpr bool is_ascii_letter_or_digit(char c) { return is_ascii_letter(c) || is_digit(c); }
std::string ascii_lower(std::string_view text);
bool equal_ignoring_case(std::string_view one, std::string_view other);  // ASCII letters only
std::string lower(std::string_view text);                                // full Unicode
std::string upper(std::string_view text);                                // full Unicode

// Whether the list has this name, in whatever letter case.
bool has_ignoring_case(const auto& names, std::string_view name) {
    return std::ranges::any_of(
        names, [&](std::string_view other) { return equal_ignoring_case(other, name); });
}

// Whether two lists have a name in common, and what the first has that the second lacks.
bool have_common(const auto& names, const auto& others) {
    return std::ranges::any_of(names, [&](std::string_view name) { return has_ignoring_case(others, name); });
}
std::vector<std::string> without(std::vector<std::string> names, const auto& others) {
    std::erase_if(names, [&](std::string_view name) { return has_ignoring_case(others, name); });
    return names;
}

// A whole number written in decimal digits, perhaps after a "+". Nothing for any other text
// or a number too large.
template <std::unsigned_integral Number>
std::optional<Number> parse_whole(std::string_view digits) {
    if (digits.starts_with('+')) digits.remove_prefix(1);
    Number number = 0;
    const auto* end = digits.data() + digits.size();
    const auto read = std::from_chars(digits.data(), end, number);
    if (read.ec != std::errc() || read.ptr != end) return std::nullopt;
    return number;
}

bool contains(std::string_view text, std::string_view part);
std::vector<std::string_view> split(std::string_view text, char separator);
std::vector<std::string_view> split_words(std::string_view text);  // the words between Unicode white space
std::vector<std::string_view> lines_of(std::string_view text);     // without their line ends
std::string join(const std::vector<std::string>& pieces, std::string_view separator);
std::string replace_all(std::string_view text, std::string_view part, std::string_view with);

// For text between tags and inside double quotes.
std::string escape_html(std::string_view text);
// Turns "&amp;" into "&" and "&#1052;" into "М". Anything that stands for no character stays as it is.
std::string unescape_html(std::string_view text);

}  // namespace tallowick
