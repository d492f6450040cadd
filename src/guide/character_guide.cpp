/*
 * Turns the shared guide into the one for a single character. Race and side are settled first,
 * since they decide whether the guide fits. Then the rules choose a route, and each of its entries
 * becomes a copy of a dataset step, stripped of the parts for other characters and filled with the
 * route's own quests, text and place.
 */
#include "character_guide.h"

#include <algorithm>

#include "guidance.h"
#include "playable.h"
#include "quest_ids.h"

namespace tallowick {
namespace {

// Removes the parts of a step that are for other characters.
template <class Part>
void keep_own(std::optional<std::vector<Part>>& parts, const GuideRouteSettings& settings) {
    if (!parts) return;
    std::erase_if(*parts, [&](const Part& part) { return !audience_matches(part.audience, settings); });
    for (auto& part : *parts) part.audience.reset();
}

GuideStep step_for(GuideStep step, const GuideRouteSettings& settings) {
    step.questId.reset();
    keep_own(step.textVariants, settings);
    // The first variant that is left wins; if none is left, the step keeps its general text.
    if (!each(step.textVariants).empty()) step.text = step.textVariants->front().text;
    step.textVariants.reset();
    keep_own(step.questObjectives, settings);
    keep_own(step.locations, settings);
    if (step.questTracking) {
        // keep_own takes an optional list, so the plain one is wrapped for the call and moved
        // back.
        auto variants = std::optional(std::move(step.questTracking->variants));
        keep_own(variants, settings);
        step.questTracking->variants = std::move(*variants);
    }
    step.audience.reset();
    step.orderAfter.reset();
    return step;
}

}  // namespace

CharacterGuide guide_for(const ActiveGuide& guide, const std::optional<GuideRouteSettings>& settings,
    const GuideCompanionLive* live) {
    const auto& dataset = guide.dataset;
    CharacterGuide own{.isInOrder = is_in_order(guide),
        .paths = dataset.paths,
        .chapters = dataset.chapters,
        .classGuides = dataset.classGuides};
    const auto chosen = settings ? settings->race : "";
    const auto race = !chosen.empty() || !live ? chosen : live->raceKey.value_or("");
    const auto faction = live ? live->faction.value_or("") : "";
    const auto side = side_of(race, settings ? std::string_view(settings->start) : "", faction);
    if (live && live->unknownRace && !own.isInOrder) {
        own.strangersRace = live->unknownRace;
        return own;
    }
    // Unlike an unknown race, the wrong side is only noted here: the route is still built.
    if (!race.empty() && !is_for_side(guide, side)) {
        own.strangersRace = race;
        own.strangersSide = side;
    }
    const auto route = guide.rules.find_route(
        guide, {.settings = settings, .live = live ? std::optional(*live) : std::nullopt});
    for (const auto& [number, quests, text, stepThere, placeThere] : route.steps) {
        auto& step = own.steps.emplace_back(
            step_for(dataset.steps.at(number - 1), settings.value_or(GuideRouteSettings())));
        step.questIds = quests;
        if (text) step.text = *text;
        // Both numbers count from 1, and the place counts in the dataset's unfiltered list: 2
        // means locations[1] there, whatever keep_own removed from the copy.
        if (stepThere) step.locations = {dataset.steps.at(*stepThere - 1).locations->at(*placeThere - 1)};
    }
    return own;
}

}  // namespace tallowick
