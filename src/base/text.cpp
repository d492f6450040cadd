/*
 * Checks, repairs, trims, splits and converts UTF-8 text, and escapes it for HTML.
 * character_length decides what is well formed; the functions that check, repair, trim or change
 * letter case ask it before they decode or copy a character. Malformed bytes do not stop the work:
 * they are kept as they are, except in to_utf8, which replaces them. Functions that return a
 * string_view point into the caller's text, which must outlive the result.
 */
#include "text.h"

#include <utf8proc.h>

#include <algorithm>
#include <bit>
#include <cstdint>
#include <cstring>

namespace tallowick {
namespace {

// Length of the well-formed UTF-8 character at `at`, 0 when there is none.
int character_length(const unsigned char* at, const unsigned char* end) {
    // Reads a byte at once, so `at` must lie before `end`.
    const unsigned first = *at;
    if (first < 0x80) return 1;
    // Bytes from 0x80 to 0xC1 also get length 2 here, and the next line refuses them: they are
    // continuation bytes or could only begin an overlong form.
    const int length = first >= 0xF0 ? 4 : first >= 0xE0 ? 3 : 2;
    if (first < 0xC2 || first > 0xF4 || end - at < length) return 0;
    // The second byte excludes overlong forms, surrogates and what lies beyond U+10FFFF.
    const unsigned least = first == 0xE0 ? 0xA0 : first == 0xF0 ? 0x90 : 0x80;
    // Example: ED A0 80 would be the surrogate U+D800, but after ED the second byte may be 9F at
    // most, so the result is 0.
    const unsigned most = first == 0xED ? 0x9F : first == 0xF4 ? 0x8F : 0xBF;
    if (at[1] < least || at[1] > most) return 0;
    // The second byte has been checked against its own range; those after it need only be
    // continuation bytes, 10xxxxxx.
    for (int i = 2; i < length; ++i) {
        if ((at[i] & 0xC0) != 0x80) return 0;
    }
    return length;
}

// Returns the first byte beyond ASCII, or `end`. Such a byte has its high bit set, so one mask
// tests eight bytes at a time.
const unsigned char* skip_ascii(const unsigned char* at, const unsigned char* end) {
    constexpr std::uint64_t highBits = 0x8080808080808080;
    for (std::uint64_t eights[4]; end - at >= 32; at += 32) {
        std::memcpy(eights, at, 32);
        // `at` stays at the start of this block, and the loop below finds the exact byte in it.
        if ((eights[0] | eights[1] | eights[2] | eights[3]) & highBits) break;
    }
    for (std::uint64_t eight; end - at >= 8; at += 8) {
        std::memcpy(&eight, at, 8);
        // Counts on a little-endian machine, where the first byte in memory is the lowest. If the
        // third byte is the first beyond ASCII, the lowest set bit is 23, and 23 / 8 moves `at` on
        // by 2.
        if (const auto others = eight & highBits) return at + std::countr_zero(others) / 8;
    }
    while (at != end && *at < 0x80) ++at;
    return at;
}

char lower_letter(char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c + 32) : c; }

bool is_white_space(char32_t c) {
    return (c >= 9 && c <= 13) || c == ' ' || c == 0x85 || c == 0xA0 || c == 0x1680 ||
           (c >= 0x2000 && c <= 0x200A) || c == 0x2028 || c == 0x2029 || c == 0x202F || c == 0x205F ||
           c == 0x3000;
}

// Malformed bytes leave -1, which as char32_t is a huge number and so never counts as white space.
char32_t character_at(std::string_view text, std::size_t at) {
    utf8proc_int32_t character = -1;
    utf8proc_iterate(
        reinterpret_cast<const utf8proc_uint8_t*>(text.data() + at), text.size() - at, &character);
    return character;
}

// One character becomes one character, but its length in bytes may change, so the reserved size is
// just a first guess.
std::string map_characters(std::string_view text, utf8proc_int32_t (*map)(utf8proc_int32_t)) {
    std::string mapped;
    mapped.reserve(text.size());
    const auto* at = reinterpret_cast<const unsigned char*>(text.data());
    for (std::size_t i = 0; i < text.size();) {
        const int length = character_length(at + i, at + text.size());
        if (length > 0) append_utf8(mapped, map(character_at(text, i)));
        if (length == 0) mapped += text[i];
        // A malformed byte has length 0 and still has to be stepped over, or the loop would stand
        // still.
        i += std::max(length, 1);
    }
    return mapped;
}

}  // namespace

