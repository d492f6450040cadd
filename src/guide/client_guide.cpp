#include "client_guide.h"

#include <algorithm>
#include <map>
#include <set>

#include "flavors.h"
#include "guide_steps.h"
#include "text.h"

namespace tallowick {
namespace {

constexpr ByGame<bool> hasOldWorld{
    .retail = false, .mists = false, .anniversary = true, .era = true, .forever = true};

// What players choose from when they publish a pack. Of the other names no client is left.
constexpr std::pair<std::string_view, Game> packFlavors[] = {{"forever", Game::forever},
    {"classic_era", Game::era},
    {"classic", Game::era},
    {"anniversary", Game::anniversary},
    {"tbc", Game::anniversary},
    {"mists", Game::mists},
    {"retail", Game::retail}};

// WoW Forever counts its own quests on from where the older games have long ended.
bool is_of_forever(std::uint32_t quest) { return quest >= 70'000; }

std::vector<std::uint32_t> quests_of(const GuideStep& step) {
    auto quests = each(step.questIds);
    if (step.questId) quests.push_back(*step.questId);
    return quests;
}

// What the quests are called, as far as steps with objectives tell it.
std::map<std::uint32_t, std::string> names_of_new_quests(const std::vector<GuideStep>& steps) {
    std::map<std::uint32_t, std::string> names;
    for (const auto& step : steps) {
        for (const auto& objective : each(step.questObjectives)) {
            if (is_of_forever(objective.questId.value_or(0))) names[*objective.questId] = objective.quest;
        }
    }
    return names;
}

// "Accept A, B and C from X." without one of the names.
std::string without_name(std::string text, const std::string& name) {
    for (const auto& listed : {name + " and ", " and " + name, name + ", ", ", " + name}) {
        const auto found = text.find(listed);
        if (found != std::string::npos) return text.erase(found, listed.size());
    }
    return text;
}

void drop_new_quests(GuideStep& step, const std::map<std::uint32_t, std::string>& names) {
    for (const auto quest : quests_of(step)) {
        const auto name = names.find(quest);
        if (is_of_forever(quest) && name != names.end()) step.text = without_name(step.text, name->second);
    }
    if (step.questId && is_of_forever(*step.questId)) step.questId.reset();
    if (step.questIds) std::erase_if(*step.questIds, is_of_forever);
    if (step.questObjectives) {
        std::erase_if(
            *step.questObjectives, [](const auto& it) { return is_of_forever(it.questId.value_or(0)); });
    }
}

void drop_what_only_forever_has(GuideDataset& guide) {
    const auto names = names_of_new_quests(guide.steps);
    const auto isNew = [](const GuideStep& step) {
        const auto quests = quests_of(step);
        return !quests.empty() && std::ranges::all_of(quests, is_of_forever);
    };
    // A dungeon of which no quest is left is not there.
    std::set<std::string> paths;
    for (const auto& step : guide.steps) {
        if (!isNew(step) && !quests_of(step).empty()) paths.insert(step.path.value_or(""));
    }
    std::erase_if(guide.steps,
        [&](const GuideStep& step) { return isNew(step) || (step.path && !paths.contains(*step.path)); });
    for (auto& step : guide.steps) drop_new_quests(step, names);
}

}  // namespace

std::optional<Game> game_of_pack(std::string_view packFlavor) {
    const auto named =
        std::ranges::find(packFlavors, lower(trim(packFlavor)), &std::pair<std::string_view, Game>::first);
    return named == std::end(packFlavors) ? std::nullopt : std::optional(named->second);
}

bool serves_client(std::string_view packFlavor, Flavor client) {
    const auto madeFor = game_of_pack(packFlavor), here = traits_of(client).game;
    return madeFor == here || !madeFor || !here || (hasOldWorld[*madeFor] && hasOldWorld[*here]);
}

GuideDataset guide_in(GuideDataset guide, std::optional<Game> game) {
    if (!game || *game == Game::forever) return guide;
    drop_what_only_forever_has(guide);
    if (*game != Game::anniversary) return guide;
    for (auto& plan : guide.classGuides) {
        for (auto& spec : plan.specs) spec.talents.clear();
    }
    return guide;
}

}  // namespace tallowick
