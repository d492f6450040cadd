#pragma once

#include "digest.h"
#include "record.h"

// The digest of a record's JSON. If it changes, the record has changed since it was sent.
namespace tallowick {

// Each thread uses one writer for all of its records, because there are tens of thousands.
inline JsonWriter& hashed_writer() {
    thread_local JsonWriter writer;
    writer.clear();
    return writer;
}

template <class Record>
std::string content_hash(const Record& record) {
    auto& writer = hashed_writer();
    write_value(writer, record);
    return sha256_hex(writer.text());
}

// The digest of several values, written as a JSON array.
template <class... Values>
std::string content_hash_of(const Values&... values) {
    auto& writer = hashed_writer();
    writer.begin_array();
    (..., (writer.element(), write_value(writer, values)));
    writer.end_array();
    return sha256_hex(writer.text());
}

}  // namespace tallowick
