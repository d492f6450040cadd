#include "lua_escape.h"

#include <algorithm>
#include <charconv>
#include <cstdint>
#include <optional>
#include <string_view>

#include "text.h"

namespace tallowick {
namespace {

std::optional<unsigned> hex_digit(char c) {
    if (is_digit(c)) return c - '0';
    // Setting this bit makes an ASCII capital small, so "E9" and "e9" read alike.
    const char lower = static_cast<char>(c | 0x20);
    if (lower >= 'a' && lower <= 'f') return lower - 'a' + 10;
    return std::nullopt;
}

// Reads the number behind "\u", such as "{e9}".
const char* append_code_point(std::string& text, const char* at, const char* end) {
    std::uint32_t character = 0;
    const auto* closing = std::find(++at, end, '}');
    const auto read = std::from_chars(at, closing, character, 16);
    const bool isScalar = character <= 0x10FFFF && (character < 0xD800 || character > 0xDFFF);
    // The number must fill the braces and be no surrogate; otherwise nothing is appended, but the
    // escape is still consumed.
    if (read.ec == std::errc() && read.ptr == closing && isScalar) append_utf8(text, character);
    return closing == end ? closing : closing + 1;
}

}  // namespace

const char* append_lua_escape(std::string& text, const char* at, const char* end) {
    // The two texts match by position: "t" is third in one, the tab third in the other.
    constexpr std::string_view letters = "nrtabfv", characters = "\n\r\t\a\b\f\v";
    const char c = *at++;
    if (const auto letter = letters.find(c); letter != letters.npos) {
        text += characters[letter];
    } else if (c == '\r') {
        text += '\n';
        if (*at == '\n') ++at;
    } else if (c == 'z') {
        while (is_lua_space(*at)) ++at;
    } else if (c == 'x' && hex_digit(at[0]) && hex_digit(at[1])) {
        text += static_cast<char>(*hex_digit(at[0]) * 16 + *hex_digit(at[1]));
        at += 2;
    } else if (c == 'u' && *at == '{') {
        return append_code_point(text, at, end);
    } else if (is_digit(c)) {
        unsigned number = c - '0';
        // At most three digits belong to the escape: "\1234" is byte 123 followed by the text "4".
        for (int more = 0; more != 2 && is_digit(*at); ++more) number = number * 10 + (*at++ - '0');
        text += static_cast<char>(number);
    } else {
        // Quotes, backslashes and line feeds stand for themselves, as does any letter without a
        // meaning here.
        text += c;
    }
    return at;
}

}  // namespace tallowick
