#pragma once

#include <array>
#include <concepts>
#include <filesystem>
#include <limits>
#include <map>
#include <optional>
#include <set>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <unordered_map>
#include <utility>
#include <vector>

#include "json.h"
#include "text.h"

// A record names its fields once, in a function beside it:
//
//     constexpr auto describe(Type<WowClient>) {
//         return record(field<&WowClient::id>, field<&WowClient::manual>(or_default));
//     }
//
// The members' names are the keys; `class_` stands for "class". Reading and writing the JSON form, the order
// of keys, defaults and error texts follow from this list. An enumeration names its values in order: return
// choices<Flavor>("retail", "classic", …).
namespace tallowick {

template <class T>
struct Type {};

// What a field says beyond its key. Without a word a value must be present, and a std::optional may be
// missing or null and is written as null when absent.
enum Words : unsigned {
    plain = 0,
    or_default = 1,       // may be missing: the member keeps the value that its record starts with
    null_is_missing = 2,  // null reads like a missing key
    left_out = 4,         // not written when absent or empty
    needed_in_array = 8,  // an optional value that the array form may not end before
    secret = 16,          // a text that files hold protected
};
constexpr Words operator|(Words one, Words other) {
    return static_cast<Words>(unsigned(one) | unsigned(other));
}

// Outside services send null where they have nothing.
constexpr Words mayBeNull = or_default | null_is_missing;

namespace records {

// The name of a type or a member, as the compiler writes it at the end of "[with auto it =
// &tallowick::WowClient::id]".
constexpr std::string_view last_name(std::string_view signature) {
    signature = signature.substr(0, signature.find_last_of(']'));
    signature = signature.substr(signature.find(" = ") + 3);
    signature = signature.substr(0, signature.find_first_of(";)"));
    if (signature.ends_with('>')) signature = signature.substr(0, signature.find('<'));
    return signature.substr(signature.find_last_of(": &") + 1);
}
template <class It>
constexpr auto name_of_type() {
    return last_name(__PRETTY_FUNCTION__);
}
template <auto it>
constexpr auto name_of_member() {
    const std::string_view signature = __PRETTY_FUNCTION__;
    const auto start = signature.rfind(':') + 1;  // from behind: the compiler takes each step by itself
    const auto end = signature.size() - 1;
    return signature.substr(start, end - start - (signature[end - 1] == '_'));
}

// Stands for a value of any type, to count how many a record takes.
struct Anything {
    template <class T>
    constexpr operator T&() const&& noexcept;
    template <class T>
    constexpr operator T&&() const&& noexcept;
};
template <class T, std::size_t... index>
constexpr bool takes(std::index_sequence<index...>) {
    return requires { T{(void(index), Anything{})...}; };
}
template <class T, std::size_t count>
constexpr bool hasMore = takes<T>(std::make_index_sequence<count + 1>());

template <class T, class Value>
T owner_of(Value T::*);

// The compiler writes a value that has no name as "(tallowick::Flavor)9".
template <auto value>
constexpr bool is_named() {
    const std::string_view signature = __PRETTY_FUNCTION__;
    return signature.find("value = (") == signature.npos;
}

}  // namespace records

template <auto member>
struct Field {
    Words words = plain;
    std::string_view key = {};
    constexpr Field operator()(Words words) const { return {words, key}; }
    // For a key that is no name for us, such as an abbreviation of a foreign service.
    constexpr Field operator()(std::string_view key, Words words = plain) const { return {words, key}; }
};
template <auto member>
constexpr Field<member> field;

template <auto... members>
struct Record {
    std::array<Words, sizeof...(members)> words;
    std::array<std::string_view, sizeof...(members)> given;  // empty where the key is the name
};

// A record with further members, which are neither read nor written.
template <auto... members>
constexpr Record<members...> part_of_record(Field<members>... fields) {
    return {{fields.words...}, {fields.key...}};
}

template <auto first, auto... others>
constexpr auto record(Field<first> one, Field<others>... more) {
    using Owner = decltype(records::owner_of(first));
    static_assert(!records::hasMore<Owner, 1 + sizeof...(others)>, "a member is missing in this list");
    return part_of_record(one, more...);
}

template <class Enumeration, std::size_t count>
struct Choices {
    std::array<std::string_view, count> texts;
};

template <class Enumeration, std::convertible_to<std::string_view>... Texts>
constexpr Choices<Enumeration, sizeof...(Texts)> choices(Texts... texts) {
    constexpr auto count = sizeof...(Texts);
    static_assert(records::is_named<Enumeration(count - 1)>(), "there are more texts than values");
    static_assert(!records::is_named<Enumeration(count)>(), "a value has no text");
    return {{std::string_view(texts)...}};
}

template <class T>
concept Described = requires { describe(Type<T>{}); };

namespace records {

template <auto... members>
constexpr auto find_keys(Record<members...> record) {
    std::array keys{name_of_member<members>()...};
    for (std::size_t index = 0; index != keys.size(); ++index) {
        if (!record.given[index].empty()) keys[index] = record.given[index];
    }
    return keys;
}

}  // namespace records

// The keys of a record's fields. They are calculated only in files that read or write the record, since most
// files just include it.
template <Described T>
constexpr auto keys_of = records::find_keys(describe(Type<T>{}));

// The text that stands for an enumeration's value in JSON.
template <class Enumeration>
    requires std::is_enum_v<Enumeration>
std::string_view text_of(Enumeration value) {
    return describe(Type<Enumeration>{}).texts[static_cast<std::size_t>(value)];
}

namespace records {

// Fields with their types erased, so that the work on records is compiled once and not for every record.
// Those for reading and for writing stand apart, because most records know only one of the two.
struct ReadRow {
    std::string_view key;
    Words words;
    bool optional;
    void (*read)(JsonReader&, void* owner);
};
struct WriteRow {
    std::string_view key;
    void (*write)(JsonWriter&, const void* owner);
    bool (*empty)(const void* owner);  // only where an empty value is left out
};

void read_record(JsonReader& reader, std::string_view name, std::span<const ReadRow> rows, void* owner);
void write_record(JsonWriter& writer, std::span<const WriteRow> rows, const void* owner);
std::size_t read_choice(JsonReader& reader, std::span<const std::string_view> texts);
std::string read_secret(JsonReader& reader, std::string_view key);  // empty when it cannot be read back
void write_secret(JsonWriter& writer, std::string_view key, std::optional<std::string_view> plain);
std::uint64_t read_whole(JsonReader& reader, std::string_view kind, std::uint64_t most);
std::int64_t read_signed(JsonReader& reader, std::string_view kind, std::int64_t least, std::int64_t most);

template <class T>
constexpr std::string_view kind_of_number() {
    constexpr int bits = sizeof(T) * 8;
    if (std::is_floating_point_v<T>) return bits == 32 ? "f32" : "f64";
    if (std::is_signed_v<T>) return bits == 8 ? "i8" : bits == 16 ? "i16" : bits == 32 ? "i32" : "i64";
    return bits == 8 ? "u8" : bits == 16 ? "u16" : bits == 32 ? "u32" : "u64";
}

template <class T>
constexpr bool isOptional = false;
template <class T>
constexpr bool isOptional<std::optional<T>> = true;

}  // namespace records

template <Described T>
void read_value(JsonReader& reader, T& value);
template <Described T>
void write_value(JsonWriter& writer, const T& value);

inline void read_value(JsonReader& reader, bool& value) { value = reader.read_bool(); }
inline void read_value(JsonReader& reader, std::string& value) { value = reader.read_string(); }
inline void read_value(JsonReader& reader, std::filesystem::path& value) { value = reader.read_string(); }

template <std::integral T>
void read_value(JsonReader& reader, T& value) {
    using Limits = std::numeric_limits<T>;
    constexpr auto kind = records::kind_of_number<T>();
    if constexpr (std::is_signed_v<T>) {
        value = static_cast<T>(records::read_signed(reader, kind, Limits::min(), Limits::max()));
    } else {
        value = static_cast<T>(records::read_whole(reader, kind, Limits::max()));
    }
}

template <std::floating_point T>
void read_value(JsonReader& reader, T& value) {
    value = static_cast<T>(reader.read_number(records::kind_of_number<T>()).floatingValue);
}

template <class T>
void read_value(JsonReader& reader, std::optional<T>& value) {
    if (reader.take_null()) return value.reset();
    read_value(reader, value.emplace());
}

template <class T>
void read_value(JsonReader& reader, std::vector<T>& list) {
    list.clear();
    reader.begin_array("a sequence");
    while (reader.next_element()) {
        T element{};
        read_value(reader, element);
        list.push_back(std::move(element));
    }
}

template <class T, class Order>
void read_value(JsonReader& reader, std::set<T, Order>& set) {
    std::vector<T> list;
    read_value(reader, list);
    set = {std::make_move_iterator(list.begin()), std::make_move_iterator(list.end())};
}

template <class Map>
    requires requires { typename Map::mapped_type; }
void read_value(JsonReader& reader, Map& map) {
    map.clear();
    if (!reader.begin_object()) reader.fail_type("a map");
    std::string_view key;
    while (reader.next_key(key)) {
        std::string name(key);
        typename Map::mapped_type value{};
        read_value(reader, value);
        map.insert_or_assign(std::move(name), std::move(value));
    }
}

inline void write_value(JsonWriter& writer, std::same_as<bool> auto value) { writer.boolean(value); }
inline void write_value(JsonWriter& writer, std::string_view value) { writer.string(value); }
inline void write_value(JsonWriter& writer, const std::string& value) { writer.string(value); }
inline void write_value(JsonWriter& writer, const char* value) { writer.string(value); }
inline void write_value(JsonWriter& writer, const std::filesystem::path& value) {
    writer.string(value.native());
}
inline void write_value(JsonWriter& writer, std::nullptr_t) { writer.null(); }

template <std::integral T>
    requires(!std::same_as<T, bool>)
void write_value(JsonWriter& writer, T value) {
    if constexpr (std::is_signed_v<T>) {
        writer.negative(value);
    } else {
        writer.whole(value);
    }
}

template <std::floating_point T>
void write_value(JsonWriter& writer, T value) {
    writer.floating(value);
}

template <class T>
void write_value(JsonWriter& writer, const std::optional<T>& value) {
    if (!value) return writer.null();
    write_value(writer, *value);
}

template <class T>
void write_value(JsonWriter& writer, const std::vector<T>& list) {
    writer.begin_array();
    for (const auto& element : list) {
        writer.element();
        write_value(writer, element);
    }
    writer.end_array();
}

template <class T, class Order>
void write_value(JsonWriter& writer, const std::set<T, Order>& set) {
    writer.begin_array();
    for (const auto& element : set) {
        writer.element();
        write_value(writer, element);
    }
    writer.end_array();
}

template <class Map>
    requires requires { typename Map::mapped_type; }
void write_value(JsonWriter& writer, const Map& map) {
    writer.begin_object();
    for (const auto& [key, value] : map) {
        writer.key(key);
        write_value(writer, value);
    }
    writer.end_object();
}

namespace records {

template <class T, auto member, std::size_t index>
struct MemberOf {
    static constexpr Words words = describe(Type<T>{}).words[index];
    static constexpr std::string_view key = keys_of<T>[index];
    using Value = std::remove_reference_t<decltype(std::declval<T&>().*member)>;
    static constexpr bool optional = isOptional<Value>;
    static constexpr bool hidden = (words & secret) != 0;

