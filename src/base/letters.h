#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace tallowick {

// The characters of a text, each as it is written.
std::vector<std::string_view> characters_of(std::string_view text);

// The form in which texts are searched and sorted: without letter case and accents, so that "емкость" finds
// "Ёмкость" and "É" stands beside "E".
std::string folded(std::string_view text);

// Whether a character is one in any script.
bool is_letter_or_digit(std::string_view character);

}  // namespace tallowick
