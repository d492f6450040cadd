/*
 * Keeps many texts in one string, each behind its size in four bytes, and reads and writes them as
 * a JSON array. add packs them, and write_value walks from size to size.
 */
#include "text_list.h"

#include <cstring>

namespace tallowick {
namespace {

using Size = std::uint32_t;

}  // namespace

TextList::TextList(const std::vector<std::string_view>& texts) {
    // Adding up the sizes first lets one allocation do.
    std::size_t size = 0;
    for (const auto text : texts) size += sizeof(Size) + text.size();
    bytes_.reserve(size);
    for (const auto text : texts) add(text);
}

void TextList::add(std::string_view text) {
    const auto size = static_cast<Size>(text.size());
    bytes_.append(reinterpret_cast<const char*>(&size), sizeof size);
    bytes_ += text;
}

void read_value(JsonReader& reader, TextList& list) {
    // Drops what the list held before.
    list = {};
    reader.begin_array("a sequence");
    while (reader.next_element()) list.add(reader.read_string());
    list.bytes_.shrink_to_fit();
}

void write_value(JsonWriter& writer, const TextList& list) {
    writer.begin_array();
    for (std::string_view rest = list.bytes_; !rest.empty();) {
        Size size = 0;
        // The size may lie at any offset, so it is copied out instead of read through a pointer.
        std::memcpy(&size, rest.data(), sizeof size);
        writer.element();
        writer.string(rest.substr(sizeof size, size));
        rest.remove_prefix(sizeof size + size);
    }
    writer.end_array();
}

}  // namespace tallowick
