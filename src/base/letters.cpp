#include "letters.h"

#include <utf8proc.h>

#include <algorithm>

namespace tallowick {
namespace {

// The first character, and the number of its bytes. A byte that begins none stands alone as -1.
std::pair<utf8proc_int32_t, std::size_t> first_of(std::string_view text) {
    utf8proc_int32_t character = -1;
    const auto* bytes = reinterpret_cast<const utf8proc_uint8_t*>(text.data());
    const auto size = utf8proc_iterate(bytes, static_cast<utf8proc_ssize_t>(text.size()), &character);
    return {character, static_cast<std::size_t>(std::max<utf8proc_ssize_t>(size, 1))};
}

}  // namespace

std::vector<std::string_view> characters_of(std::string_view text) {
    std::vector<std::string_view> characters;
    while (!text.empty()) {
        const auto size = first_of(text).second;
        characters.push_back(text.substr(0, size));
        text.remove_prefix(size);
    }
    return characters;
}

bool is_letter_or_digit(std::string_view character) {
    const auto category = utf8proc_category(first_of(character).first);
    return (category >= UTF8PROC_CATEGORY_LU && category <= UTF8PROC_CATEGORY_LO) ||
           (category >= UTF8PROC_CATEGORY_ND && category <= UTF8PROC_CATEGORY_NO);
}

}  // namespace tallowick
