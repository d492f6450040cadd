#pragma once

#include <span>
#include <string_view>
#include <vector>

#include "guide_dataset.h"
#include "guide_progress.h"

// Which steps of a guide a character follows, and in which order. The page and the companion in the game know
// the same rules.
namespace tallowick {

// Whether the settings choose a route at all.
bool route_settings_complete(const std::optional<GuideRouteSettings>& settings);

bool audience_matches(const std::optional<GuideAudience>& audience, const GuideRouteSettings& settings);

// Whether a guide can be for a side, "horde" or "alliance". One whose audiences name only races of the other
// side would lead a character to its enemies.
bool is_guide_for_side(const std::vector<GuideStep>& steps, std::string_view side);

// Steps of a dataset, which has to outlive the route.
using GuideRoute = std::vector<const GuideStep*>;

// The steps for these settings in the dataset's order, but for those that a rule puts behind or before
// another one. Empty when the settings are not complete, or the guide is for the other side.
GuideRoute build_character_route(
    const std::optional<GuideRouteSettings>& settings, const std::vector<GuideStep>& steps);

// The same for a guide that leads everybody. Without settings only the steps for everybody.
GuideRoute order_steps(const std::vector<GuideStep>& steps, const GuideRouteSettings* settings);

// The routes of everybody of the Horde, with the standard spec of each class.
std::vector<GuideRouteSettings> standard_routes();

// The plan for the settings' class and spec; nullptr when there is none.
const GuideSpecPlan* find_class_spec_plan(
    const std::vector<GuideClassPlan>& plans, const GuideRouteSettings& settings);

}  // namespace tallowick
