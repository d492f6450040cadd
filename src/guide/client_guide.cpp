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

namespace tallowick {
namespace {

// Cataclysm, which is expansion 4 in the tables, rebuilt the old world.
bool has_old_world(Game game) { return facts_of(game).expansion < 4; }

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
    auto plans = load_bundled_class_guides();
    if (game && facts_of(*game).expansion > 1) drop_talents(plans);
    return plans;
}

}  // namespace

ActiveGuide adapt_to_game(ActiveGuide guide, std::optional<Game> game) {
    if (game) guide.questLogSize = facts_of(*game).questLog;
    if (guide.dataset.classGuides.empty()) guide.dataset.classGuides = class_plans_in(game);
    if (game && !guidance_of(guide).is_in_order()) {
        for (auto& step : guide.dataset.steps) move_to_maps_of(*game, step);
    }
    const auto madeFor = game_of_pack(guide.flavor);
    if (!game || !madeFor || game == madeFor) return guide;
    if (!has_old_world(*madeFor) || !has_old_world(*game)) guide.madeFor = facts_of(*madeFor).name;
    if (madeFor != Game::forever || guide.madeFor) return guide;
    if (!guidance_of(guide).is_in_order()) drop_what_only_forever_has(guide);
    if (facts_of(*game).expansion > 1) drop_talents(guide.dataset.classGuides);
    return guide;
}

}  // namespace tallowick
