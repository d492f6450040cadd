#include <algorithm>

#include "guidance.h"
#include "normalize_dataset.h"
#include "playable.h"
#include "quest_log.h"
#include "step_progress.h"
#include "step_text.h"

namespace tallowick {
namespace {

// A character that follows a pack, with the game's data about it. A step that the player has not marked is
// only marked because of a finished quest or a level that the step itself states.
class Follower {
public:
    Follower(GuideCharacterRecord& character, const GuideCompanionLive& live, GuideRoute route)
        : character_(character),
          live_(live),
          settings_(character.settings.value_or(GuideRouteSettings())),
          route_(std::move(route)) {}

    std::size_t count() const { return marked_; }

    void mark_proved_steps();
    void pass_finished_quests();
    void skip_outgrown(std::uint32_t level, std::uint32_t most);

private:
    std::string_view status_of(const GuideStep& step) const {
        return effective_step_status(character_.progress, step);
    }
    std::vector<std::uint32_t> quests_of(const GuideStep& step) const {
        return collect_step_quest_ids(step, settings_);
    }
    bool is_quest_step(const GuideStep& step) const {
        return step.category == "accept" || step.category == "turn-in" || !quests_of(step).empty() ||
               !deciding_objectives(step, settings_).empty();
    }
    bool may_be_under_way(const GuideStep& step) const;
    bool is_finished(const GuideStep& step) const;
    // Steps that the player has reopened stay open.
    void pass(const GuideStep& step, std::string_view status) {
        if (character_.keptOpen.contains(step.id)) return;
        mark_step(character_, step.id, status);
        ++marked_;
    }

    GuideCharacterRecord& character_;
    const GuideCompanionLive& live_;
    const GuideRouteSettings settings_;
    const GuideRoute route_;
    std::size_t marked_ = 0;
};

void Follower::mark_proved_steps() {
    for (const auto* step : route_) {
        const auto status = status_of(*step);
        if (status == "done" || status == "skipped") continue;
        const auto quests = quests_of(*step);
        if (!quests.empty() && is_proved_done(*step, settings_, quests, live_)) {
            character_.keptOpen.erase(step->id);
            pass(*step, "done");
        }
        const auto goal =
            is_quest_step(*step) || step->category == "train" ? std::nullopt : reach_level_of_step(*step);
        if (status.empty() && goal && *goal <= live_.level) pass(*step, "done");
    }
}

// Whether the quest log may have the step's quest. If the pack gives a quest no number, it may be there: only
// the game can compare names.
bool Follower::may_be_under_way(const GuideStep& step) const {
    const auto quests = quests_of(step);
    const auto isLogged = [&](std::uint32_t id) { return find_active_quest(live_, id); };
    return quests.empty() ? is_quest_step(step) : std::ranges::any_of(quests, isLogged);
}

bool Follower::is_finished(const GuideStep& step) const {
    const auto quests = quests_of(step);
    const auto isCompleted = [&](std::uint32_t id) { return is_completed(live_, id); };
    return status_of(step) == "done" &&
           (step.category == "turn-in" || (!quests.empty() && std::ranges::all_of(quests, isCompleted)));
}

// Marks steps without a quest as done if they come before a finished quest. Stops at the first quest that is
// still open.
void Follower::pass_finished_quests() {
    GuideRoute passed;
    for (const auto* step : route_) {
        const bool isOpen = status_of(*step).empty();
        if (isOpen && is_quest_step(*step)) return;
        if (isOpen && !reach_level_of_step(*step)) passed.push_back(step);
        if (!is_finished(*step)) continue;
        for (const auto* behind : passed) pass(*behind, "done");
        passed.clear();
    }
}

void Follower::skip_outgrown(std::uint32_t level, std::uint32_t most) {
    constexpr std::uint32_t farBehind = 8;
    for (const auto* step : route_) {
        const auto highest = highest_level_of_step(*step);
        if (!highest || level <= *highest + most || !status_of(*step).empty()) continue;
        if (may_be_under_way(*step)) continue;
        if (step->essential != true) {
            pass(*step, "skipped");
        } else if (level > *highest + farBehind && mentions_flight_path(*step)) {
            pass(*step, "deferred");
        }
    }
}

class PackGuidance : public Guidance {
public:
    bool is_in_order() const override { return true; }

    void prepare(ActiveGuide& guide) const override {
        guide.dataset = normalize_pack_steps(std::move(guide.dataset));
    }

    // A pack without a faction is stored as one for "horde". So "horde" only excludes the Alliance if the
    // steps name races of the Horde.
    bool is_for_side(const ActiveGuide& guide, std::string_view side) const override {
        return guide.faction == "all" || guide.faction == side ||
               is_guide_for_side(guide.dataset.steps, side);
    }

    // The guide may not know a character's race or class. Then the character gets the steps that are for
    // everybody.
    GuideRoute find_route(
        const ActiveGuide& guide, const std::optional<GuideRouteSettings>& settings) const override {
        const bool isKnown = route_settings_complete(settings);
        if (isKnown && !is_for_side(guide, side_of(settings->race, settings->start))) return {};
        return order_steps(guide.dataset.steps, isKnown ? &*settings : nullptr);
    }

    void adapt_texts(std::vector<GuideStep>&, const ActiveGuide&, const GuideRouteSettings&,
        const GuideCompanionLive&) const override {}

    std::size_t sync(GuideCharacterRecord& character, const GuideCompanionLive& live,
        const ActiveGuide& guide, bool) const override {
        // Up to so many levels above a step, a character can still learn from it.
        constexpr std::uint32_t instructive = 4;
        Follower follower(character, live, find_route(guide, character.settings));
        follower.mark_proved_steps();
        const auto former = character.progress;
        follower.skip_outgrown(live.level, instructive);
        remember_for_undo(character, former);
        follower.pass_finished_quests();
        return follower.count();
    }

    std::size_t skip_outgrown(GuideCharacterRecord& character, std::uint32_t level,
        const GuideCompanionLive* live, const ActiveGuide& guide) const override {
        static const GuideCompanionLive unseen;
        Follower follower(character, live ? *live : unseen, find_route(guide, character.settings));
        follower.skip_outgrown(level, 1);
        return follower.count();
    }

    GuideRoute find_skipped_with(
        const GuideStep& step, const GuideCharacterRecord&, const ActiveGuide&) const override {
        return {&step};
    }

    GuideRoute find_reopened_with(
        const GuideRoute& steps, const GuideCharacterRecord&, const ActiveGuide&) const override {
        return steps;
    }

    Outlook look_ahead(
        const GuideCharacterRecord& character, const StepStatuses&, const ActiveGuide& guide) const override {
        constexpr std::size_t most = 20;
        GuideUpNext next;
        for (const auto* step : find_route(guide, character.settings)) {
            const bool isOpen = effective_step_status(character.progress, *step).empty();
            if (isOpen && next.steps.size() != most) next.steps.push_back(step->id);
        }
        return {{}, std::move(next)};
    }
};

}  // namespace

const Guidance& pack_guidance() {
    static const PackGuidance guidance;
    return guidance;
}

}  // namespace tallowick
