#include "pack_flavors.h"

#include <algorithm>

#include "flavors.h"
#include "text.h"

namespace tallowick {
namespace {

struct PackFlavor {
    std::string_view word;
    std::optional<Game> game;
};

// The first word of a game is its usual one.
constexpr PackFlavor packFlavors[] = {{"forever", Game::forever},
    {"classic_era", Game::era},
    {"anniversary", Game::burning_crusade},
    {"tbc", Game::burning_crusade},
    {"wrath", std::nullopt},
    {"cata", std::nullopt},
    {"mists", Game::mists},
    {"retail", Game::retail}};

const PackFlavor* find_flavor(std::string_view word) {
    const auto found = std::ranges::find(packFlavors, ascii_lower(trim(word)), &PackFlavor::word);
    return found == std::end(packFlavors) ? nullptr : found;
}

}  // namespace

std::optional<Game> game_of_pack(std::string_view packFlavor) {
    const auto* known = find_flavor(packFlavor);
    return known ? known->game : std::nullopt;
}

std::vector<std::string> same_pack_flavors(std::string_view packFlavor) {
    const auto game = game_of_pack(packFlavor);
    if (!game) return {std::string(packFlavor)};
    std::vector<std::string> words;
    for (const auto& one : packFlavors) {
        if (one.game == game) words.emplace_back(one.word);
    }
    return words;
}

bool is_pack_flavor(std::string_view word) { return find_flavor(word) != nullptr; }

std::string pack_flavor_of(std::optional<Flavor> client) {
    const auto game = client ? traits_of(*client).game : std::nullopt;
    return std::string(std::ranges::find(packFlavors, game.value_or(Game::forever), &PackFlavor::game)->word);
}

}  // namespace tallowick
