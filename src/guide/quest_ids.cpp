/*
 * Collects the quests that a step names in its own fields, regardless of who plays it.
 * advanced_quests finds those that the objectives merely advance, and own_quest_ids takes them out
 * of the list for "objectives" steps.
 */
#include "quest_ids.h"

#include <algorithm>

#include "step_text.h"

namespace tallowick {
namespace {

using QuestIds = std::vector<std::uint32_t>;

void add_quest(QuestIds& ids, std::uint32_t id) {
    if (id != 0 && !is_among(ids, id)) ids.push_back(id);
}

// The quests that a step's objectives only advance on the way.
QuestIds advanced_quests(const GuideStep& step) {
    QuestIds advanced, decided;
    for (const auto& objective : each(step.questObjectives)) {
        const auto linked = quest_id_from_url(objective.sourceUrl.value_or(""));
        // Without a number in the field or the link, the id is 0, which add_quest drops.
        add_quest(objective.decides() ? decided : advanced, objective.questId.value_or(linked.value_or(0)));
    }
    // One deciding objective is enough: if quest 7 has one of each kind, it is not in the result,
    // and own_quest_ids keeps it.
    std::erase_if(advanced, [&](std::uint32_t id) { return is_among(decided, id); });
    return advanced;
}

}  // namespace

QuestIds sorted_quest_ids(QuestIds ids) {
    std::ranges::sort(ids);
    const auto repeated = std::ranges::unique(ids);
    ids.erase(repeated.begin(), repeated.end());
    std::erase(ids, 0u);
    return ids;
}

bool is_quest_step(const GuideStep& step) {
    constexpr std::string_view categories[] = {"accept", "objectives", "turn-in"};
    return is_among(categories, step.category);
}

QuestIds own_quest_ids(const GuideStep& step) {
    QuestIds ids;
    add_quest(ids, step.questId.value_or(0));
    for (const auto id : each(step.questIds)) add_quest(ids, id);
    if (step.category != "objectives") return ids;
    const auto advanced = advanced_quests(step);
    std::erase_if(ids, [&](std::uint32_t id) { return is_among(advanced, id); });
    return ids;
}

}  // namespace tallowick
