#pragma once

#include <string>

#include "service_answer.h"

namespace tallowick {

// Sends a request to a catalogue. The player is waiting, so the time limit is short, also for an answer that
// never ends.
inline HttpRequest catalogue_request(std::string url, HttpHeaders headers) {
    return {.url = std::move(url),
        .headers = std::move(headers),
        .connectLimit = std::chrono::seconds(5),
        .silenceLimit = std::chrono::seconds(8),
        .timeLimit = std::chrono::seconds(60),
        .largestBody = 64 << 20};
}

// Encodes an identifier as a part of an address. Each part between slashes is encoded separately. The
// identifier may come from a stranger's share code. If it would lead to another page, nothing is returned.
std::optional<std::string> path_of_identifier(std::string_view identifier);

// Reads a list from a service whose records are not always correct. Numbers may be texts, and elements that
// cannot be read are left out. If no element can be read, this is not the expected answer.
template <class T>
struct LooseList : std::vector<T> {};

template <class T>
std::optional<T> read_loosely(std::string_view element) {
    try {
        JsonReader reader(element, nullptr, JsonReader::Source::loose);
        T value{};
        read_value(reader, value);
        return value;
    } catch (const JsonError&) {
        return std::nullopt;
    }
}

template <class T>
void read_value(JsonReader& reader, LooseList<T>& list) {
    bool any = false;
    reader.begin_array("a sequence");
    while (reader.next_element()) {
        any = true;
        const JsonReader before = reader;  // most lists are correct and can be read at once
        try {
            T value{};
            read_value(reader, value);
            list.push_back(std::move(value));
        } catch (const JsonError&) {
            reader = before;
            if (auto value = read_loosely<T>(reader.raw())) list.push_back(*std::move(value));
        }
    }
    if (any && list.empty()) reader.fail("no element of a list reads");
}

}  // namespace tallowick
