/*
 * Reads and writes JSON records by walking tables of rows, in which each row's function casts the
 * untyped owner back to its record. An object is matched by key and an array by position, and both
 * hand the value to the row through read_field. The later functions handle single values that need
 * more than the plain reader or writer: choices, secrets and bounded integers. Input that does not
 * fit ends in one of the reader's fail calls, which do not return.
 */
#include "record.h"

namespace tallowick::records {
namespace {

std::string in_backquotes(std::string_view text) { return "`" + std::string(text) + "`"; }

using Rows = std::span<const ReadRow>;

// Documents mostly keep the order of the fields, so the search begins behind the last one found.
std::size_t find_row(Rows rows, std::string_view key, std::size_t start) {
    // `start` may equal the number of rows, after the last field was found; the remainder then
    // wraps it to 0. The size as result means an unknown key.
    for (std::size_t step = 0; step != rows.size(); ++step) {
        const auto index = (start + step) % rows.size();
        if (rows[index].key == key) return index;
    }
    return rows.size();
}

void read_field(JsonReader& reader, const ReadRow& row, void* owner) {
    // The member keeps its value, yet read_object has already marked the key as met, so a second
    // occurrence is a duplicate even after null.
    if ((row.words & null_is_missing) != 0 && reader.take_null()) return;
    row.read(reader, owner);
}

void read_object(JsonReader& reader, Rows rows, void* owner) {
    std::uint64_t met = 0;
    std::size_t expected = 0;
    std::string_view key;
    while (reader.next_key(key)) {
        const auto index = find_row(rows, key, expected);
        if (index == rows.size()) {
            // The value of an unknown key must still be consumed, or the next call of next_key
            // would start in front of it.
            reader.skip();
            continue;
        }
        // read_rows admits at most 64 fields, which keeps this shift in range.
        const auto bit = std::uint64_t{1} << index;
        if (met & bit) reader.fail("duplicate field " + in_backquotes(key));
        met |= bit;
        read_field(reader, rows[index], owner);
        expected = index + 1;
    }
    for (std::size_t i = 0; i != rows.size(); ++i) {
        const ReadRow& row = rows[i];
        const bool needed = !row.optional && (row.words & or_default) == 0;
        if (needed && (met >> i & 1) == 0) reader.fail("missing field " + in_backquotes(row.key));
    }
}

void read_array(JsonReader& reader, const std::string& name, Rows rows, void* owner) {
    const auto count = rows.size();
    for (std::size_t i = 0; i != count; ++i) {
        if (reader.next_element()) {
            read_field(reader, rows[i], owner);
            continue;
        }
        // Goes on with the same `i`, so the number reported is the place of the first field that
        // may not be absent. With three fields, one element given and only the second field
        // or_default, the error says length 2.
        for (; i != count; ++i) {
            const ReadRow& row = rows[i];
            if (row.optional ? (row.words & needed_in_array) == 0 : (row.words & or_default) != 0) continue;
            reader.fail("invalid length " + std::to_string(i) + ", expected " + name + " with " +
                        std::to_string(count) + (count == 1 ? " element" : " elements"));
        }
        return;
    }
    reader.end_array_early();
}

}  // namespace

void read_record(JsonReader& reader, std::string_view name, Rows rows, void* owner) {
    if (reader.begin_object()) return read_object(reader, rows, owner);
    const auto described = "struct " + std::string(name);
    reader.begin_array(described);
    read_array(reader, described, rows, owner);
}

void write_record(JsonWriter& writer, std::span<const WriteRow> rows, const void* owner) {
    writer.begin_object();
    for (const WriteRow& row : rows) {
        // This has to be decided before the key is written, since a key needs a value after it.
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
        // Also needed when all is well: this call moves the reader past the end of the object.
        if (reader.next_key(key)) reader.fail("expected value");
    } else {
        if (reader.next() != '"') reader.fail_type("string or map");
        text = reader.read_string();
    }
    for (std::size_t i = 0; i != texts.size(); ++i) {
        // read_value casts this index to the enumeration, so the texts must stand in the order of
        // its values.
        if (texts[i] == text) return i;
    }
    std::string accepted;
    for (const auto choice : texts) accepted += (accepted.empty() ? "" : ", ") + in_backquotes(choice);
    reader.fail("unknown variant " + in_backquotes(text) + ", expected one of " + accepted);
}

std::string read_secret(JsonReader& reader, std::string_view key) {
    std::string text = reader.read_string();
    if (reader.secrets() == nullptr) return text;
    std::string plain;
    if (reader.secrets()->unprotect(text, plain)) return plain;
    // Kept so that write_secret can put the unreadable text back instead of losing it when the
    // record is saved.
    reader.secrets()->unread.insert_or_assign(std::string(key), std::move(text));
    return {};
}

void write_secret(JsonWriter& writer, std::string_view key, std::optional<std::string_view> plain) {
    const auto* secrets = writer.secrets();
    // Comes before the null check, because an optional secret that could not be read is absent
    // here. A new text that is not empty wins over the kept one, which is written as it stands,
    // without protecting it again.
    if (secrets != nullptr && (!plain || plain->empty())) {
        const auto unread = secrets->unread.find(key);
        if (unread != secrets->unread.end()) return writer.string(unread->second);
    }
    if (!plain) return writer.null();
    writer.string(secrets == nullptr ? std::string(*plain) : secrets->protect(*plain));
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
    // Compared unsigned, because a number above the signed range would turn negative if it were
    // cast first. For i8, 127 returns here, while 128 falls through and fails below as it is not
    // of the negative kind.
    if (number.kind == JsonNumber::whole && number.wholeValue <= static_cast<std::uint64_t>(most)) {
        return static_cast<std::int64_t>(number.wholeValue);
    }
    if (number.kind != JsonNumber::negative || number.negativeValue < least)
        fail_number(reader, number, kind);
    return number.negativeValue;
}

}  // namespace tallowick::records
