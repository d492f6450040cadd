#include "client_guide.h"

#include <algorithm>
#include <set>

#include "game_facts.h"
#include "guidance.h"
#include "guide_steps.h"
#include "leveling_packs.h"
#include "official_guide.h"
#include "pack_flavors.h"
#include "quest_chains.h"
#include "redrawn_maps.h"

namespace tallowick {
namespace {

// Cataclysm, which is expansion 4 in the tables, rebuilt the old world.
bool has_old_world(Game game) { return facts_of(game).expansion < 4; }

// Whether a game has the old world with the maps that WoW Forever drew anew.
bool has_older_maps(Game game) { return has_old_world(game) && game != Game::forever; }

std::vector<std::uint32_t> quests_of(const GuideStep& step) {
    auto quests = each(step.questIds);
    if (step.questId) quests.push_back(*step.questId);
    return quests;
}

void drop_new_quests(GuideStep& step) {
    if (step.questId && is_of_forever(*step.questId)) step.questId.reset();
    if (step.questIds) std::erase_if(*step.questIds, is_of_forever);
    if (step.questObjectives) {
        std::erase_if(
            *step.questObjectives, [](const auto& it) { return is_of_forever(it.questId.value_or(0)); });
    }
    if (!step.questTracking) return;
    for (auto& variant : step.questTracking->variants)
        std::erase_if(variant.quests, [](const auto& it) { return is_of_forever(it.id); });
}

void drop_what_only_forever_has(ActiveGuide& active) {
    auto& guide = active.dataset;
    const auto isNew = [](const GuideStep& step) {
        const auto quests = quests_of(step);
        return !quests.empty() && std::ranges::all_of(quests, is_of_forever);
    };
    // A dungeon without any quest left is removed.
    std::set<std::string> gone, left;
    for (const auto& step : guide.steps) {
        if (step.path && !quests_of(step).empty()) (isNew(step) ? gone : left).insert(*step.path);
    }
    std::erase_if(guide.steps, [&](const GuideStep& step) {
        const auto path = step.path.value_or("");
        const bool isForSkyborne =
            step.audience && step.audience->races == std::vector<std::string>{"skyborne"};
        return isForSkyborne || isNew(step) || older_text(step) == "" ||
               (gone.contains(path) && !left.contains(path));
    });
    for (auto& step : guide.steps) {
        drop_new_quests(step);
        const bool isAuthors = active.packId != builtInPack && !has_official_text(step);
        if (!isAuthors) step.text = older_text(step).value_or(step.text);
    }
}

// The later games have other talents than WoW Forever.
void drop_talents(std::vector<GuideClassPlan>& plans) {
    for (auto& plan : plans) {
        for (auto& spec : plan.specs) spec.talents.clear();
    }
}

// Packs without class plans get those of the program.
std::vector<GuideClassPlan> class_plans_in(std::optional<Game> game) {
    if (game && !has_old_world(*game)) return {};
    auto plans = load_bundled_class_guides(game.value_or(Game::forever));
    if (game && facts_of(*game).expansion > 1) drop_talents(plans);
    return plans;
}

// A plan as a text, without the ranks of the spells. Older programs had some of these wrong.
std::string text_of(const GuideSpecPlan& spec) {
    constexpr int highestRank = 11;
    auto text = write_json(spec);
    for (int rank = 1; rank <= highestRank; ++rank)
        text = replace_all(text, " (R" + std::to_string(rank) + ")", "");
    return text;
}

// Whether a plan is the program's own one for any game. Packs that were made from the official guide have
// copies.
bool is_own_plan(const GuideSpecPlan& spec) {
    static const auto known = [] {
        std::set<std::string> texts;
        for (const auto game : {Game::forever, Game::era}) {
            for (const auto& plan : load_bundled_class_guides(game)) {
                for (const auto& own : plan.specs) texts.insert(text_of(own));
            }
        }
        return texts;
    }();
    return known.contains(text_of(spec));
}

// Replaces the program's class plans and lessons for other games by those for this game. What an author has
// written stays.
void use_plans_and_words_of(Game game, GuideDataset& dataset) {
    const auto ownPlans = class_plans_in(game);
    for (auto& plan : dataset.classGuides) {
        for (auto& spec : plan.specs) {
            const auto* own = find_class_spec_plan(ownPlans, {.class_ = plan.class_, .spec = spec.id});
            if (own && own->id == spec.id && is_own_plan(spec)) spec = *own;
        }
    }
    for (auto& step : dataset.steps) use_words_of(game, step);
}

}  // namespace

ActiveGuide adapt_to_game(ActiveGuide guide, std::optional<Game> game) {
    if (game) use_plans_and_words_of(*game, guide.dataset);
    if (game) guide.questLogSize = facts_of(*game).questLog;
    if (guide.dataset.classGuides.empty()) guide.dataset.classGuides = class_plans_in(game);
    const auto madeFor = game_of_pack(guide.flavor);
    if (game && !is_in_order(guide)) {
        for (auto& step : guide.dataset.steps) move_to_maps_of(*game, step);
    } else if (game == Game::forever && madeFor && has_older_maps(*madeFor)) {
        // Not the other way round: a pack that names no game counts as one for WoW Forever, too.
        for (auto& step : guide.dataset.steps) move_to_redrawn_maps(step);
    }
    if (!game || !madeFor || game == madeFor) return guide;
    if (!has_old_world(*madeFor) || !has_old_world(*game)) guide.madeFor = facts_of(*madeFor).name;
    if (madeFor != Game::forever || guide.madeFor) return guide;
    if (!is_in_order(guide)) drop_what_only_forever_has(guide);
    if (facts_of(*game).expansion > 1) drop_talents(guide.dataset.classGuides);
    return guide;
}

}  // namespace tallowick
