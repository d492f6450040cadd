/*
 * Builds the filled text from left to right, cutting off what is done.
 */
#include "fill.h"

#include <algorithm>
#include <vector>

namespace tallowick {

std::string fill_places(std::string_view text, std::span<const std::string> pieces) {
    std::string filled;
    std::vector<std::string_view> known;  // the places of the pieces
    for (auto place = first_place(text); !place.empty(); place = first_place(text)) {
        // With "{a} {} {a}" and the pieces x and y, the last "{a}" finds index 0 again: "x y x".
        // Each "{}" takes a new piece.
        const auto same = place == "{}" ? known.end() : std::ranges::find(known, place);
        const auto& piece = pieces[same - known.begin()];
        if (same == known.end()) known.push_back(place);
        const auto start = static_cast<std::size_t>(place.data() - text.data());
        filled.append(text.substr(0, start)).append(piece);
        text.remove_prefix(start + place.size());
    }
    return filled.append(text);
}

}  // namespace tallowick
