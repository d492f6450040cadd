#pragma once

#include "json.h"

namespace tallowick {

// A list of texts in one piece of memory. Where records hold a dozen texts each and come by the ten thousand,
// a string for each of them takes twice the memory.
class TextList {
public:
    TextList() = default;
    explicit TextList(const std::vector<std::string_view>& texts);

    bool empty() const { return bytes_.empty(); }

private:
    friend void read_value(JsonReader& reader, TextList& list);
    friend void write_value(JsonWriter& writer, const TextList& list);
    void add(std::string_view text);

    std::string bytes_;  // of each text its size, then the text itself
};

void read_value(JsonReader& reader, TextList& list);
void write_value(JsonWriter& writer, const TextList& list);

}  // namespace tallowick
