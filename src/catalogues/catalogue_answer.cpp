/*
 * Splits an identifier at its slashes, stops at the first dot segment, and otherwise joins the
 * encoded parts again.
 */
#include "catalogue_answer.h"

#include "text.h"

namespace tallowick {

std::optional<std::string> path_of_identifier(std::string_view identifier) {
    std::vector<std::string> pieces;
    for (const auto piece : split(identifier, '/')) {
        if (piece == "." || piece == "..") return std::nullopt;
        pieces.push_back(percent_encode(piece));
    }
    return join(pieces, "/");
}

}  // namespace tallowick
