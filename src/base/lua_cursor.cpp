/*
 * Reads Lua source in place with one pointer, at_, and turns only what is asked for into strings,
 * numbers or keys. The readers first pass blanks and comments, then choose their path by the next
 * character. Most loops need no bounds check, since the 0 at end_ is no blank, digit or word
 * character and stops them. A string without escapes is a view of the source, but one with escapes
 * lives in text_ and a numeric key in digits_, so a later read can overwrite it.
 */
#include "lua_cursor.h"

#include <algorithm>
#include <charconv>
#include <cstring>

#include "lua.h"
#include "lua_escape.h"
#include "rounding.h"
#include "text.h"

namespace tallowick {
namespace {

bool is_word(char c) { return is_ascii_letter_or_digit(c) || c == '_'; }

}  // namespace

// Stops at the line feed, not behind it; skip_blanks() then takes it as a blank.
void LuaCursor::skip_line() {
    const void* lineEnd = std::memchr(at_, '\n', end_ - at_);
    at_ = lineEnd ? static_cast<const char*>(lineEnd) : end_;
}

void LuaCursor::skip_blanks() {
    while (true) {
        while (is_lua_space(*at_)) ++at_;
        if (at_[0] != '-' || at_[1] != '-') return;
        at_ += 2;
        if (!is_lua_long_bracket()) {
            skip_line();
        } else if (!read_lua_long_bracket()) {
            // A block comment that is not closed leaves the cursor at its bracket, so the caller
            // meets a "[" there.
            return;
        }
    }
}

bool LuaCursor::is_lua_long_bracket() const {
    if (*at_ != '[') return false;
    const char* after = at_ + 1;
    while (*after == '=') ++after;
    return *after == '[';
}

std::optional<std::string_view> LuaCursor::read_lua_long_bracket() {
    if (!is_lua_long_bracket()) return std::nullopt;
    // The number of "=" between the brackets: for "[==[" the second "[" is 3 characters on, which
    // gives 2.
    const std::size_t level = std::strchr(at_ + 1, '[') - at_ - 1;
    // Once a search for this level has failed, it would fail from further on too. Without this
    // note, a text full of open brackets would be searched to its end for each of them.
    if (level < unclosed_.size() && unclosed_[level]) return std::nullopt;

    std::string_view body(at_ + level + 2, end_);
    const auto closing = "]" + std::string(level, '=') + "]";
    const auto size = body.find(closing);
    if (size == body.npos) {
        unclosed_.resize(std::max(unclosed_.size(), level + 1));
        unclosed_[level] = true;
        return std::nullopt;
    }
    at_ = body.data() + size + closing.size();
    body = body.substr(0, size);
    // Lua drops a line break directly behind the opening bracket.
    if (body.starts_with('\n')) return body.substr(1);
    return body.starts_with("\r\n") ? body.substr(2) : body;
}

// A text without escapes is a view of the file; others are put together in `text_`.
template <class Unescape>
std::string_view LuaCursor::read_quoted(Unescape unescape) {
    // The cursor must stand on the opening quote. Each escape ends a piece: the piece goes to
    // text_, unescape() moves at_ behind the escape, and the next piece starts there. A string
    // without a closing quote reaches to the end of the text.
    const char quote = *at_++;
    for (const char* start = at_;; start = at_) {
        while (*at_ != quote && *at_ != '\\' && at_ != end_) ++at_;
        const std::string_view piece(start, at_ - start);
        if (*at_ == '\\') {
            text_.append(piece);
            ++at_;
            if (at_ == end_) {
                text_ += '\\';
            } else {
                unescape();
            }
            continue;
        }
        if (at_ != end_) ++at_;
        if (text_.empty()) return piece;
        return text_.append(piece);
    }
}

std::optional<std::string_view> LuaCursor::read_lua_string() {
    skip_lua_space();
    if (is_lua_long_bracket()) return read_lua_long_bracket();
    if (!at_string()) return std::nullopt;
    text_.clear();
    return read_quoted([this] { at_ = append_lua_escape(text_, at_, end_); });
}

std::optional<std::uint64_t> LuaCursor::read_lua_number() {
    skip_lua_space();
    const char* start = at_;
    std::uint64_t whole = 0;
    for (; is_digit(*at_); ++at_) whole = whole * 10 + (*at_ - '0');
    // Up to 19 digits fit into 64 bits, so plain whole numbers need no floating point and stay
    // exact. A sign, a point, an exponent or more digits lead to the slower way below, which
    // starts again from the first character.
    const bool isPlain = *at_ != '.' && (*at_ | 0x20) != 'e' && at_ != start && at_ - start < 20;
    if (isPlain) return whole;

    at_ = start;
    if (*at_ == '-') ++at_;
    const char* digits = at_;
    while (is_digit(*at_)) ++at_;
    auto count = at_ - digits;
    if (*at_ == '.') {
        const char* point = at_++;
        while (is_digit(*at_)) ++at_;
        count += at_ - point - 1;
    }
    // Digits on one side of the point are enough, as in "5." or ".5". With none at all the cursor
    // goes back, so that the caller can skip the value.
    if (count == 0) {
        at_ = start;
        return std::nullopt;
    }
    if ((*at_ | 0x20) == 'e') {
        ++at_;
        if (*at_ == '+' || *at_ == '-') ++at_;
        while (is_digit(*at_)) ++at_;
    }
    const auto number = parse_lua_number({start, at_});
    return number ? to_whole_amount(*number) : std::nullopt;
}

// The largest 64-bit number has 20 digits and just fills digits_; no 0 follows it, so the view
// carries the length.
std::string_view LuaCursor::key_text(std::uint64_t number) {
    return {digits_, std::to_chars(digits_, std::end(digits_), number).ptr};
}

// Takes ["name"] =, [12] = and name =. A number becomes its decimal text, so callers see one kind
// of key.
std::optional<std::string_view> LuaCursor::read_lua_key() {
    skip_lua_space();
    std::optional<std::string_view> key;
    if (*at_ == '[') {
        ++at_;
        skip_lua_space();
        key = read_lua_string();
        if (!key) {
            const auto number = read_lua_number();
            if (!number) return std::nullopt;
            key = key_text(*number);
        }
        skip_lua_space();
        if (*at_ == ']') ++at_;
    } else if (is_word(*at_) && !is_digit(*at_)) {
        const char* start = at_;
        while (is_word(*at_)) ++at_;
        key = {start, at_};
    } else {
        return std::nullopt;
    }
    skip_lua_space();
    if (*at_ == '=') ++at_;
    return key;
}

// Must begin at the "{", which makes depth 1 before the first "}" is counted down.
void LuaCursor::skip_table() {
    for (std::size_t depth = 0; at_ != end_;) {
        const char c = *at_;
        if (c == '"' || c == '\'') {
            text_.clear();
            // Strings are passed as a whole because braces in them do not count. Stepping over the
            // one character behind a backslash is enough to keep \" from ending the string.
            read_quoted([this] { ++at_; });
            continue;
        }
        ++at_;
        if (c == '{') ++depth;
        if (c == '}' && --depth == 0) return;
        if (c == '-' && *at_ == '-') skip_line();
    }
}

void LuaCursor::skip_lua_value() {
    skip_lua_space();
    if (at_table()) return skip_table();
    if (at_string() && read_lua_string()) return;
    while (!is_lua_space(*at_) && *at_ != ',' && *at_ != ';' && *at_ != '}' && at_ != end_) ++at_;
}

// Passes any separators and leaves the cursor at the entry's first character. The closing "}" is
// consumed, so the caller goes on behind the table.
bool LuaCursor::next_entry() {
    while (true) {
        skip_lua_space();
        if (*at_ != ',' && *at_ != ';') break;
        ++at_;
    }
    if (at_ == end_) return false;
    if (*at_ != '}') return true;
    ++at_;
    return false;
}

void LuaCursor::read_lua_number_list(std::vector<std::pair<std::uint32_t, std::uint64_t>>& list) {
    read_lua_table([&](const std::optional<std::string_view>& key) {
        // Returning false lets read_lua_entries() skip the value: from { [5] = 10, "x", ["a"] = 3
        // } only the pair 5 and 10 is added.
        const auto number = key ? parse_whole<std::uint32_t>(*key) : std::nullopt;
        const auto value = number ? read_lua_number() : std::nullopt;
        if (value) list.emplace_back(*number, *value);
        return value.has_value();
    });
}

// The cursor keeps pointers into the text, which must outlive it and stay unchanged.
std::optional<LuaCursor> find_lua_global_table(const std::string& text, std::string_view name) {
    const std::size_t start = text.starts_with("\xEF\xBB\xBF") ? 3 : 0;
    for (auto found = text.find(name, start); found != text.npos; found = text.find(name, found + 1)) {
        // The name must be followed by "=", so a search for "Data" passes over "DataOld = {". A
        // byte order mark may stand before the first line.
        const bool beginsLine = found == start || text[found - 1] == '\n' || text[found - 1] == '\r';
        const auto after = text.find_first_not_of(" \t", found + name.size());
        if (beginsLine && after != text.npos && text[after] == '=') return LuaCursor(text, after + 1);
    }
    return std::nullopt;
}

}  // namespace tallowick
