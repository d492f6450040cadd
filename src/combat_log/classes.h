#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

#include "games.h"

// The data by which a player's class, specialization and role are recognised.
namespace tallowick {

// Empty if it is not known.
struct ClassSpecRole {
    std::string_view className;
    std::string_view specName;
    std::string_view role;  // "tank", "healer" or "dps"

    auto operator<=>(const ClassSpecRole&) const = default;
};

// What a spell tells about its caster. Spells are found by their numbers, which are the same in every
// language. Returns nullptr for spells that several classes have, and the same pointer for spells that tell
// the same. For games without a table, a spell only tells the class, and only then its name is used.
const ClassSpecRole* who_casts(
    std::optional<Game> game, std::uint32_t spellId, std::string_view englishName = "");

// The specializations of a class that the game's spells can show. Empty if the class is not known.
std::vector<ClassSpecRole> callings_of(std::optional<Game> game, std::string_view className);

// Whether no other specialization of the class has this role, including those whose spells are not in the
// tables.
bool is_only_one_for_role(const ClassSpecRole& spec);

// The specialization with this number, which the game writes for each player when a boss is pulled. In one
// game it is the number of a class. nullptr for any other number.
const ClassSpecRole* find_spec(std::uint32_t number);

// Talent points by tree, in the order of the game's window.
using TalentPoints = std::array<std::uint32_t, 3>;

// The talent tree with the most points. If the player has no points, only the class is returned.
ClassSpecRole spec_of_points(std::string_view className, const TalentPoints& points);

// How a player does damage: "caster", "ranged" or "melee". Empty if it is not clear, for example for a druid
// without a specialization. This function and the next two also accept the names that Warcraft Logs writes.
std::string_view way_of_fighting(
    std::optional<Game> game, std::string_view className, std::string_view specName);
bool is_healer(std::optional<Game> game, std::string_view className, std::string_view specName);

// Whether the class has a specialization for healing.
bool can_heal(std::optional<Game> game, std::string_view className);

}  // namespace tallowick
