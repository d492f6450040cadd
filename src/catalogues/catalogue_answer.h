#pragma once

#include <string>

#include "service_answer.h"

namespace tallowick {

// A request to a catalogue. Someone waits before the window, so a silent service is given up soon, and one
// whose answer has no end in the end.
inline HttpRequest catalogue_request(std::string url, HttpHeaders headers) {
    return {.url = std::move(url),
        .headers = std::move(headers),
        .connectLimit = std::chrono::seconds(5),
        .silenceLimit = std::chrono::seconds(8),
        .timeLimit = std::chrono::seconds(60),
        .largestBody = 64 << 20};
}

// An identifier as a part of an address, each of its pieces between slashes encoded. It may come from a
// stranger's share code, so one that would lead elsewhere gives nothing.
std::optional<std::string> path_of_identifier(std::string_view identifier);

// A list from a service that is not exact about its records: numbers may stand as texts, and an element that
// does not read is left out. When none reads, the answer says something else.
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
        const JsonReader before = reader;  // most are exact, and read at once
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
