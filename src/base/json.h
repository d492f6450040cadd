#pragma once

#include <concepts>
#include <cstdint>
#include <functional>
#include <map>
#include <stdexcept>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

namespace tallowick {

// Why a JSON text could not be read. Texts that came from a file or an answer name the line and column.
class JsonError : public std::runtime_error {
public:
    using std::runtime_error::runtime_error;
};

// Two functions that keep secrets out of files: what a record marks as secret passes through them.
struct Secrets {
    std::string (*protect)(std::string_view plain);
    bool (*unprotect)(std::string_view kept, std::string& plain);  // false when it cannot be read back

    // Protected texts that could not be read, by their keys. If there is no new value, the old text is
    // written again: the key that opens it may come back.
    std::map<std::string, std::string, std::less<>> unread = {};
};

struct JsonNumber {
    enum Kind { whole, negative, floating } kind = whole;
    std::uint64_t wholeValue = 0;    // when whole
    std::int64_t negativeValue = 0;  // when negative
    double floatingValue = 0;        // always set
};

// Reads JSON text from front to back, one value at a time. Any error throws JsonError.
class JsonReader {
public:
    enum class Source {
        text,
        value,  // parsed before, so positions in its text mean nothing
        loose,  // a service that may write numbers as texts, and texts as numbers
    };

    explicit JsonReader(std::string_view text, Secrets* secrets = nullptr, Source source = Source::text);

    char next();       // first character of the coming value, white space skipped
    bool take_null();  // true when the value was null and is taken
    bool read_bool();  // the four below expect their kind and fail with "invalid type" otherwise
    JsonNumber read_number(std::string_view expected);
    std::string read_string();
    void skip();  // any well-formed value

    bool begin_object();                   // false: the coming value is no object, and nothing is taken
    bool next_key(std::string_view& key);  // false at the closing brace; the key lives until the next call
    bool begin_array(std::string_view expected = {});  // with `expected`, anything else fails
    bool next_element();                               // false at the closing bracket
    void end_array_early();  // fails if there are more elements than the record has fields

    void finish();           // only white space may follow
    std::string_view raw();  // the text of the coming value, which is taken
    Secrets* secrets() const { return secrets_; }

    [[noreturn]] void fail(const std::string& message) const;
    [[noreturn]] void fail_type(
        std::string_view expected);  // "invalid type: <what comes>, expected <expected>"

private:
    void white_space();
    void literal(std::string_view word);
    void string_into(std::string& text);
    void escape(std::string& text);
    unsigned hexadecimal();
    void skip_string();
    void skip_number();
    void deeper();

    const char* start_;
    const char* at_;
    const char* end_;
    Secrets* secrets_;
    Source source_;
    int depth_ = 0;
    bool first_ = false;  // nothing was read yet inside the innermost brackets
    std::string key_;
};

// Writes JSON text: compact, or on lines indented by two spaces. Bytes that are not UTF-8 become U+FFFD.
class JsonWriter {
public:
    explicit JsonWriter(bool pretty = false, Secrets* secrets = nullptr)
        : pretty_(pretty), secrets_(secrets) {}

    // Hands over what is written whenever it grows large, so that a long text is never in memory as a whole.
    // The last piece is left in `text`.
    using Take = std::function<void(std::string_view piece)>;
    JsonWriter(bool pretty, Take take) : JsonWriter(pretty) { take_ = std::move(take); }

    void begin_object() { open('{'); }
    void key(std::string_view key);
    void end_object() { close('}'); }
    void begin_array() { open('['); }
    void element() { member(); }
    void end_array() { close(']'); }

    void null() { text_ += "null"; }
    void boolean(bool value) { text_ += value ? "true" : "false"; }
    void whole(std::uint64_t value);
    void negative(std::int64_t value);
    template <std::floating_point Number>  // float or double
    void floating(Number value);           // the shortest form that reads back the same; null when not finite
    void string(std::string_view value);
    void raw(std::string_view json) { text_ += json; }  // ready JSON text

    Secrets* secrets() const { return secrets_; }
    std::string take() { return std::move(text_); }
    std::string_view text() const { return text_; }
    void clear() { text_.clear(); }  // for the next text, in the same memory

private:
    void string_with_escapes(std::string_view value);
    void make_room();
    void open(char bracket);
    void close(char bracket);
    void member();
    void line();

    std::string text_;
    Take take_;
    bool pretty_;
    Secrets* secrets_;
    int level_ = 0;
    bool first_ = false;
};

// Any JSON value, for what the program only passes on. Objects keep the last of equal keys, in ascending
// order.
struct JsonValue {
    using List = std::vector<JsonValue>;
    using Object = std::map<std::string, JsonValue, std::less<>>;

    std::variant<std::nullptr_t, bool, std::uint64_t, std::int64_t, double, std::string, List, Object> held =
        nullptr;

    const JsonValue* find(std::string_view key) const;  // a member; nullptr when absent or this is no object
    const std::string* text() const { return std::get_if<std::string>(&held); }
    const List* list() const { return std::get_if<List>(&held); }
    const Object* object() const { return std::get_if<Object>(&held); }
    bool operator==(const JsonValue&) const = default;
};

// JSON text that is ready to be sent as it is: large results are written once, straight from their tables.
struct JsonText {
    std::string json;
};

// The same, where the interface should know what it holds.
template <class T>
struct WrittenJson : JsonText {
    using Content = T;
};

void read_value(JsonReader& reader, JsonValue& value);
void write_value(JsonWriter& writer, const JsonValue& value);
inline void write_value(JsonWriter& writer, const JsonText& text) { writer.raw(text.json); }

}  // namespace tallowick
