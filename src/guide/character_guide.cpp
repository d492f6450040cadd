#include "character_guide.h"

#include <algorithm>

#include "quest_log.h"
#include "route.h"

namespace tallowick {
namespace {

// Drops the parts that are for others. What is left is for this character.
template <class Part>
void keep_own(std::optional<std::vector<Part>>& parts, const GuideRouteSettings& settings) {
    if (!parts) return;
    std::erase_if(*parts, [&](const Part& part) { return !audience_matches(part.audience, settings); });
    for (auto& part : *parts) part.audience.reset();
}

GuideStep step_for(GuideStep step, const GuideRouteSettings& settings) {
    step.questIds = collect_step_quest_ids(step, settings);
    step.questId.reset();
    keep_own(step.textVariants, settings);
    if (!each(step.textVariants).empty()) step.text = step.textVariants->front().text;
    step.textVariants.reset();
    keep_own(step.questObjectives, settings);
    keep_own(step.locations, settings);
    if (step.questTracking) {
        auto variants = std::optional(std::move(step.questTracking->variants));
        keep_own(variants, settings);
        step.questTracking->variants = std::move(*variants);
    }
    step.audience.reset();
    step.orderAfter.reset();
    return step;
}

}  // namespace

CharacterGuide guide_for(const GuideDataset& guide, const std::optional<GuideRouteSettings>& settings,
    const std::optional<std::string>& race) {
    CharacterGuide own{{}, guide.paths, guide.chapters, guide.classGuides, {}};
    const auto played = settings && !settings->race.empty() ? settings->race : race.value_or("");
    if (!played.empty() && !is_guide_for_race(guide.steps, played)) own.strangersRace = played;
    for (const auto* step : build_character_route(settings, guide.steps))
        own.steps.push_back(step_for(*step, *settings));
    return own;
}

}  // namespace tallowick
