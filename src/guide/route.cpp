#include "route.h"

#include <algorithm>
#include <unordered_map>
#include <utility>

#include "playable.h"
#include "text.h"

namespace tallowick {
namespace {

std::string_view leg_of(std::string_view start) {
    const auto& starts = playable().starts;
    const auto known = std::ranges::find(starts, start, &PlayableStart::id);
    if (known != starts.end()) return known->leg;
    return start.empty() ? "durotar" : start;
}

bool allows(const std::optional<std::vector<std::string>>& list, std::string_view value) {
    return !list || is_among(*list, value);
}

bool includes(const GuideAudience& audience, const GuideRouteSettings& settings) {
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
        return !is_on_both_sides(race) && home_of(race).empty() != isAlliance;
    }) || std::ranges::any_of(each(audience.anyOf), [&](const auto& alternative) {
        return names_side(alternative, isAlliance);
    });
}

// The steps of a route as a linked ring, so that moving a step costs the same over any distance. The position
// after the last step is both its beginning and its end.
class StepRing {
public:
    explicit StepRing(const GuideRoute& steps)
        : steps_(steps), following_(steps.size() + 1), preceding_(steps.size() + 1) {
        positions_.reserve(steps.size());
        for (std::size_t position = 0; position != steps.size(); ++position) {
            positions_.emplace(steps[position]->id, position);
            following_[position] = position + 1;
            preceding_[position + 1] = position;
        }
        preceding_[0] = end();
    }

    std::size_t end() const { return steps_.size(); }
    std::size_t last() const { return preceding_[end()]; }
    std::size_t before(std::size_t position) const { return preceding_[position]; }

    // Steps are named by the position that they had at first. Returns the ring's end for a step that is not
    // on the route.
    std::size_t find(std::string_view id) const {
        const auto found = positions_.find(id);
        return found == positions_.end() ? end() : found->second;
    }

    void remove(std::size_t step) {
        following_[preceding_[step]] = following_[step];
        preceding_[following_[step]] = preceding_[step];
    }
    void insert_behind(std::size_t anchor, std::size_t step) {
        following_[step] = following_[anchor];
        preceding_[step] = anchor;
        preceding_[following_[anchor]] = step;
        following_[anchor] = step;
    }

    std::vector<std::size_t> order() const {
        std::vector<std::size_t> order;
        order.reserve(steps_.size());
        for (auto step = following_[end()]; step != end(); step = following_[step]) order.push_back(step);
        return order;
    }

private:
    const GuideRoute& steps_;
    std::vector<std::size_t> following_, preceding_;
    std::unordered_map<std::string_view, std::size_t> positions_;
};

// Whether the settings belong to the audience. Without settings, only a part for everybody fits.
bool is_for(const std::optional<GuideAudience>& audience, const GuideRouteSettings* settings) {
    return !audience || (settings && includes(*audience, *settings));
}

std::vector<std::size_t> find_anchors(
    const GuideRoute& steps, const GuideRouteSettings* settings, const StepRing& ring) {
    std::vector<std::size_t> anchors(steps.size(), ring.end());
    for (std::size_t step = 0; step != steps.size(); ++step) {
        const auto& rules = each(steps[step]->orderAfter);
        const auto rule = std::ranges::find_if(
            rules, [&](const GuideOrderRule& rule) { return is_for(rule.audience, settings); });
        if (rule != rules.end()) anchors[step] = ring.find(rule->stepId);
    }
    return anchors;
}

// Moves steps behind their anchors, as the first matching rule of each step says. An anchor that has to move
// itself is moved first. If rules form a circle, it ends at the step that was already visited.
void place_after_anchors(const GuideRoute& steps, const GuideRouteSettings* settings, StepRing& ring) {
    auto anchors = find_anchors(steps, settings, ring);  // the anchors of steps that were not visited yet
    std::vector<std::pair<std::size_t, std::size_t>> moves;
    for (std::size_t first = 0; first != steps.size(); ++first) {
        for (auto step = first; anchors[step] != ring.end(); step = moves.back().second)
            moves.emplace_back(step, std::exchange(anchors[step], ring.end()));
        for (; !moves.empty(); moves.pop_back()) {
            const auto [step, anchor] = moves.back();
            ring.remove(step);
            ring.insert_behind(anchor == step ? ring.last() : anchor, step);
        }
    }
}

void place_before_anchors(const GuideRoute& steps, StepRing& ring) {
    for (const auto step : ring.order()) {
        const auto anchor = steps[step]->orderBefore ? ring.find(*steps[step]->orderBefore) : ring.end();
        if (anchor == ring.end() || anchor == step) continue;
        ring.remove(step);
        ring.insert_behind(ring.before(anchor), step);
    }
}

}  // namespace

bool route_settings_complete(const std::optional<GuideRouteSettings>& settings) {
    if (!settings || !race_class_allowed(settings->race, settings->class_)) return false;
    if (is_for_alliance_alone(settings->race, settings->class_)) return !trim(settings->start).empty();
    return is_on_both_sides(settings->race) ? is_known_start(settings->start)
                                            : is_start_of(horde, settings->start);
}

bool audience_matches(const std::optional<GuideAudience>& audience, const GuideRouteSettings& settings) {
    return is_for(audience, &settings);
}

bool is_guide_for_side(const std::vector<GuideStep>& steps, std::string_view side) {
    if (side.empty()) return true;
    const auto isNamed = [&](bool isAlliance) {
        return std::ranges::any_of(steps,
            [&](const GuideStep& step) { return step.audience && names_side(*step.audience, isAlliance); });
    };
    const bool isAlliance = side == alliance;
    return isNamed(isAlliance) || !isNamed(!isAlliance);
}

GuideRoute build_character_route(
    const std::optional<GuideRouteSettings>& settings, const std::vector<GuideStep>& steps) {
    if (!route_settings_complete(settings)) return {};
    if (!is_guide_for_side(steps, side_of(settings->race, settings->start))) return {};
    return order_steps(steps, &*settings);
}

GuideRoute order_steps(const std::vector<GuideStep>& steps, const GuideRouteSettings* settings) {
    GuideRoute chosen;
    for (const auto& step : steps) {
        if (is_for(step.audience, settings)) chosen.push_back(&step);
    }
    StepRing ring(chosen);
    place_after_anchors(chosen, settings, ring);
    place_before_anchors(chosen, ring);

    GuideRoute route;
    route.reserve(chosen.size());
    for (const auto step : ring.order()) route.push_back(chosen[step]);
    return route;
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
    return spec == plan->specs.end() ? &plan->specs.front() : &*spec;
}

}  // namespace tallowick
