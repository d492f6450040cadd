/*
 * Reads and writes JSON in a single pass without an intermediate tree, and converts between that
 * stream and a JsonValue for callers who want a tree. The reader moves one cursor through the
 * text: a caller opens an object or array, asks for the next key or element until the answer is
 * false, and must read or skip each value in between. Whatever does not fit ends in an exception
 * from `fail`. The writer appends to one string. On both sides a single flag tells whether a comma
 * is due, shared by the nested levels.
 */
#include "json.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstring>

#include "large_pages.h"
#include "text.h"

namespace tallowick {
namespace {

constexpr std::size_t long_text = 1024 * 1024;
constexpr int deepest = 128;  // brackets inside brackets; a hostile text must not overflow the stack

// The number must fill the whole range. For "12.5" an integer read stops at the point, and an
// overflow reports an error; both give false, so that the caller can try the next wider kind.
template <class Number>
bool is_number(const char* begin, const char* end, Number& number) {
    const auto read = std::from_chars(begin, end, number);
    return read.ec == std::errc() && read.ptr == end;
}

}  // namespace

// The reader keeps pointers into the text, not a copy, so the text must outlive it. Checking the
// encoding once up front lets the string functions copy bytes later without looking at them again.
JsonReader::JsonReader(std::string_view text, Secrets* secrets, Source source)
    : start_(text.data()),
      at_(text.data()),
      end_(text.data() + text.size()),
      secrets_(secrets),
      source_(source) {
    if (!is_utf8(text)) fail("invalid UTF-8");
}

void JsonReader::fail(const std::string& message) const {
    if (source_ == Source::value) throw JsonError(message);
    const auto line = std::count(start_, at_, '\n') + 1;
    const char* lineStart = at_;
    while (lineStart != start_ && lineStart[-1] != '\n') --lineStart;
    throw JsonError(
        message + " at line " + std::to_string(line) + " column " + std::to_string(at_ - lineStart));
}

// Reads the unsuitable value in order to name it, and never returns. If that value is itself
// malformed, the error from reading it is thrown instead. Arrays and objects are named by their
// bracket alone.
void JsonReader::fail_type(std::string_view expected) {
    std::string found;
    switch (const char first = next()) {
        case 'n':
            literal("null"), found = "null";
            break;
        case 't':
            literal("true"), found = "boolean `true`";
            break;
        case 'f':
            literal("false"), found = "boolean `false`";
            break;
        case '"':
            found = "string \"" + read_string() + "\"";
            break;
        case '[':
            found = "sequence";
            break;
        case '{':
            found = "map";
            break;
        default: {
            if (first != '-' && !is_digit(first)) fail("expected value");
            // The first character is already known to be a digit or a minus, so read_number cannot
            // come back here and the empty expectation is never shown.
            const auto number = read_number("");
            // The message shows the value as the writer would put it, not as it was spelled: 1E2
            // appears as 100.0.
            JsonWriter writer;
            if (number.kind == JsonNumber::whole) writer.whole(number.wholeValue);
            if (number.kind == JsonNumber::negative) writer.negative(number.negativeValue);
            if (number.kind == JsonNumber::floating) writer.floating(number.floatingValue);
            found = (number.kind == JsonNumber::floating ? "floating point `" : "integer `") + writer.take() +
                    "`";
        }
    }
    fail("invalid type: " + found + ", expected " + std::string(expected));
}

void JsonReader::white_space() {
    while (at_ != end_ && (*at_ == ' ' || *at_ == '\n' || *at_ == '\r' || *at_ == '\t')) ++at_;
}

// Only looks, so calling it twice does no harm. After it returns, the cursor is before the end and
// may be dereferenced, which many callers rely on.
char JsonReader::next() {
    white_space();
    if (at_ == end_) fail("EOF while parsing a value");
    return *at_;
}

// Compares only as many characters as the word has. In "nullx" the x is left for the next step,
// which finds no comma, bracket or end there.
void JsonReader::literal(std::string_view word) {
    if (std::string_view(at_, end_ - at_).substr(0, word.size()) != word) fail("expected ident");
    at_ += word.size();
}

// Consumes nothing when it returns false. A value that starts with n but is not null throws.
bool JsonReader::take_null() {
    if (next() != 'n') return false;
    literal("null");
    return true;
}

bool JsonReader::read_bool() {
    const char first = next();
    if (first == 't') {
        literal("true");
        return true;
    }
    if (first == 'f') {
        literal("false");
        return false;
    }
    fail_type("a boolean");
}

// Needs the cursor on a minus or digit and leaves it right behind the number. It enforces the JSON
// grammar, which from_chars does not: "01", "1." and "-" fail here.
void JsonReader::skip_number() {
    const auto digits = [this] {
        if (at_ == end_ || !is_digit(*at_)) fail("invalid number");
        while (at_ != end_ && is_digit(*at_)) ++at_;
    };
    if (*at_ == '-') ++at_;
    if (at_ != end_ && *at_ == '0') {
        if (++at_ != end_ && is_digit(*at_)) fail("invalid number");
    } else {
        digits();
    }
    if (at_ != end_ && *at_ == '.') {
        ++at_;
        digits();
    }
    if (at_ != end_ && (*at_ == 'e' || *at_ == 'E')) {
        if (++at_ != end_ && (*at_ == '+' || *at_ == '-')) ++at_;
        digits();
    }
}

JsonNumber JsonReader::read_number(std::string_view expected) {
    // Most numbers are short and whole. Their value is known once their digits were read.
    std::uint64_t digits = 0;
    const char* behind = at_;
    for (; behind != end_ && is_digit(*behind); ++behind) digits = digits * 10 + (*behind - '0');
    const auto count = behind - at_;
    // Nineteen digits always fit into 64 bits; with twenty the sum above may have wrapped, so it
    // is dropped and the text read again below. A leading zero also goes the slow way, where "07"
    // is refused.
    const bool isShort = count == 1 || (count > 1 && count < 20 && *at_ != '0');
    // Only a delimiter right behind the digits proves the number complete. "12.5", "12e3" or a
    // number at the end of the text take the general way.
    if (isShort && behind != end_ && (*behind == ',' || *behind == ']' || *behind == '}')) {
        at_ = behind;
        return {JsonNumber::whole, digits, 0, static_cast<double>(digits)};
    }

    const char first = next();
    // A quoted number is read by a second reader over the unescaped text. That one is not loose,
    // so quotes inside the quotes are an error rather than another round.
    if (first == '"' && source_ == Source::loose) {
        const auto text = read_string();
        return JsonReader(text, nullptr, Source::value).read_number(expected);
    }
    if (first != '-' && !is_digit(first)) fail_type(expected);
    const char* begin = at_;
    skip_number();
    if (std::uint64_t whole = 0; first != '-' && is_number(begin, at_, whole)) {
        return {JsonNumber::whole, whole, 0, static_cast<double>(whole)};
    }
    // "-0" is left to the floating kind, since an integer would lose its sign. Integers beyond 64
    // bits also end up there, with a double's precision.
    if (std::int64_t negative = 0; first == '-' && is_number(begin, at_, negative) && negative != 0) {
        return {JsonNumber::negative, 0, negative, static_cast<double>(negative)};
    }
    double floating = 0;
    if (std::from_chars(begin, at_, floating).ec == std::errc())
        return {JsonNumber::floating, 0, 0, floating};
    // Beyond a double's range: too small a value is zero, too large a one is an error.
    long double wide = 0;
    // from_chars reports the same error for too large and too small. Where long double has a wider
    // range it tells 1e-400 from 1e400. If that fails too, a minus in the exponent decides; the
    // search starts at 1 to pass over the number's own sign.
    const bool tiny = std::from_chars(begin, at_, wide).ec == std::errc()
                          ? std::fabs(wide) < 1
                          : std::string_view(begin, at_ - begin).find('-', 1) != std::string_view::npos;
    if (!tiny) fail("number out of range");
    return {JsonNumber::floating, 0, 0, first == '-' ? -0.0 : 0.0};
}

// In loose mode a bare number is accepted as text and keeps its spelling, so 12.50 becomes
// "12.50".
std::string JsonReader::read_string() {
    if (source_ == Source::loose && is_digit(next())) return std::string(raw());
    if (next() != '"') fail_type("a string");
    std::string text;
    string_into(text);
    return text;
}

// Starts on the opening quote, ends behind the closing one, and appends to what `text` already
// holds. Stretches between escapes are copied in one go. The cast to unsigned matters: as signed
// characters, bytes from 0x80 on would pass for control characters.
void JsonReader::string_into(std::string& text) {
    ++at_;
    for (;;) {
        const char* begin = at_;
        while (at_ != end_ && *at_ != '"' && *at_ != '\\' && static_cast<unsigned char>(*at_) >= 0x20) ++at_;
        text.append(begin, at_);
        if (at_ == end_) fail("EOF while parsing a string");
        if (*at_ == '"') {
            ++at_;
            return;
        }
        if (*at_ != '\\') fail("control character (\\u0000-\\u001F) found while parsing a string");
        escape(text);
    }
}

// Reads exactly four digits. The length is checked first so that from_chars never looks past the
// end, and the comparison of the end pointer catches input such as "12g4".
unsigned JsonReader::hexadecimal() {
    unsigned value = 0;
    const auto read = end_ - at_ < 4 ? std::from_chars_result{at_, std::errc::invalid_argument}
                                     : std::from_chars(at_, at_ + 4, value, 16);
    if (read.ec != std::errc() || read.ptr != at_ + 4) fail("invalid escape");
    at_ += 4;
    return value;
}

void JsonReader::escape(std::string& text) {
    if (++at_ == end_) fail("EOF while parsing a string");
    // The two strings run in parallel: the letter n is at index 5 of the first, the line feed at
    // index 5 of the second.
    constexpr std::string_view letters = "\"\\/bfnrt", meanings = "\"\\/\b\f\n\r\t";
    const char letter = *at_++;
    if (const auto found = letters.find(letter); found != std::string_view::npos) {
        text += meanings[found];
        return;
    }
    if (letter != 'u') fail("invalid escape");

    // Services cut texts in the middle of an emoji.
    const auto lone = [&]() -> char32_t {
        if (source_ != Source::loose) fail("lone leading surrogate in hex escape");
        return 0xFFFD;
    };
    char32_t character = hexadecimal();
    if (character >= 0xDC00 && character < 0xE000) {
        character = lone();
    } else if (character >= 0xD800 && character < 0xDC00) {
        // Remembered so that an escape which turns out not to be the second half can be read
        // again.
        const char* const next = at_;
        const bool isEscaped = end_ - at_ >= 2 && at_[0] == '\\' && at_[1] == 'u';
        if (isEscaped) at_ += 2;
        const char32_t low = isEscaped ? hexadecimal() : 0;
        if (low >= 0xDC00 && low < 0xE000) {
            character = 0x10000 + ((character - 0xD800) << 10) + (low - 0xDC00);
        } else {
            character = lone();
            at_ = next;
        }
    }
    append_utf8(text, character);
}

// Checks quotes, control characters and escapes like string_into but builds no text. Whether
// surrogate halves form pairs is not examined.
void JsonReader::skip_string() {
    for (++at_;; ++at_) {
        while (at_ != end_ && *at_ != '"' && *at_ != '\\' && static_cast<unsigned char>(*at_) >= 0x20) ++at_;
        if (at_ == end_) fail("EOF while parsing a string");
        if (*at_ == '"') {
            ++at_;
            return;
        }
        if (*at_ != '\\') fail("control character (\\u0000-\\u001F) found while parsing a string");
        if (++at_ == end_) fail("EOF while parsing a string");
        // strchr also finds the terminating zero of its list, so a zero byte has to be excluded
        // separately.
        if (std::strchr("\"\\/bfnrtu", *at_) == nullptr || *at_ == 0) fail("invalid escape");
        if (*at_ == 'u') {
            ++at_;
            hexadecimal();
            // hexadecimal() stops behind the fourth digit, and the loop is about to step forward
            // once more. Without this step back a closing quote there would be missed.
            --at_;
        }
    }
}

// Passes over one complete value, still checking its syntax. Nested values recurse, bounded by the
// limit in `deeper`.
void JsonReader::skip() {
    switch (next()) {
        case '"':
            return skip_string();
        case 't':
            return literal("true");
        case 'f':
            return literal("false");
        case 'n':
            return literal("null");
        case '{': {
            std::string_view key;
            begin_object();
            while (next_key(key)) skip();
            return;
        }
        case '[':
            begin_array();
            while (next_element()) skip();
            return;
        default:
            if (*at_ != '-' && !is_digit(*at_)) fail("expected value");
            skip_number();
    }
}

// Expects the cursor on the opening bracket. The flag needs no stack: closing a bracket sets it to
// false, which is right for the outer level, as that now has at least one member. In [[],1] a
// comma is therefore demanded after the inner pair.
void JsonReader::deeper() {
    if (++depth_ > deepest) fail("recursion limit exceeded");
    ++at_;
    first_ = true;
}

bool JsonReader::begin_object() {
    if (next() != '{') return false;
    deeper();
    return true;
}

// Returns false once the closing brace is consumed. Otherwise the cursor is behind the colon, and
// the caller must take the value before calling again. The key may lie in a buffer that the next
// escaped key overwrites, nested objects included, so copy it if it is needed after reading the
// value.
bool JsonReader::next_key(std::string_view& key) {
    white_space();
    if (at_ == end_) fail("EOF while parsing an object");
    if (*at_ == '}') {
        ++at_;
        --depth_;
        first_ = false;
        return false;
    }
    if (!first_) {
        if (*at_ != ',') fail("expected `,` or `}`");
        ++at_;
        if (next() == '}') fail("trailing comma");
    }
    first_ = false;
    if (*at_ != '"') fail("key must be a string");

    // A key without escapes is handed out as a view into the text, with no copy.
    const char* begin = at_ + 1;
    const char* quote = begin;
    while (quote != end_ && *quote != '"' && *quote != '\\' && static_cast<unsigned char>(*quote) >= 0x20)
        ++quote;
    if (quote != end_ && *quote == '"') {
        key = {begin, static_cast<std::size_t>(quote - begin)};
        at_ = quote + 1;
    } else {
        // The cursor is still on the opening quote, so the key is read afresh from its start.
        key_.clear();
        string_into(key_);
        key = key_;
    }
    white_space();
    if (at_ == end_ || *at_ != ':') fail("expected `:`");
    ++at_;
    return true;
}

// With an empty expectation, a value of another kind gives false and stays unread; otherwise it
// throws.
bool JsonReader::begin_array(std::string_view expected) {
    if (next() != '[') {
        if (!expected.empty()) fail_type(expected);
        return false;
    }
    deeper();
    return true;
}

// Works like next_key: true leaves the cursor before an element that the caller must consume,
// false means the bracket is closed.
bool JsonReader::next_element() {
    white_space();
    if (at_ == end_) fail("EOF while parsing a list");
    if (*at_ == ']') {
        ++at_;
        --depth_;
        first_ = false;
        return false;
    }
    if (!first_) {
        if (*at_ != ',') fail("expected `,` or `]`");
        ++at_;
        if (next() == ']') fail("trailing comma");
    }
    first_ = false;
    return true;
}

// For a caller that has taken as many elements as it wants and has not yet seen next_element
// return false. Anything but the closing bracket is an error.
void JsonReader::end_array_early() {
    if (next() == ']') {
        next_element();
        return;
    }
    if (source_ == Source::text) fail("trailing characters");
    fail("expected fewer elements in array");
}

// Reading a value does not look at what comes behind it, so text after the outermost value is
// noticed only here.
void JsonReader::finish() {
    white_space();
    if (at_ != end_) fail("trailing characters");
}

// The view covers the value as spelled, without the white space before it, and lives as long as
// the input text. The value has been checked by `skip`.
std::string_view JsonReader::raw() {
    next();
    const char* begin = at_;
    skip();
    return {begin, static_cast<std::size_t>(at_ - begin)};
}

void JsonWriter::line() {
    if (!pretty_) return;
    text_ += '\n';
    text_.append(2 * level_, ' ');
}

void JsonWriter::open(char bracket) {
    text_ += bracket;
    ++level_;
    first_ = true;
}

// The level drops first so that the bracket lines up with the line that opened it. An empty pair
// stays together as [] because the flag is still set.
void JsonWriter::close(char bracket) {
    --level_;
    if (!first_) line();
    text_ += bracket;
    first_ = false;
}

// A long text is costly to move when it outgrows its memory, while memory that was never written costs
// nothing. Getting it from the system in large pages halves the time that a text of many megabytes takes.
void JsonWriter::make_room() {
    // At least 64 MiB, or four times the present capacity: 100 MiB grows to 400 MiB.
    text_.reserve(std::max(64 * long_text, 4 * text_.capacity()));
    prefer_large_pages(text_.data(), text_.capacity());
}

// Runs before a member is written, the one point where text can be handed over. The comma flag and
// level survive that, so the next piece starts with the comma due. A single long member can make a
// piece much larger than the threshold.
void JsonWriter::member() {
    if (take_ && text_.size() > long_text) {
        take_(text_);
        text_.clear();
    }
    // Grows while half the memory is still free, ahead of the string's own reallocation. With a
    // receiver set this does not happen, since the text was just emptied.
    if (text_.size() > long_text && text_.size() > text_.capacity() / 2) make_room();
    if (!first_) text_ += ',';
    first_ = false;
    line();
}

void JsonWriter::key(std::string_view key) {
    member();
    string(key);
    text_ += pretty_ ? ": " : ":";
}

// The largest 64-bit value has exactly 20 digits, and to_chars adds no terminating zero.
void JsonWriter::whole(std::uint64_t value) {
    char digits[20];
    text_.append(digits, std::to_chars(digits, digits + sizeof digits, value).ptr);
}

// Twenty characters suffice here too: 19 digits and the sign.
void JsonWriter::negative(std::int64_t value) {
    char digits[20];
    text_.append(digits, std::to_chars(digits, digits + sizeof digits, value).ptr);
}

// Writes the shortest digits that read back as the same value, in full from 1e-5 up to below 1e16,
// otherwise with an exponent. JSON has no infinity or NaN, so these become null.
template <std::floating_point Number>
void JsonWriter::floating(Number value) {
    if (!std::isfinite(value)) return null();
    const auto size = std::fabs(value);
    const bool inFull = size == 0 || (size >= Number(1e-5) && size < Number(1e16));
    char form[32];
    char* end = std::to_chars(
        form, form + sizeof form, value, inFull ? std::chars_format::fixed : std::chars_format::scientific)
                    .ptr;
    if (inFull) {
        text_.append(form, end);
        // Keeps the kind: 1 would be read back as an integer, 1.0 is not.
        if (std::find(form, end, '.') == end) text_ += ".0";
        return;
    }
    char* exponent = std::find(form, end, 'e') + 2;  // behind its sign; at least two digits
    text_.append(form, exponent);
    // to_chars pads the exponent to two digits. One leading zero is dropped, so 1e-07 becomes 1e-7
    // while 1e+16 stays.
    text_.append(*exponent == '0' ? exponent + 1 : exponent, end);
}
// The template's body is visible only here, so the types other files may use are instantiated
// explicitly.
template void JsonWriter::floating(float value);
template void JsonWriter::floating(double value);

void JsonWriter::string(std::string_view value) {
    // The loop has no exit inside, so that the compiler can look at many characters at once. With a bool in
    // place of the sum it does not.
    unsigned char special = 0;
    // As signed characters, bytes from 0x80 on are negative and count as special. Only plain ASCII
    // is copied unchecked; other text goes on to the function that verifies its encoding.
    for (const char character : value)
        special |= static_cast<signed char>(character) < 0x20 || character == '"' || character == '\\';
    if (special != 0) return string_with_escapes(value);
    text_ += '"';
    text_ += value;
    text_ += '"';
}

void JsonWriter::string_with_escapes(std::string_view value) {
    // Declared out here because `value` becomes a view of it and is used to the end.
    std::string mended;
    if (!is_utf8(value)) value = mended = to_utf8(value);
    text_ += '"';
    // Index of the first byte not yet copied. Stretches without escapes are appended whole when
    // the next special character or the end is reached.
    std::size_t written = 0;
    for (std::size_t i = 0; i != value.size(); ++i) {
        const auto character = static_cast<unsigned char>(value[i]);
        if (character >= 0x20 && character != '"' && character != '\\') continue;
        text_.append(value, written, i - written);
        written = i + 1;
        constexpr std::string_view letters = "\"\\bfnrt", meanings = "\"\\\b\f\n\r\t";
        text_ += '\\';
        if (const auto found = meanings.find(value[i]); found != std::string_view::npos) {
            text_ += letters[found];
        } else {
            text_.append("u00").append(1, "01"[character >> 4]).append(1, "0123456789abcdef"[character & 15]);
        }
    }
    text_.append(value, written);
    text_ += '"';
}

// Null means that this is no object or has no such key. A member that holds a JSON null still
// gives a pointer.
const JsonValue* JsonValue::find(std::string_view key) const {
    const auto* members = object();
    if (members == nullptr) return nullptr;
    const auto found = members->find(key);
    return found == members->end() ? nullptr : &found->second;
}

// Builds the tree recursively, no deeper than the reader's limit. Lists and objects are filled
// locally and moved in at the end, so `value` keeps its old content if reading throws.
void read_value(JsonReader& reader, JsonValue& value) {
    switch (reader.next()) {
        case 'n':
            reader.take_null(), value.held = nullptr;
            return;
        case 't':
        case 'f':
            value.held = reader.read_bool();
            return;
        case '"':
            value.held = reader.read_string();
            return;
        case '[': {
            JsonValue::List list;
            reader.begin_array();
            while (reader.next_element()) read_value(reader, list.emplace_back());
            value.held = std::move(list);
            return;
        }
        case '{': {
            JsonValue::Object object;
            std::string_view key;
            reader.begin_object();
            while (reader.next_key(key)) {
                // The key is copied before the value is read, as nested keys may overwrite it.
                // With a duplicate key the last value wins.
                JsonValue& member = object[std::string(key)];
                read_value(reader, member);
            }
            value.held = std::move(object);
            return;
        }
        default: {
            // The kind is kept: 5 is held unsigned, -5 signed and 5.0 as a double. A character
            // that starts no value throws in here.
            const auto number = reader.read_number("a value");
            if (number.kind == JsonNumber::whole) value.held = number.wholeValue;
            if (number.kind == JsonNumber::negative) value.held = number.negativeValue;
            if (number.kind == JsonNumber::floating) value.held = number.floatingValue;
        }
    }
}

namespace {

// Visitor with one overload for each kind a JsonValue holds. Lists and objects go back through
// write_value for their contents.
struct Write {
    JsonWriter& writer;

    void operator()(std::nullptr_t) const { writer.null(); }
    void operator()(bool value) const { writer.boolean(value); }
    void operator()(std::uint64_t value) const { writer.whole(value); }
    void operator()(std::int64_t value) const { writer.negative(value); }
    void operator()(double value) const { writer.floating(value); }
    void operator()(const std::string& value) const { writer.string(value); }
    void operator()(const JsonValue::List& list) const {
        writer.begin_array();
        for (const auto& value : list) {
            writer.element();
            write_value(writer, value);
        }
        writer.end_array();
    }
    void operator()(const JsonValue::Object& object) const {
        writer.begin_object();
        for (const auto& [key, value] : object) {
            writer.key(key);
            write_value(writer, value);
        }
        writer.end_object();
    }
};

}  // namespace

// Counterpart of read_value. Number kinds survive the round trip, even -0, which is held as a
// double and written as -0.0.
void write_value(JsonWriter& writer, const JsonValue& value) { std::visit(Write{writer}, value.held); }

}  // namespace tallowick
