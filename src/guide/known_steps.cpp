#include "known_steps.h"

#include <set>

#include "digest.h"
#include "quest_log.h"
#include "route.h"
#include "step_progress.h"

namespace tallowick {
namespace {

// The place behind the last finished step, passing over those that stand alone far along the route.
std::size_t find_front(const GuideRoute& route, const StepStatuses& progress) {
    constexpr std::size_t opening = 26, near = 41;
    std::size_t front = 0, last = 0;
    for (std::size_t place = 0; place != route.size(); ++place) {
        const auto status = effective_step_status(progress, *route[place]);
        if (status.empty() || status == "deferred") continue;
        if (place < opening || place - last < near) front = place + 1;
        last = place;
    }
    return front;
}

}  // namespace

KnownSteps list_steps(const std::vector<GuideStep>& steps) {
    KnownSteps known;
    for (const auto& step : steps) known.push_back({step.id});
    return known;
}

std::string edition_of(const std::vector<GuideStep>& steps) {
    std::string names;
    for (const auto& step : steps) names += step.id + " ";
    return fnv1a_hex(names);
}

bool pass_new_steps(GuideCharacterRecord& character, const GuideDataset& guide, const KnownSteps& former) {
    if (former.empty()) return false;
    std::set<std::string_view> known;
    for (const auto& step : former) known.insert(step.id);
    const auto route = build_character_route(character.settings, guide.steps);
    const auto front = find_front(route, character.progress);
    bool hasPassed = false;
    for (std::size_t place = 0; place != front; ++place) {
        const auto& step = *route[place];
        const bool isNew =
            !known.contains(step.id) && effective_step_status(character.progress, step).empty();
        if (!isNew || !collect_step_quest_ids(step, *character.settings).empty()) continue;
        character.progress[step.id] = "done";
        hasPassed = true;
    }
    return hasPassed;
}

}  // namespace tallowick
