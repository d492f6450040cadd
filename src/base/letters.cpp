/*
 * Splits UTF-8 text into characters and folds it for comparison with the help of utf8proc. The
 * public functions walk the text through first_of, which takes at least one byte even where the
 * text is broken, so their loops end. Folding works character by character, with a shortcut for
 * pure ASCII and a table for the characters below U+0600.
 */
#include "letters.h"

#include <utf8proc.h>

#include <algorithm>
#include <cstdlib>
#include <memory>

#include "text.h"

namespace tallowick {
namespace {

// Returns the first character and the number of its bytes. A byte that begins no character counts as the
// character -1.
std::pair<utf8proc_int32_t, std::size_t> first_of(std::string_view text) {
    utf8proc_int32_t character = -1;
    const auto* bytes = reinterpret_cast<const utf8proc_uint8_t*>(text.data());
    const auto size = utf8proc_iterate(bytes, static_cast<utf8proc_ssize_t>(text.size()), &character);
    // utf8proc reports a broken byte with a negative size; counting it as 1 keeps the callers
    // moving forward.
    return {character, static_cast<std::size_t>(std::max<utf8proc_ssize_t>(size, 1))};
}

std::string folded_character(utf8proc_int32_t character) {
    constexpr auto options = utf8proc_option_t(
        UTF8PROC_STABLE | UTF8PROC_COMPAT | UTF8PROC_COMPOSE | UTF8PROC_CASEFOLD | UTF8PROC_STRIPMARK);
    std::string bytes;
    append_utf8(bytes, character);
    utf8proc_uint8_t* mapped = nullptr;
    const auto size = utf8proc_map(reinterpret_cast<const utf8proc_uint8_t*>(bytes.data()),
        static_cast<utf8proc_ssize_t>(bytes.size()),
        &mapped,
        options);
    // utf8proc_map allocates its result with malloc, so it is freed with free. After an error the
    // pointer is null and the character is returned unchanged.
    const std::unique_ptr<utf8proc_uint8_t, decltype(&std::free)> held(mapped, std::free);
    return size < 0 ? bytes : std::string(reinterpret_cast<const char*>(mapped), size);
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

std::string folded(std::string_view text) {
    const auto isAscii = [](char c) { return static_cast<unsigned char>(c) < 0x80; };
    if (std::ranges::all_of(text, isAscii)) return ascii_lower(text);
    // Characters between these have neither letter case nor accents.
    constexpr utf8proc_int32_t firstIdeograph = 0x3400, lastSyllable = 0xD7FF;
    // Built once, at the first text that is not pure ASCII.
    static const auto common = [] {  // Latin, Greek and Cyrillic letters
        std::vector<std::string> common(0x600);
        for (std::size_t i = 0; i != common.size(); ++i) common[i] = folded_character(static_cast<int>(i));
        return common;
    }();
    std::string result;
    result.reserve(text.size());
    while (!text.empty()) {
        const auto [character, size] = first_of(text);
        if (character >= 0 && character < static_cast<int>(common.size())) {
            // A combining mark folds to nothing, so "É" written as one character or as "E" with
            // U+0301 gives "e" both times.
            result += common[character];
        } else if (character < 0 || (character >= firstIdeograph && character <= lastSyllable)) {
            result += text.substr(0, size);
        } else {
            result += folded_character(character);
        }
        text.remove_prefix(size);
    }
    return result;
}

bool is_letter_or_digit(std::string_view character) {
    // The ranges rely on the order of utf8proc's categories. A broken byte has none of them, so
    // the answer is false.
    const auto category = utf8proc_category(first_of(character).first);
    return (category >= UTF8PROC_CATEGORY_LU && category <= UTF8PROC_CATEGORY_LO) ||
           (category >= UTF8PROC_CATEGORY_ND && category <= UTF8PROC_CATEGORY_NO);
}

}  // namespace tallowick
