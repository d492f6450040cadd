#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

#include "games.h"

// What tells the class of a player, the specialization and the role.
namespace tallowick {

// Empty where nothing tells it.
struct ClassSpecRole {
    std::string_view className;
    std::string_view specName;
    std::string_view role;  // "tank", "healer" or "dps"

    auto operator<=>(const ClassSpecRole&) const = default;
};

// What a spell says about whoever casts it, by its number, which is the same in every language; nullptr for
// spells of nobody in particular. Spells that say the same have the same answer. Of a game that nobody has
// listed, it says the class at most, and only there the name helps.
const ClassSpecRole* who_casts(
    std::optional<Game> game, std::uint32_t spellId, std::string_view englishName = "");

// What a class can be in a game, as far as its spells tell it. Nothing where the class is not known.
std::vector<ClassSpecRole> callings_of(std::optional<Game> game, std::string_view className);

// Whether no other specialization of the class has this role, be its spells listed or not.
bool is_only_one_for_role(const ClassSpecRole& spec);

// The specialization with this number, which the game writes for each player when a boss is pulled. In one
// game it is the number of a class. nullptr for any other number.
const ClassSpecRole* find_spec(std::uint32_t number);

// Talent points by tree, in the order of the game's window.
using TalentPoints = std::array<std::uint32_t, 3>;

// Where a class has most of its points; without a spec where there are none.
ClassSpecRole spec_of_points(std::string_view className, const TalentPoints& points);

// How somebody deals damage: "caster", "ranged" or "melee". Empty where nobody knows it, as of a druid
// without a specialization. These two also take the names that Warcraft Logs writes.
std::string_view way_of_fighting(
    std::optional<Game> game, std::string_view className, std::string_view specName);
bool is_healer(std::optional<Game> game, std::string_view className, std::string_view specName);

}  // namespace tallowick
