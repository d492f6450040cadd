/*
 * Decides which characters a guide and its parts are meant for, and which class plan fits them.
 * Matching turns the character's start into a leg and the spec into a normalized key, then checks
 * them against the audience's lists, going into nested alternatives by recursion. The check for a
 * faction walks the same audiences but looks at races alone. Nothing here keeps state of its own.
 */
#include "route.h"

#include <algorithm>

#include "playable.h"
#include "text.h"

namespace tallowick {
namespace {

std::string_view leg_of(std::string_view start) {
    const auto& starts = playable().starts;
    const auto known = std::ranges::find(starts, start, &PlayableStart::id);
    if (known != starts.end()) return known->leg;
    // A start that the playable data does not list is its own leg, so the returned view may point
    // into the argument.
    return start.empty() ? "durotar" : start;
}

bool allows(const std::optional<std::vector<std::string>>& list, std::string_view value) {
    // A missing list sets no limit, while an empty one admits nobody.
    return !list || is_among(*list, value);
}

bool includes(const GuideAudience& audience, const GuideRouteSettings& settings) {
    // With alternatives, one match is enough, and the other lists of this audience are not looked
    // at.
    if (audience.anyOf) {
        return std::ranges::any_of(*audience.anyOf,
            [&](const GuideAudience& alternative) { return includes(alternative, settings); });
    }
    return allows(audience.starts, settings.start) && allows(audience.legs, leg_of(settings.start)) &&
           allows(audience.races, settings.race) && allows(audience.classes, settings.class_) &&
           allows(audience.specs, normalize_spec_key(settings.class_, settings.spec)) &&
           !is_among(each(audience.excludeClasses), settings.class_);
}

// Whether an audience names a race that only this faction has.
bool names_side(const GuideAudience& audience, bool isAlliance) {
    return std::ranges::any_of(each(audience.races), [&](const auto& race) {
        // A race counts for the Alliance if home_of() gives something and for the Horde if it
        // gives nothing; shared races count for neither.
        return !is_on_both_sides(race) && home_of(race).empty() != isAlliance;
    }) || std::ranges::any_of(each(audience.anyOf), [&](const auto& alternative) {
        return names_side(alternative, isAlliance);
    });
}

}  // namespace

bool route_settings_complete(const std::optional<GuideRouteSettings>& settings) {
    if (!settings || !race_class_allowed(settings->race, settings->class_)) return false;
    if (is_for_alliance_alone(settings->race, settings->class_)) return !trim(settings->start).empty();
    return is_on_both_sides(settings->race) ? is_known_start(settings->start)
                                            : is_start_of(horde, settings->start);
}

bool audience_matches(const std::optional<GuideAudience>& audience, const GuideRouteSettings& settings) {
    return !audience || includes(*audience, settings);
}

bool is_guide_for_side(const std::vector<GuideStep>& steps, std::string_view side) {
    if (side.empty()) return true;
    const auto isNamed = [&](bool isAlliance) {
        return std::ranges::any_of(steps,
            [&](const GuideStep& step) { return step.audience && names_side(*step.audience, isAlliance); });
    };
    const bool isAlliance = side == alliance;
    // A guide that names both factions or neither passes for either side; one that names only
    // Horde races fails for the Alliance.
    return isNamed(isAlliance) || !isNamed(!isAlliance);
}

std::vector<GuideRouteSettings> standard_routes() {
    std::vector<GuideRouteSettings> routes;
    for (const auto& race : playable().races) {
        if (!race.homes.contains(std::string(horde))) continue;
        for (const auto& playedClass : race.classes) {
            for (const auto& start : starts_of(horde))
                routes.push_back(
                    {race.id, playedClass, start, std::string(default_spec_for_class(playedClass))});
        }
    }
    return routes;
}

const GuideSpecPlan* find_class_spec_plan(
    const std::vector<GuideClassPlan>& plans, const GuideRouteSettings& settings) {
    const auto plan = std::ranges::find(plans, settings.class_, &GuideClassPlan::class_);
    if (plan == plans.end() || plan->specs.empty()) return nullptr;
    const auto spec = std::ranges::find(
        plan->specs, normalize_spec_key(settings.class_, settings.spec), &GuideSpecPlan::id);
    // An unknown spec gets the first plan of its class. The pointer leads into `plans`, which must
    // outlive it.
    return spec == plan->specs.end() ? &plan->specs.front() : &*spec;
}

}  // namespace tallowick
