#include <algorithm>

#include "catch_up.h"
#include "guidance.h"
#include "left_out.h"
#include "next_steps.h"
#include "normalize_dataset.h"
#include "reopened.h"
#include "step_text.h"
#include "text.h"
#include "travels.h"

namespace tallowick {
namespace {

// The town to which the hearthstone leads, if the guide knows it. In other languages than English the town
// cannot be recognised.
class Hearthstone {
public:
    Hearthstone(const std::vector<GuideStep>& steps, const GuideCompanionLive& live)
        : town_(live.bindLocation.value_or("")) {
        const auto isThere = [&](const GuideStep& step) {
            const auto inn = hearthstone_of_step(step);
            return !inn.empty() && contains(lower(town_), inn);
        };
        if (std::ranges::none_of(steps, isThere)) town_.clear();
    }

    // If the hearthstone is set to another town than the step expects, the step's text tells how to go there
    // without it.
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

// The next steps for a character about which the game has no data.
std::vector<std::string> list_open_steps(const GuideRoute& route, const LeftOut& leftOut) {
    Travels travels(route, leftOut, std::nullopt);
    for (std::size_t position = 0; position != route.size() && !travels.is_full(); ++position) {
        if (leftOut.is_open(position) && !leftOut.is_put_off(position)) travels.add(position);
    }
    std::vector<std::string> steps;
    for (const auto position : travels.take()) steps.push_back(route[position]->id);
    return steps;
}

class OfficialGuidance : public Guidance {
public:
    bool is_in_order() const override { return false; }

    void prepare(ActiveGuide& guide) const override {
        guide.dataset = normalize_dataset_steps(std::move(guide.dataset));
    }

    bool is_for_side(const ActiveGuide& guide, std::string_view side) const override {
        return is_guide_for_side(guide.dataset.steps, side);
    }

    GuideRoute find_route(
        const ActiveGuide& guide, const std::optional<GuideRouteSettings>& settings) const override {
        return build_character_route(settings, guide.dataset.steps);
    }

    void adapt_texts(std::vector<GuideStep>& steps, const ActiveGuide& guide,
        const GuideRouteSettings& settings, const GuideCompanionLive& live) const override {
        const Hearthstone hearthstone(guide.dataset.steps, live);
        const auto route = find_route(guide, settings);
        for (std::size_t position = 0; position != route.size(); ++position) {
            auto& step = steps[position];
            hearthstone.correct(step);
            const auto* trainer = find_trainer_here(*route[position], route, settings, live);
            if (!trainer) continue;
            step.text = "Learn what " + trainer->name + " has for you.";
            step.locations = {*trainer};
        }
    }

    std::size_t sync(GuideCharacterRecord& character, const GuideCompanionLive& live,
        const ActiveGuide& guide, bool catchUp) const override {
        return sync_progress_from_quest_log(character, live, guide.dataset, catchUp);
    }

    std::size_t skip_outgrown(GuideCharacterRecord& character, std::uint32_t level,
        const GuideCompanionLive* live, const ActiveGuide& guide) const override {
        return compute_level_catch_up(character, level, live, guide.dataset);
    }

    GuideRoute find_skipped_with(const GuideStep& step, const GuideCharacterRecord& character,
        const ActiveGuide& guide) const override {
        return tallowick::find_skipped_with(step, guide.dataset.steps, character);
    }

    GuideRoute find_reopened_with(const GuideRoute& steps, const GuideCharacterRecord& character,
        const ActiveGuide& guide) const override {
        return tallowick::find_reopened_with(steps, guide.dataset.steps, character);
    }

    Outlook look_ahead(const GuideCharacterRecord& character, const StepStatuses& told,
        const ActiveGuide& guide) const override {
        const auto route = find_route(guide, character.settings);
        if (route.empty()) return {};
        const auto* live = character.live ? &*character.live : nullptr;
        const LeftOut leftOut(route, *character.settings, character.progress, live);
        GuideLeftOut left{leftOut.steps(), leftOut.waiting(), leftOut.quests_in_log()};
        if (!live || live->level == 0) return {std::move(left), {list_open_steps(route, leftOut)}};
        const auto& known = character.updatedAt > live->lastSeen ? told : character.progress;
        auto next = find_next_steps(
            route, *character.settings, leftOut, *live, character.chosen, known, guide.questLogSize);
        return {std::move(left), std::move(next)};
    }
};

}  // namespace

const Guidance& official_guidance() {
    static const OfficialGuidance guidance;
    return guidance;
}

}  // namespace tallowick
