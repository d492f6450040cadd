#pragma once

#include <string>
#include <string_view>

namespace tallowick {

// Turns the bracket markup of web forums into a small HTML fragment. Unknown tags vanish, their text stays.
// Takes time in proportion to the text, whatever it holds.
std::string bbcode_to_html(std::string_view text);

}  // namespace tallowick
