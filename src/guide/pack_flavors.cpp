#include "pack_flavors.h"

#include <algorithm>
#include <utility>

#include "flavors.h"
#include "text.h"

namespace tallowick {
namespace {

constexpr ByGame<std::string_view> usualWords{.retail = "retail",
    .mists = "mists",
    .burning_crusade = "anniversary",
    .era = "classic_era",
    .forever = "forever"};

// Other words that players chose: for the same games, or for games that no client has any more.
constexpr std::pair<std::string_view, std::optional<Game>> otherWords[] = {
    {"tbc", Game::burning_crusade}, {"wrath", std::nullopt}, {"cata", std::nullopt}};

}  // namespace

std::optional<Game> game_of_pack(std::string_view packFlavor) {
    const auto word = ascii_lower(trim(packFlavor));
    for (const auto game : allGames) {
        if (usualWords[game] == word) return game;
    }
    for (const auto& [other, game] : otherWords) {
        if (other == word) return game;
    }
    return std::nullopt;
}

std::vector<std::string> same_pack_flavors(std::string_view packFlavor) {
    const auto game = game_of_pack(packFlavor);
    if (!game) return {std::string(packFlavor)};
    std::vector<std::string> words = {std::string(usualWords[*game])};
    for (const auto& [other, itsGame] : otherWords) {
        if (itsGame == game) words.emplace_back(other);
    }
    return words;
}

bool is_pack_flavor(std::string_view word) {
    const auto is_it = [&](const auto& other) { return other.first == ascii_lower(trim(word)); };
    return game_of_pack(word) || std::ranges::any_of(otherWords, is_it);
}

std::string pack_flavor_of(std::optional<Flavor> client) {
    const auto game = client ? traits_of(*client).game : std::nullopt;
    return std::string(usualWords[game.value_or(Game::forever)]);
}

}  // namespace tallowick
