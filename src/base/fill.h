#pragma once

#include <array>
#include <concepts>
#include <span>
#include <string>
#include <string_view>

#include "text.h"

// Texts with places that are filled: `fill("{} of {}", done, all)`. A place that comes several times has a
// name, such as "{code}". The compiler counts the places; any other braces stay as they are.
namespace tallowick {

// The first place with its braces; empty when there is none.
constexpr std::string_view first_place(std::string_view text) {
    for (auto start = text.find('{'); start != text.npos; start = text.find('{', start + 1)) {
        auto end = start + 1;
        while (end != text.size() && is_ascii_letter(text[end])) ++end;
        if (end != text.size() && text[end] == '}') return text.substr(start, end + 1 - start);
    }
    return {};
}

constexpr std::size_t count_places(std::string_view text) {
    std::size_t count = 0;
    auto rest = text;
    for (auto place = first_place(rest); !place.empty(); place = first_place(rest)) {
        if (place == "{}" || text.find(place) == std::size_t(place.data() - text.data())) ++count;
        rest = text.substr(place.data() + place.size() - text.data());
    }
    return count;
}

template <std::size_t pieces>
struct TextToFill {
    consteval TextToFill(const char* text) : text(text) {
        if (count_places(text) != pieces) throw "there must be a piece for each place";
    }
    std::string_view text;
};

std::string fill_places(std::string_view text, std::span<const std::string> pieces);
inline std::string to_piece(std::string_view text) { return std::string(text); }
std::string to_piece(std::integral auto number) { return std::to_string(number); }

// The text with the pieces at its places, in their order.
template <class... Pieces>
std::string fill(TextToFill<sizeof...(Pieces)> text, const Pieces&... pieces) {
    return fill_places(text.text, std::array{to_piece(pieces)...});
}

}  // namespace tallowick
