#pragma once

#include <span>
#include <string_view>
#include <vector>

#include "guide_dataset.h"
#include "guide_progress.h"

// Which steps of a guide a character follows, and in which order. The page and the companion in the game know
// the same rules.
namespace tallowick {

// What a player can choose, in the order in which it is offered.
inline constexpr std::string_view hordeRaces[] = {"tauren", "orc", "troll", "undead", "skyborne"};
inline constexpr std::string_view hordeStarts[] = {"tauren", "durotar"};
inline constexpr std::string_view playableClasses[] = {
    "druid", "hunter", "mage", "paladin", "priest", "rogue", "shaman", "warlock", "warrior"};

// The same with what only guides for the Alliance offer.
bool is_playable_race(std::string_view race);
bool is_known_start(std::string_view start);

// The start of a race of the Alliance; empty for the others, which can choose.
std::string_view home_of(std::string_view race);

bool race_class_allowed(std::string_view race, std::string_view playedClass);

// The specs that a class can level with; an empty text counts as one.
bool spec_valid_for_class(std::string_view playedClass, std::string_view spec);
std::string_view default_spec_for_class(std::string_view playedClass);  // empty for an unknown class
// The spec that the route works with: the chosen one where the class has a choice, else its default.
std::string_view normalize_spec_key(std::string_view playedClass, std::string_view spec);

// Whether the settings choose a route at all.
bool route_settings_complete(const std::optional<GuideRouteSettings>& settings);

bool audience_matches(const std::optional<GuideAudience>& audience, const GuideRouteSettings& settings);

// Whether a guide can be for a race. One whose audiences name only races of the other side would lead the
// character to its enemies.
bool is_guide_for_race(const std::vector<GuideStep>& steps, std::string_view race);

// Steps of a dataset, which has to outlive the route.
using GuideRoute = std::vector<const GuideStep*>;

// The steps for these settings in the dataset's order, but for those that a rule puts behind or before
// another one. Empty when the settings are not complete, or the guide is for the other side.
GuideRoute build_character_route(
    const std::optional<GuideRouteSettings>& settings, const std::vector<GuideStep>& steps);

// The plan for the settings' class and spec; nullptr when there is none.
const GuideSpecPlan* find_class_spec_plan(
    const std::vector<GuideClassPlan>& plans, const GuideRouteSettings& settings);

}  // namespace tallowick