bool is_utf8(std::string_view text) {
    const auto* at = reinterpret_cast<const unsigned char*>(text.data());
    const auto* end = at + text.size();
    // skip_ascii jumps over the plain stretches, so only characters beyond ASCII are checked one
    // by one. Empty text passes.
    while ((at = skip_ascii(at, end)) != end) {
        const int length = character_length(at, end);
        if (length == 0) return false;
        at += length;
    }
    return true;
}

std::string to_utf8(std::string_view bytes) {
    std::string text;
    const auto* at = reinterpret_cast<const unsigned char*>(bytes.data());
    const auto* end = at + bytes.size();
    while (at != end) {
        const int length = character_length(at, end);
        if (length > 0) {
            text.append(reinterpret_cast<const char*>(at), length);
            at += length;
            continue;
        }
        // One U+FFFD stands for the bad byte and the continuation bytes right after it: "a", FF,
        // 80, "b" becomes "a", U+FFFD, "b".
        text += "\uFFFD";
        ++at;
        while (at != end && (*at & 0xC0) == 0x80) ++at;
    }
    return text;
}

void append_utf8(std::string& text, char32_t character) {
    utf8proc_uint8_t bytes[4];
    // utf8proc returns how many bytes it wrote, 0 for a number beyond U+10FFFF, and then nothing
    // is appended.
    text.append(reinterpret_cast<char*>(bytes),
        utf8proc_encode_char(static_cast<utf8proc_int32_t>(character), bytes));
}

std::string_view trim(std::string_view text) {
    const auto* bytes = reinterpret_cast<const unsigned char*>(text.data());
    std::size_t begin = 0, end = text.size();
    while (begin != end) {
        const int length = character_length(bytes + begin, bytes + end);
        if (length == 0 || !is_white_space(character_at(text, begin))) break;
        begin += length;
    }
    while (end != begin) {
        // Steps back over continuation bytes to where the last character should begin.
        std::size_t last = end - 1;
        while (last != begin && (bytes[last] & 0xC0) == 0x80) --last;
        // The character must reach exactly to `end`. E2 80 80 is a space, but with one more 80
        // behind it the lengths differ, and the trimming stops there.
        const bool whole = last + character_length(bytes + last, bytes + end) == end;
        if (!whole || !is_white_space(character_at(text, last))) break;
        end = last;
    }
    return text.substr(begin, end - begin);
}

std::string_view first_characters(std::string_view text, std::size_t count) {
    // A character has at least one byte, so a text with no more bytes than `count` needs no
    // counting.
    if (text.size() <= count) return text;
    std::size_t end = 0;
    for (; end != text.size(); ++end) {
        const bool begins = (text[end] & 0xC0) != 0x80;
        // Stops at the beginning of the character after the last wanted one, so none is cut in
        // two. For "añb" and 2, the count is 0 when "b" begins, at byte 3, and "añ" is returned.
        if (begins && count-- == 0) break;
    }
    return text.substr(0, end);
}

std::string_view trim_ascii(std::string_view text) {
    constexpr std::string_view blanks = " \t\n\f\r";
    const auto begin = text.find_first_not_of(blanks);
    // substr would throw for a begin of npos, which a text of nothing but blanks gives.
    if (begin == std::string_view::npos) return {};
    return text.substr(begin, text.find_last_not_of(blanks) - begin + 1);
}

std::string ascii_lower(std::string_view text) {
    std::string lowered(text);
    std::transform(lowered.begin(), lowered.end(), lowered.begin(), lower_letter);
    return lowered;
}

bool equal_ignoring_case(std::string_view one, std::string_view other) {
    // With both ends given, std::equal returns false for texts of different lengths.
    return std::equal(one.begin(), one.end(), other.begin(), other.end(), [](char a, char b) {
        return lower_letter(a) == lower_letter(b);
    });
}

std::string lower(std::string_view text) { return map_characters(text, utf8proc_tolower); }
std::string upper(std::string_view text) { return map_characters(text, utf8proc_toupper); }

bool contains(std::string_view text, std::string_view part) {
    return text.find(part) != std::string_view::npos;
}

std::vector<std::string_view> split(std::string_view text, char separator) {
    std::vector<std::string_view> pieces;
    for (std::size_t begin = 0;;) {
        const auto end = text.find(separator, begin);
        // Without a further separator `end` is npos, and substr cuts the huge length down to the
        // rest. "a,,b" gives "a", "" and "b"; an empty text gives one empty piece.
        pieces.push_back(text.substr(begin, end - begin));
        if (end == std::string_view::npos) return pieces;
        begin = end + 1;
    }
}

