/*
 * Translates between packs' words and clients' games by searching packFlavors. Words are trimmed
 * and put in lower case first, so " TBC" finds "tbc".
 */
#include "pack_flavors.h"

#include <algorithm>

#include "flavors.h"
#include "text.h"

namespace tallowick {
namespace {

// Takes the first match, so Game::burning_crusade gives "anniversary" and not "tbc". The assertion
// below proves that each game in allGames has one, which lets pack_flavor_of use the result
// without a check.
constexpr const PackFlavor* usual_flavor(Game game) {
    return std::ranges::find(packFlavors, std::optional(game), &PackFlavor::game);
}
static_assert(
    std::ranges::none_of(allGames, [](Game game) { return usual_flavor(game) == std::end(packFlavors); }),
    "a game has no word");

const PackFlavor* find_flavor(std::string_view word) {
    const auto* found = std::ranges::find(packFlavors, ascii_lower(trim(word)), &PackFlavor::word);
    return found == std::end(packFlavors) ? nullptr : found;
}

}  // namespace

std::optional<Game> game_of_pack(std::string_view packFlavor) {
    const auto* flavor = find_flavor(packFlavor);
    return flavor ? flavor->game : std::nullopt;
}

std::vector<std::string> same_pack_flavors(std::string_view packFlavor) {
    const auto game = game_of_pack(packFlavor);
    // Entries without a game would compare equal in the loop, so "wrath" would also bring "cata".
    // Such words come back alone, as they were given.
    if (!game) return {std::string(packFlavor)};
    std::vector<std::string> words;
    for (const auto& flavor : packFlavors) {
        if (flavor.game == game) words.emplace_back(flavor.word);
    }
    return words;
}

bool is_pack_flavor(std::string_view word) { return find_flavor(word) != nullptr; }

std::string pack_flavor_of(std::optional<Flavor> client) {
    const auto game = client ? traits_of(*client).game : std::nullopt;
    return std::string(usual_flavor(game.value_or(Game::forever))->word);
}

}  // namespace tallowick