    static void read(JsonReader& reader, void* owner) {
        Value& value = static_cast<T*>(owner)->*member;
        if constexpr (!hidden) {
            read_value(reader, value);
        } else if (!optional || !reader.take_null()) {
            std::string plain = read_secret(reader, key);
            if (!optional || !plain.empty()) value = std::move(plain);
        }
    }

    static void write(JsonWriter& writer, const void* owner) {
        const Value& value = static_cast<const T*>(owner)->*member;
        if constexpr (!hidden) {
            write_value(writer, value);
        } else {
            write_secret(writer, key, value);
        }
    }

    static bool empty(const void* owner) {
        const Value& value = static_cast<const T*>(owner)->*member;
        if constexpr (optional) {
            return !value.has_value();
        } else {
            return value.empty();
        }
    }

    static constexpr ReadRow read_row() { return {key, words, optional, read}; }
    static constexpr WriteRow write_row() {
        if constexpr ((words & left_out) != 0) return {key, write, empty};
        return {key, write, nullptr};
    }
};

template <class T, auto... members, std::size_t... index>
constexpr auto read_rows(Record<members...>, std::index_sequence<index...>) {
    static_assert(sizeof...(members) <= 64, "the fields met so far are kept in 64 bits");
    return std::array{MemberOf<T, members, index>::read_row()...};
}
template <class T, auto... members, std::size_t... index>
constexpr auto write_rows(Record<members...>, std::index_sequence<index...>) {
    return std::array{MemberOf<T, members, index>::write_row()...};
}
template <class T>
using Places = std::make_index_sequence<describe(Type<T>{}).words.size()>;

}  // namespace records

template <Described T>
void read_value(JsonReader& reader, T& value) {
    if constexpr (std::is_enum_v<T>) {
        static constexpr auto texts = describe(Type<T>{}).texts;
        value = static_cast<T>(records::read_choice(reader, texts));
    } else {
        static constexpr auto rows = records::read_rows<T>(describe(Type<T>{}), records::Places<T>());
        records::read_record(reader, records::name_of_type<T>(), rows, &value);
    }
}

template <Described T>
void write_value(JsonWriter& writer, const T& value) {
    if constexpr (std::is_enum_v<T>) {
        writer.string(text_of(value));
    } else {
        static constexpr auto rows = records::write_rows<T>(describe(Type<T>{}), records::Places<T>());
        records::write_record(writer, rows, &value);
    }
}

// Reads a whole JSON text: a file, an answer's body. Throws JsonError.
template <class T>
T read_json(std::string_view text, Secrets* secrets = nullptr) {
    JsonReader reader(text, secrets);
    T value{};
    read_value(reader, value);
    reader.finish();
    return value;
}

// The same, but nothing when the text does not read.
template <class T>
std::optional<T> try_read_json(std::string_view text, Secrets* secrets = nullptr) {
    try {
        return read_json<T>(text, secrets);
    } catch (const JsonError&) {
        return std::nullopt;
    }
}

template <class T>
std::string write_json(const T& value) {
    JsonWriter writer;
    write_value(writer, value);
    return writer.take();
}

template <class T>
std::string write_pretty_json(const T& value, Secrets* secrets = nullptr) {
    JsonWriter writer(true, secrets);
    write_value(writer, value);
    return writer.take();
}

// Reads from a value that was parsed before: of equal keys the last one counts, and errors name no position.
template <class T>
T read_json(const JsonValue& parsed) {
    const std::string text = write_json(parsed);
    JsonReader reader(text, nullptr, JsonReader::Source::value);
    T value{};
    read_value(reader, value);
    return value;
}

}  // namespace tallowick
