#include "wcl_names.h"

#include <algorithm>

#include "letters.h"
#include "text.h"

namespace tallowick {

std::optional<std::string> filled(const std::optional<std::string>& name) {
    const auto trimmed = trim(name ? std::string_view(*name) : "");
    return trimmed.empty() ? std::nullopt : std::optional<std::string>(trimmed);
}

std::string wcl_slug(std::string_view realm) {
    std::string slug;
    for (const auto character : characters_of(realm)) {
        const bool separates = trim(character).empty() || character == "-" || character == "_";
        if (is_letter_or_digit(character)) slug += lower(character);
        if (separates && !slug.empty() && !slug.ends_with('-')) slug += '-';
    }
    if (slug.ends_with('-')) slug.pop_back();
    return slug;
}

bool may_be_same_realm(std::string_view one, std::string_view other) {
    return one.empty() || other.empty() || equal_ignoring_case(one, other) ||
           wcl_slug(one) == wcl_slug(other);
}

bool may_be_same_region(std::string_view one, std::string_view other) {
    return one.empty() || other.empty() || equal_ignoring_case(one, other);
}

std::string plain_name(std::string_view name) {
    std::string plain;
    for (const auto character : characters_of(name)) {
        if (is_letter_or_digit(character) || character == " " || character == "-" || character == "_")
            plain += character;
    }
    return plain;
}

std::string plain_code(std::string_view code) {
    std::string plain;
    std::ranges::copy_if(
        code, std::back_inserter(plain), [](char c) { return is_ascii_letter_or_digit(c) || c == ':'; });
    return plain;
}

std::string character_key(std::string_view name) {
    return replace_all(replace_all(lower(name), "-", ""), " ", "");
}

bool is_same_character(std::string_view one, std::string_view other) {
    return character_key(one) == character_key(other);
}

}  // namespace tallowick
