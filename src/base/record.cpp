#include "record.h"

namespace tallowick::records {
namespace {

std::string in_backquotes(std::string_view text) { return "`" + std::string(text) + "`"; }

std::string struct_name(const Table& table) { return "struct " + std::string(table.name); }

// Documents mostly keep the order of the fields, so the search begins behind the last one found.
std::size_t find_row(const Table& table, std::string_view key, std::size_t start) {
    for (std::size_t step = 0; step != table.rows.size(); ++step) {
        const auto index = (start + step) % table.rows.size();
        if (table.rows[index].key == key) return index;
    }
    return table.rows.size();
}

void read_field(JsonReader& reader, const Row& row, void* owner) {
    if ((row.words & null_is_missing) != 0 && reader.take_null()) return;
    row.read(reader, owner);
}

void read_object(JsonReader& reader, const Table& table, void* owner) {
    std::uint64_t met = 0;
    std::size_t expected = 0;
    std::string_view key;
    while (reader.next_key(key)) {
        const auto index = find_row(table, key, expected);
        if (index == table.rows.size()) {
            reader.skip();
            continue;
        }
        const auto bit = std::uint64_t{1} << index;
        if (met & bit) reader.fail("duplicate field " + in_backquotes(key));
        met |= bit;
        read_field(reader, table.rows[index], owner);
        expected = index + 1;
    }
    for (std::size_t i = 0; i != table.rows.size(); ++i) {
        const Row& row = table.rows[i];
        const bool needed = !row.optional && (row.words & or_default) == 0;
        if (needed && (met >> i & 1) == 0) reader.fail("missing field " + in_backquotes(row.key));
    }
}

void read_array(JsonReader& reader, const Table& table, void* owner) {
    const auto count = table.rows.size();
    for (std::size_t i = 0; i != count; ++i) {
        if (reader.next_element()) {
            read_field(reader, table.rows[i], owner);
            continue;
        }
        for (; i != count; ++i) {
            const Row& row = table.rows[i];
            if (row.optional ? (row.words & needed_in_array) == 0 : (row.words & or_default) != 0) continue;
            reader.fail("invalid length " + std::to_string(i) + ", expected " + struct_name(table) +
                        " with " + std::to_string(count) + (count == 1 ? " element" : " elements"));
        }
        return;
    }
    reader.end_array_early();
}

}  // namespace

void read_record(JsonReader& reader, const Table& table, void* owner) {
    if (reader.begin_object()) return read_object(reader, table, owner);
    reader.begin_array(struct_name(table));
    read_array(reader, table, owner);
}

void write_record(JsonWriter& writer, const Table& table, const void* owner) {
    writer.begin_object();
    for (const Row& row : table.rows) {
        if (row.empty != nullptr && row.empty(owner)) continue;
        writer.key(row.key);
        row.write(writer, owner);
    }
    writer.end_object();
}

// A value stands as its text, or as an object with that text as its only key and null as the value.
std::size_t read_choice(JsonReader& reader, std::span<const std::string_view> texts) {
    std::string text;
    const bool wrapped = reader.begin_object();
    if (wrapped) {
        std::string_view key;
        if (!reader.next_key(key)) reader.fail("expected value");
        text = key;
        if (!reader.take_null()) reader.fail_type("unit variant");
        if (reader.next_key(key)) reader.fail("expected value");
    } else {
        if (reader.next() != '"') reader.fail_type("string or map");
        text = reader.read_string();
    }
    for (std::size_t i = 0; i != texts.size(); ++i) {
        if (texts[i] == text) return i;
    }
    std::string accepted;
    for (const auto choice : texts) accepted += (accepted.empty() ? "" : ", ") + in_backquotes(choice);
    reader.fail("unknown variant " + in_backquotes(text) + ", expected one of " + accepted);
}

std::string read_secret(JsonReader& reader) {
    std::string text = reader.read_string();
    if (reader.secrets() == nullptr) return text;
    std::string plain;
    return reader.secrets()->unprotect(text, plain) ? plain : std::string();
}

void write_secret(JsonWriter& writer, std::string_view plain) {
    writer.string(writer.secrets() == nullptr ? std::string(plain) : writer.secrets()->protect(plain));
}

namespace {

[[noreturn]] void fail_number(JsonReader& reader, const JsonNumber& number, std::string_view kind) {
    JsonWriter found;
    if (number.kind == JsonNumber::floating) {
        found.floating(number.floatingValue);
        reader.fail("invalid type: floating point `" + found.take() + "`, expected " + std::string(kind));
    }
    number.kind == JsonNumber::whole ? found.whole(number.wholeValue) : found.negative(number.negativeValue);
    reader.fail("invalid value: integer `" + found.take() + "`, expected " + std::string(kind));
}

}  // namespace

std::uint64_t read_whole(JsonReader& reader, std::string_view kind, std::uint64_t most) {
    const auto number = reader.read_number(kind);
    if (number.kind != JsonNumber::whole || number.wholeValue > most) fail_number(reader, number, kind);
    return number.wholeValue;
}

std::int64_t read_signed(JsonReader& reader, std::string_view kind, std::int64_t least, std::int64_t most) {
    const auto number = reader.read_number(kind);
    if (number.kind == JsonNumber::whole && number.wholeValue <= static_cast<std::uint64_t>(most)) {
        return static_cast<std::int64_t>(number.wholeValue);
    }
    if (number.kind != JsonNumber::negative || number.negativeValue < least)
        fail_number(reader, number, kind);
    return number.negativeValue;
}

}  // namespace tallowick::records
