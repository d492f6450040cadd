#pragma once

#include <string>
#include <string_view>

namespace tallowick {

// Turns the bracket markup of web forums into HTML. Unknown tags are removed, but their text stays. The time
// only grows with the length of the text, whatever it contains.
std::string bbcode_to_html(std::string_view text);

}  // namespace tallowick
