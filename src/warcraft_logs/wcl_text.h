#pragma once

#include <concepts>
#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace tallowick {

// The text without the blanks around it. Nothing where no letter is left.
std::optional<std::string> filled(const std::optional<std::string>& text);

// A realm as Warcraft Logs writes it in addresses: "Kel'Thuzad" is "kelthuzad".
std::string wcl_slug(std::string_view realm);

// Only what a class, a specialisation or a report's code can have, so that nothing else gets into a query.
std::string plain_name(std::string_view name);
std::string plain_code(std::string_view code);

// Whether two names mean one character. WoW Forever's characters have two names, which the game and the
// services join in different ways.
bool is_same_character(std::string_view one, std::string_view other);
std::string character_key(std::string_view name);

// A number in the text of a message, rounded as C does.
std::string in_text(double value, int decimals);

std::string fill_pieces(std::string_view text, const std::vector<std::string>& pieces);
inline std::string to_piece(std::string_view text) { return std::string(text); }
std::string to_piece(std::integral auto number) { return std::to_string(number); }

// The text with each "{}" replaced by the next piece.
template <class... Pieces>
std::string fill(std::string_view text, const Pieces&... pieces) {
    return fill_pieces(text, {to_piece(pieces)...});
}

// The same for texts that need a piece several times: each has a name, and takes the place of "{name}".
struct NamedPiece {
    std::string_view name;
    std::string text;

    NamedPiece(std::string_view name, const auto& piece) : name(name), text(to_piece(piece)) {}
};
std::string fill_names(std::string_view text, std::initializer_list<NamedPiece> pieces);

}  // namespace tallowick
