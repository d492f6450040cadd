/*
 * Implements the Guidance interface for the official guide. `prepare` replaces the guide's dataset
 * with a normalized one, and the other methods read the quest ids and levels that this adds. Most
 * methods only pass the dataset's steps and the character to free functions, while local texts and
 * the look ahead come from the guide's rules. The object keeps no state, so all data comes in
 * through the arguments.
 */
#include <algorithm>
#include <map>

#include "catch_up.h"
#include "guidance.h"
#include "left_out.h"
#include "normalize_dataset.h"
#include "reopened.h"

namespace tallowick {
namespace {

// The names of quests, as the guide's objectives have them.
std::vector<std::string> names_of(const std::vector<std::uint32_t>& quests, const GuideDataset& dataset) {
    // The map gives one name for each quest, sorted by id and not in the order of `quests`. If
    // objectives name a quest differently, the last one wins. A quest that no objective has is
    // left out, so the result can be shorter than `quests`.
    std::map<std::uint32_t, std::string> names;
    for (const auto& step : dataset.steps) {
        for (const auto& objective : each(step.questObjectives)) {
            const auto id = objective.questId.value_or(0);
            if (is_among(quests, id)) names[id] = objective.quest;
        }
    }
    std::vector<std::string> found;
    for (const auto& [id, name] : names) found.push_back(name);
    return found;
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

    // Changes only the steps passed in; the guide's own dataset stays as the source for places.
    // Each id that find_local_texts returns has to be among `steps`, since the found step is used
    // directly.
    void adapt_texts(std::vector<GuideStep>& steps, const ActiveGuide& guide,
        const GuideRouteSettings& settings, const GuideCompanionLive& live) const override {
        const auto find = [](auto& list, const std::string& id) {
            return std::ranges::find(list, id, &GuideStep::id);
        };
        const auto local = guide.rules.find_local_texts(guide, {.settings = settings, .live = live});
        for (const auto& [id, text, stepThere, placeThere] : local.texts) {
            const auto step = find(steps, id);
            step->text = text;
            // Without another step to take a place from, only the text changes and the step keeps
            // its places.
            if (!stepThere) continue;
            const auto other = find(guide.dataset.steps, *stepThere);
            // `placeThere` counts from 1, so 3 takes the element at index 2. That one place
            // replaces the whole list.
            step->locations = {other->locations->at(placeThere - 1)};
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
        // The namespace is needed: inside the class, the plain name finds this method and hides
        // the free function.
        return tallowick::find_skipped_with(step, guide.dataset.steps, character);
    }

    GuideRoute find_reopened_with(const GuideRoute& steps, const GuideCharacterRecord& character,
        const ActiveGuide& guide) const override {
        return tallowick::find_reopened_with(steps, guide.dataset.steps, character);
    }

    Outlook look_ahead(const GuideCharacterRecord& character, const StepStatuses& told,
        const ActiveGuide& guide) const override {
        // Tells whether the record changed after the game's last data. With lastSeen 100, an
        // updatedAt of 120 is newer and 90 is not.
        const bool isNewer = character.live && character.updatedAt > character.live->lastSeen;
        // `told` is what the rules compare the progress with. If nothing changed since the last
        // data, the progress itself is passed, so no mark looks newer. Without game data it is
        // empty.
        const GuideFollower follower{.settings = character.settings,
            .progress = character.progress,
            .keptOpen = character.keptOpen,
            .chosen = character.chosen,
            .live = character.live,
            .told = isNewer          ? told
                    : character.live ? character.progress
                                     : StepStatuses()};
        auto outlook = guide.rules.look_ahead(guide, follower);
        return {{std::move(outlook.leftOut),
                    std::move(outlook.waiting),
                    names_of(outlook.questsInLog, guide.dataset)},
            {std::move(outlook.next), outlook.level}};
    }
};

}  // namespace

const Guidance& official_guidance() {
    // Created on the first call and kept until the program ends, so callers may hold on to the
    // reference.
    static const OfficialGuidance guidance;
    return guidance;
}

}  // namespace tallowick
