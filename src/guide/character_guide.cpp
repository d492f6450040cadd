#include "character_guide.h"

#include <algorithm>

#include "next_steps.h"
#include "playable.h"
#include "quest_log.h"
#include "route.h"
#include "step_text.h"
#include "text.h"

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

// Where the hearthstone leads to, when the guide knows the town. In other languages than English nobody can
// tell.
class Hearthstone {
public:
    Hearthstone(const std::vector<GuideStep>& steps, const GuideCompanionLive* live) {
        if (live) town_ = live->bindLocation.value_or("");
        const auto isThere = [&](const GuideStep& step) {
            const auto inn = hearthstone_of_step(step);
            return !inn.empty() && contains(lower(town_), inn);
        };
        if (std::ranges::none_of(steps, isThere)) town_.clear();
    }

    // A step that counts on another town says how to do without.
    void correct(GuideStep& step) const {
        if (town_.empty() || !step.text.starts_with("Use your hearthstone") || each(step.locations).empty())
            return;
        const auto& wanted = step.locations->front().name;
        if (contains(lower(town_), bare_town(wanted))) return;
        step.text = "Make your way to " + wanted + ". Your hearthstone would take you to " + town_ + ".";
    }

private:
    std::string town_;
};

}  // namespace

CharacterGuide guide_for(const GuideDataset& guide, const std::optional<GuideRouteSettings>& settings,
    const GuideCompanionLive* live) {
    CharacterGuide own{.paths = guide.paths, .chapters = guide.chapters, .classGuides = guide.classGuides};
    const auto chosen = settings ? settings->race : "";
    const auto race = !chosen.empty() || !live ? chosen : live->raceKey.value_or("");
    const auto faction = live ? live->faction.value_or("") : "";
    const auto side = side_of(race, settings ? std::string_view(settings->start) : "", faction);
    if (live && live->unknownRace) {
        own.strangersRace = live->unknownRace;
        return own;
    }
    if (!race.empty() && !is_guide_for_side(guide.steps, side)) {
        own.strangersRace = race;
        own.strangersSide = side;
    }
    const Hearthstone hearthstone(guide.steps, live);
    const auto route = build_character_route(settings, guide.steps);
    for (const auto* step : route) {
        auto& mine = own.steps.emplace_back(step_for(*step, *settings));
        hearthstone.correct(mine);
        const auto* trainer = live ? find_trainer_here(*step, route, *settings, *live) : nullptr;
        if (!trainer) continue;
        mine.text = "Learn what " + trainer->name + " has for you.";
        mine.locations = {*trainer};
    }
    return own;
}

}  // namespace tallowick
