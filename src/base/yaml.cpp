#include "yaml.h"

#include <cstdint>

#include "text.h"

namespace tallowick {
namespace {

constexpr auto nowhere = std::string_view::npos;

// Where the next line begins that is indented no deeper than this.
std::size_t end_of_section(std::string_view text, std::size_t at, std::size_t level) {
    while ((at = text.find('\n', at)) != nowhere) {
        const auto first = text.find_first_not_of(' ', ++at);
        if (first == nowhere) return text.size();
        if (text[first] != '\n' && first - at <= level) return at;
    }
    return text.size();
}

// What belongs to a key of the outermost mapping: the rest of its line, and the deeper lines below it.
std::optional<std::string_view> section(std::string_view text, std::string_view key) {
    std::size_t level = nowhere;
    for (std::size_t at = 0; at < text.size(); at = std::min(text.find('\n', at), text.size() - 1) + 1) {
        const auto first = text.find_first_not_of(' ', at);
        if (first == nowhere) return std::nullopt;
        if (text[first] == '\n' || text[first] == '#' || text.substr(first).starts_with("---")) continue;
        if (level == nowhere) level = first - at;
        const auto line = text.substr(first);
        if (first - at != level || !line.starts_with(key) || !line.substr(key.size()).starts_with(':'))
            continue;
        const auto begin = first + key.size() + 1;
        return text.substr(begin, end_of_section(text, begin, level) - begin);
    }
    return std::nullopt;
}

// Lines that a long text was broken into are one again, with a space between them.
std::string unfold(std::string_view text) {
    std::vector<std::string> lines;
    for (const auto line : split(text, '\n')) lines.emplace_back(trim_ascii(line));
    return join(lines, " ");
}

// Reads the escape behind a backslash.
void append_escaped(std::string& text, std::string_view& rest) {
    constexpr std::pair<char, std::size_t> numbers[] = {{'x', 2}, {'u', 4}, {'U', 8}};
    const char sign = rest.front();
    rest.remove_prefix(1);
    for (const auto& [letter, digits] : numbers) {
        if (sign != letter) continue;
        std::uint32_t character = 0;
        const auto number = rest.substr(0, digits);
        std::from_chars(number.data(), number.data() + number.size(), character, 16);
        append_utf8(text, character);
        return rest.remove_prefix(number.size());
    }
    // A backslash at the end of a line joins it with the next one, without the indentation of that one.
    if (sign == '\n') return rest.remove_prefix(std::min(rest.find_first_not_of(' '), rest.size()));
    text += sign == 'n' ? '\n' : sign == 't' ? '\t' : sign;
}

std::string between_double_quotes(std::string_view rest) {
    std::string text;
    while (!rest.empty() && rest.front() != '"') {
        const char next = rest.front();
        rest.remove_prefix(1);
        if (next == '\\' && !rest.empty()) {
            append_escaped(text, rest);
        } else if (next == '\n') {
            text += ' ';
            rest.remove_prefix(std::min(rest.find_first_not_of(' '), rest.size()));
        } else {
            text += next;
        }
    }
    return text;
}

std::string scalar(std::string_view text) {
    text = trim_ascii(text);
    if (text.starts_with('"')) return between_double_quotes(text.substr(1));
    if (text.size() > 1 && text.starts_with('\''))
        return replace_all(unfold(text.substr(1, text.size() - 2)), "''", "'");
    return unfold(text.substr(0, text.find(" #")));
}

}  // namespace

std::optional<std::string> yaml_text(
    std::string_view document, std::initializer_list<std::string_view> path) {
    std::optional<std::string_view> found = document;
    for (const auto key : path) {
        found = section(*found, key);
        if (!found) return std::nullopt;
    }
    return scalar(*found);
}

}  // namespace tallowick