std::vector<std::string_view> split_words(std::string_view text) {
    std::vector<std::string_view> words;
    // After the trim the text begins with something other than white space, so each word has at
    // least one byte and the loop moves on.
    for (text = trim(text); !text.empty(); text = trim(text)) {
        std::size_t end = 0;
        while (end != text.size() && !is_white_space(character_at(text, end))) ++end;
        words.push_back(text.substr(0, end));
        text.remove_prefix(end);
    }
    return words;
}

std::vector<std::string_view> lines_of(std::string_view text) {
    if (text.empty()) return {};
    // A line break at the very end closes the last line and begins no new one: "a\r\nb\n" gives
    // "a" and "b".
    if (text.ends_with('\n')) text.remove_suffix(1);
    auto lines = split(text, '\n');
    for (auto& line : lines) {
        if (line.ends_with('\r')) line.remove_suffix(1);
    }
    return lines;
}

std::string join(const std::vector<std::string>& pieces, std::string_view separator) {
    std::string text;
    for (const auto& piece : pieces) {
        // Compares addresses, not contents, since a later piece may have the same text as the
        // first.
        if (&piece != &pieces.front()) text += separator;
        text += piece;
    }
    return text;
}

std::string replace_all(std::string_view text, std::string_view part, std::string_view with) {
    std::string replaced;
    for (std::size_t begin = 0;;) {
        const auto found = text.find(part, begin);
        replaced += text.substr(begin, found - begin);
        if (found == std::string_view::npos) return replaced;
        replaced += with;
        // The search goes on behind the found part in the source text, so `with` may itself
        // contain `part`.
        begin = found + part.size();
    }
}

namespace {

// The character that stands in HTML between "&" and ";".
std::optional<char32_t> character_called(std::string_view name) {
    struct {
        std::string_view name;
        char32_t character;
    } constexpr named[] = {
        {"amp", '&'}, {"lt", '<'}, {"gt", '>'}, {"quot", '"'}, {"apos", '\''}, {"nbsp", ' '}};
    for (const auto& row : named) {
        if (row.name == name) return row.character;
    }
    if (!name.starts_with('#')) return std::nullopt;
    // Only a small "x" marks hexadecimal: "#x41" and "#65" both give "A", while "#X41" fails as a
    // decimal number.
    const int base = name.substr(1).starts_with('x') ? 16 : 10;
    const auto digits = name.substr(base == 16 ? 2 : 1);
    std::uint32_t number = 0;
    const auto* end = digits.data() + digits.size();
    const auto read = std::from_chars(digits.data(), end, number, base);
    // Control characters below the space, surrogates and numbers beyond U+10FFFF are refused. A
    // number too large for 32 bits leaves 0 and is refused as well.
    const bool isCharacter = number >= ' ' && number < 0x110000 && (number < 0xd800 || number > 0xdfff);
    return read.ec == std::errc() && read.ptr == end && isCharacter ? std::optional<char32_t>(number)
                                                                    : std::nullopt;
}

}  // namespace

std::string unescape_html(std::string_view text) {
    constexpr std::size_t longest = 10;
    std::string plain;
    for (;;) {
        const auto mark = text.find('&');
        plain += text.substr(0, mark);
        if (mark == text.npos) return plain;
        text.remove_prefix(mark + 1);
        // The ";" must be among the next ten bytes, so a lone "&" does not cause a search through
        // the whole text.
        const auto end = text.substr(0, longest).find(';');
        const auto character = end == text.npos ? std::nullopt : character_called(text.substr(0, end));
        if (character) {
            append_utf8(plain, *character);
            // What was decoded is not read again: "&amp;lt;" becomes "&lt;", not "<".
            text.remove_prefix(end + 1);
        } else {
            // Only the "&" is copied; what follows is searched again, so "&&lt;" becomes "&<".
            plain += '&';
        }
    }
}

std::string escape_html(std::string_view text) {
    std::string escaped;
    // Going byte by byte is enough, as the escaped characters are ASCII and never occur inside a
    // longer UTF-8 character.
    for (const char character : text) {
        switch (character) {
            case '&':
                escaped += "&amp;";
                break;
            case '<':
                escaped += "&lt;";
                break;
            case '>':
                escaped += "&gt;";
                break;
            case '"':
                escaped += "&quot;";
                break;
            default:
                escaped += character;
        }
    }
    return escaped;
}

}  // namespace tallowick
