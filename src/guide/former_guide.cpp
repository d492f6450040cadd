#include "former_guide.h"

#include <algorithm>
#include <set>

#include "bundled_files.h"
#include "digest.h"
#include "step_progress.h"

namespace tallowick {
namespace {

std::vector<std::uint32_t> quests_of(const GuideStep& step) {
    auto quests = each(step.questIds);
    if (step.questId && !is_among(quests, *step.questId)) quests.push_back(*step.questId);
    return quests;
}

std::string deed_of(std::string_view category, std::uint32_t quest) {
    return std::string(category) + " " + std::to_string(quest);
}

}  // namespace

FormerSteps list_steps(const std::vector<GuideStep>& steps) {
    FormerSteps list;
    for (const auto& step : steps) {
        auto quests = quests_of(step);
        const auto category = quests.empty() ? "" : step.category;
        list.push_back({step.id, category, std::move(quests), step.audience});
    }
    return list;
}

const FormerSteps& first_official_steps() {
    static const auto steps = read_json<FormerSteps>(bundled_guide_file("former_steps.json"));
    return steps;
}

std::string edition_of(const std::vector<GuideStep>& steps) {
    std::string names;
    for (const auto& step : steps) names += step.id + " ";
    return fnv1a_hex(names);
}

FormerGuide::FormerGuide(const FormerSteps& steps, const std::optional<GuideRouteSettings>& settings) {
    for (const auto& step : steps) {
        if (settings && !audience_matches(step.audience, *settings)) continue;
        places_.emplace(step.id, steps_.size());
        for (const auto quest : step.quests) deeds_.emplace(deed_of(step.category, quest), steps_.size());
        steps_.push_back(&step);
    }
}

std::vector<std::string> FormerGuide::names_of(const GuideStep& step) const {
    if (places_.contains(step.id)) return {step.id};
    std::vector<std::string> names;
    for (const auto quest : quests_of(step)) {
        const auto deed = deeds_.find(deed_of(step.category, quest));
        if (deed == deeds_.end()) return {};
        const auto& name = steps_[deed->second]->id;
        if (!is_among(names, name)) names.push_back(name);
    }
    return names;
}

std::optional<std::size_t> FormerGuide::place_of(const GuideStep& step) const {
    const auto names = names_of(step);
    return names.empty() ? std::nullopt : std::optional(places_.at(names.front()));
}

// How far the character was: the place behind the last finished step, passing over those that stand alone.
std::size_t FormerGuide::find_front(const StepStatuses& progress) const {
    constexpr std::size_t opening = 26, near = 41;
    std::size_t front = 0, last = 0;
    for (std::size_t place = 0; place != steps_.size(); ++place) {
        const auto mark = progress.find(steps_[place]->id);
        if (mark == progress.end() || mark->second == "deferred") continue;
        if (place < opening || place - last < near) front = place + 1;
        last = place;
    }
    return front;
}

// Whether the character had also made the way to the place: one of the steps that led there is finished.
bool FormerGuide::has_come_to(std::size_t place, const StepStatuses& progress) const {
    while (place-- != 0 && steps_[place]->quests.empty()) {
        if (progress.contains(steps_[place]->id)) return true;
    }
    return false;
}

// Where the character goes on: the first step of the route that comes next in the former guide, and the new
// steps that lead there.
std::size_t FormerGuide::find_next(
    const GuideRoute& route, std::size_t front, const StepStatuses& progress) const {
    auto next = route.size(), nextPlace = steps_.size();
    for (std::size_t i = 0; i != route.size(); ++i) {
        const auto place = place_of(*route[i]);
        if (!place || *place < front || *place >= nextPlace || quests_of(*route[i]).empty()) continue;
        next = i;
        nextPlace = *place;
    }
    // Behind all that it had, the guide goes on.
    if (next == route.size()) {
        while (next != 0 && !place_of(*route[next - 1])) --next;
        return next;
    }
    if (has_come_to(nextPlace, progress)) return next;
    while (next != 0 && !place_of(*route[next - 1]) && quests_of(*route[next - 1]).empty()) --next;
    return next;
}

StepStatuses FormerGuide::carry_over(const StepStatuses& progress, const GuideRoute& route) const {
    const auto front = find_front(progress);
    const auto next = front == 0 ? 0 : find_next(route, front, progress);
    StepStatuses carried;
    for (std::size_t i = 0; i != route.size(); ++i) {
        const auto& step = *route[i];
        GuideStep former;  // has the marks that the step had under its former names
        former.id = step.id;
        former.completionFrom = names_of(step);
        std::string status(effective_step_status(progress, former));
        const auto place = place_of(step);
        const bool wasLeftOpen = place && *place < front;
        if (status.empty() && i < next && !wasLeftOpen)
            status = quests_of(step).empty() ? "done" : place ? "deferred" : "skipped";
        if (!status.empty()) carried.emplace(step.id, status);
    }
    return carried;
}

StepStatuses carry_over(const StepStatuses& progress, const std::optional<GuideRouteSettings>& settings,
    const FormerSteps& former, const std::vector<GuideStep>& steps) {
    const auto route = build_character_route(settings, steps);
    if (route.empty()) return progress;
    const FormerGuide before(former, settings);
    auto carried = before.carry_over(progress, route);
    // The player may come back to another route, and a step that is missing today may be there again
    // tomorrow.
    std::set<std::string> taken;
    for (const auto* step : route) {
        const auto names = before.names_of(*step);
        taken.insert(step->id);
        taken.insert(names.begin(), names.end());
    }
    for (const auto& [step, status] : progress) {
        if (!taken.contains(step)) carried.emplace(step, status);
    }
    return carried;
}

}  // namespace tallowick
