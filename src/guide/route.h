#pragma once

#include <span>
#include <string_view>
#include <vector>

#include "guide_dataset.h"
#include "guide_progress.h"

// For whom the guide and its parts are.
namespace tallowick {

// Whether the settings are complete enough for a route.
bool route_settings_complete(const std::optional<GuideRouteSettings>& settings);

bool audience_matches(const std::optional<GuideAudience>& audience, const GuideRouteSettings& settings);

// Whether a guide works for a faction, "horde" or "alliance". A guide whose audiences only name races of one
// faction would lead others to their enemies.
bool is_guide_for_side(const std::vector<GuideStep>& steps, std::string_view side);

// Pointers to steps of a dataset. The dataset must live longer than the route.
using GuideRoute = std::vector<const GuideStep*>;

// The routes of all races and classes of the Horde, each with the default spec.
std::vector<GuideRouteSettings> standard_routes();

// The plan for the settings' class and spec; nullptr when there is none.
const GuideSpecPlan* find_class_spec_plan(
    const std::vector<GuideClassPlan>& plans, const GuideRouteSettings& settings);

}  // namespace tallowick
