#include "client_guide.h"

#include <algorithm>
#include <map>
#include <set>

#include "flavors.h"
#include "guidance.h"
#include "guide_steps.h"
#include "official_guide.h"
#include "pack_flavors.h"
#include "text.h"

namespace tallowick {
namespace {

constexpr ByGame<bool> hasOldWorld{
    .retail = false, .mists = false, .anniversary = true, .era = true, .forever = true};

// WoW Forever counts its own quests on from where the older games have long ended.
bool is_of_forever(std::uint32_t quest) { return quest >= 70'000; }

std::vector<std::uint32_t> quests_of(const GuideStep& step) {
    auto quests = each(step.questIds);
    if (step.questId) quests.push_back(*step.questId);
    return quests;
}

// "Sarkoth" of "Accept Sarkoth from Hana'zua."
std::string name_in(const GuideStep& step) {
    const auto begin = step.text.find("ccept "), end = step.text.find(" from ");
    if (step.category != "accept" || quests_of(step).size() != 1 || begin >= end) return {};
    return step.text.substr(begin + 6, end - begin - 6);
}

// What the quests are called, as far as the steps tell it.
struct QuestNames {
    explicit QuestNames(const std::vector<GuideStep>& steps) {
        for (const auto& step : steps) {
            for (const auto& objective : each(step.questObjectives))
                add(objective.questId.value_or(0), objective.quest);
            if (const auto name = name_in(step); !name.empty()) add(quests_of(step).front(), name);
        }
        for (const auto& name : old) added.erase(name);
    }
    void add(std::uint32_t quest, const std::string& name) {
        if (is_of_forever(quest)) byQuest[quest] = name;
        (is_of_forever(quest) ? added : old).insert(name);
    }

    std::map<std::uint32_t, std::string> byQuest;
    std::set<std::string> added, old;  // no old quest has the name of an added one
};

// "Do A, B and C together." without one of the names.
std::string without_name(std::string text, const std::string& name, std::size_t listed) {
    for (const auto& part : {name + " and ", " and " + name, name + ", ", ", " + name}) {
        const auto found = text.find(part);
        if (found == std::string::npos) continue;
        text.erase(found, part.size());
        const auto comma =
            part.starts_with(" and ") && listed > 2 ? text.rfind(", ", found) : std::string::npos;
        if (comma != std::string::npos) text.replace(comma, 2, " and ");
        if (listed == 2) text = replace_all(replace_all(text, " together.", "."), " in one go.", ".");
        return text;
    }
    return text;
}

void drop_new_quests(GuideStep& step, const QuestNames& names) {
    const auto quests = quests_of(step);
    if (std::ranges::none_of(quests, is_of_forever)) return;
    for (const auto quest : quests) {
        const auto name = names.byQuest.find(quest);
        if (name != names.byQuest.end()) step.text = without_name(step.text, name->second, quests.size());
    }
    for (const auto& name : names.added) step.text = without_name(step.text, name, quests.size());
    if (step.questId && is_of_forever(*step.questId)) step.questId.reset();
    if (step.questIds) std::erase_if(*step.questIds, is_of_forever);
    if (step.questObjectives) {
        std::erase_if(
            *step.questObjectives, [](const auto& it) { return is_of_forever(it.questId.value_or(0)); });
    }
}

// "One round for these quests: A, B and C."
void stop_tracking_new_quests(GuideStep& step) {
    for (auto& variant : step.questTracking->variants) {
        if (0 == std::erase_if(variant.quests, [](const auto& it) { return is_of_forever(it.id); })) continue;
        std::vector<std::string> names;
        for (const auto& quest : variant.quests) names.push_back(quest.name);
        step.text = step.text.substr(0, step.text.find(": ") + 2) + join(names, ", ") + ".";
    }
}

// The only new settlement to which everybody is led, and how the older games say where it would be.
constexpr std::string_view newTown = "Skywatcher Plateau", itsPlace = "Northwest of Thunder Bluff";

bool leads_to_new_town(const GuideStep& step) {
    const auto& places = each(step.locations);
    return step.category == "travel" && !places.empty() && places.front().name == newTown;
}

void drop_what_only_forever_has(GuideDataset& guide) {
    const QuestNames names(guide.steps);
    const auto isNew = [](const GuideStep& step) {
        const auto quests = quests_of(step);
        return !quests.empty() && std::ranges::all_of(quests, is_of_forever);
    };
    // A dungeon of which no quest is left is not there.
    std::set<std::string> gone, left;
    for (const auto& step : guide.steps) {
        if (step.path && !quests_of(step).empty()) (isNew(step) ? gone : left).insert(*step.path);
    }
    std::erase_if(guide.steps, [&](const GuideStep& step) {
        const auto path = step.path.value_or("");
        const bool isForSkyborne =
            step.audience && step.audience->races == std::vector<std::string>{"skyborne"};
        return isForSkyborne || isNew(step) || leads_to_new_town(step) ||
               (gone.contains(path) && !left.contains(path));
    });
    for (auto& step : guide.steps) {
        drop_new_quests(step, names);
        step.text = replace_all(step.text, "Close to " + std::string(newTown), itsPlace);
        if (step.questTracking) stop_tracking_new_quests(step);
    }
}

// What players call the game.
std::string_view name_of(Game game) {
    constexpr ByGame<Flavor> clients{.retail = Flavor::retail,
        .mists = Flavor::classic,
        .anniversary = Flavor::classic_anniversary,
        .era = Flavor::classic_era,
        .forever = Flavor::forever};
    return traits_of(clients[game]).label;
}

// Burning Crusade has other talents than WoW Forever.
void drop_talents(std::vector<GuideClassPlan>& plans) {
    for (auto& plan : plans) {
        for (auto& spec : plan.specs) spec.talents.clear();
    }
}

// The program's own plans, for packs without any.
std::vector<GuideClassPlan> class_plans_in(std::optional<Game> game) {
    if (game && !hasOldWorld[*game]) return {};
    auto plans = load_bundled_class_guides();
    if (game == Game::anniversary) drop_talents(plans);
    return plans;
}

}  // namespace

ActiveGuide adapt_to_game(ActiveGuide guide, std::optional<Game> game) {
    if (guide.dataset.classGuides.empty()) guide.dataset.classGuides = class_plans_in(game);
    const auto madeFor = game_of_pack(guide.flavor);
    if (!game || !madeFor || game == madeFor) return guide;
    if (!hasOldWorld[*madeFor] || !hasOldWorld[*game]) guide.madeFor = name_of(*madeFor);
    if (madeFor != Game::forever || guide.madeFor) return guide;
    if (!guidance_of(guide).is_in_order()) drop_what_only_forever_has(guide.dataset);
    if (*game == Game::anniversary) drop_talents(guide.dataset.classGuides);
    return guide;
}

}  // namespace tallowick
