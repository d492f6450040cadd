/*
 * Fills in what steps leave out: quest ids, levels and essential marks. Quest ids come first from
 * links in objectives and places, then from quest names, which are collected over the whole step
 * list so that one step's link can help another. Levels come from the step's text, section or
 * path, then from the route, and last from the step before. The two entry functions at the end run
 * these passes in a fixed order. Values that a step already has are kept, except that the id of a
 * copied step in a pack is changed.
 */
#include "normalize_dataset.h"

#include <algorithm>
#include <set>
#include <unordered_map>

#include "leveling_pack.h"
#include "quest_ids.h"
#include "route.h"
#include "step_text.h"
#include "text.h"

namespace tallowick {
namespace {

using QuestIds = std::vector<std::uint32_t>;

// For each kind of quest step, the purpose that its places have.
struct QuestPurpose {
    std::string_view category, purpose;
};
// A step whose category has no row here gets no quest from the links of its places.
constexpr QuestPurpose questPurposes[] = {
    {"accept", "pick up"}, {"turn-in", "turn in"}, {"objectives", "objective location"}};

// Used by read_level when neither the text nor the section gives a level. The path must match
// exactly.
constexpr std::pair<std::string_view, std::uint32_t> dungeonLevels[] = {
    {"dungeon-rfc", 15}, {"dungeon-wc", 20}, {"dungeon-rol", 19}, {"dungeon-sfk", 22}, {"dungeon-bfd", 29}};

template <class Change>
void change_objectives(GuideStep& step, Change change) {
    if (!step.questObjectives) return;
    for (auto& objective : *step.questObjectives) change(objective);
}

// An id that the objective already has wins over its link.
void read_objective_links(GuideStep& step) {
    change_objectives(step, [](GuideQuestObjective& objective) {
        if (!objective.questId && objective.sourceUrl)
            objective.questId = quest_id_from_url(*objective.sourceUrl);
    });
}

// Returns each linked quest once, in the order of the places. Two places that link to the same
// quest thus count as one quest for the caller. `serves` gets the purpose in lower case, or "" if
// the place has none.
template <class Serves>
QuestIds linked_quests(const GuideStep& step, Serves serves) {
    QuestIds ids;
    for (const auto& location : each(step.locations)) {
        if (!location.sourceUrl || !serves(lower(location.purpose.value_or("")))) continue;
        const auto id = quest_id_from_url(*location.sourceUrl);
        if (id && !is_among(ids, *id)) ids.push_back(*id);
    }
    return ids;
}

// Reads quest ids from the links of a step's places. Links with the right purpose come first.
void read_location_links(GuideStep& step) {
    const auto row = std::ranges::find(questPurposes, step.category, &QuestPurpose::category);
    const auto& objectives = each(step.questObjectives);
    // The missing row is tested first, so below this check `row` can be dereferenced. A deciding
    // objective that got its id from read_objective_links also counts as known.
    const bool isKnown =
        row == std::end(questPurposes) || step.questId || !each(step.questIds).empty() ||
        std::ranges::any_of(objectives, [](const auto& it) { return it.decides() && it.questId; });
    if (isKnown) return;

    // For an "accept" step with a "Pick up" link to quest 10 and a "turn in" link to quest 20,
    // this finds only 10. Without the first link, the second search finds 20.
    auto ids = linked_quests(step, [&](const auto& purpose) { return purpose == row->purpose; });
    if (ids.empty())
        ids = linked_quests(step, [](const auto& purpose) { return purpose != "progress location"; });
    if (ids.size() > 1) step.questIds = std::move(ids);
    if (ids.size() != 1) return;
    step.questId = ids.front();
    // If two objectives decide, the link does not tell which of them it is for, so neither gets
    // the id here. Their names may still find it later.
    if (std::ranges::count_if(objectives, &GuideQuestObjective::decides) != 1) return;
    change_objectives(step, [&](GuideQuestObjective& objective) {
        if (objective.decides()) objective.questId = step.questId;
    });
}

// Quests by name. If two quests have the same name, it is not used.
class QuestNames {
public:
    void register_quest_name(std::string_view name, std::uint32_t id) {
        const auto key = quest_name_key(name);
        if (id == 0 || key.empty()) return;
        enter(key, id);
        // Keys that differ only in what strip_parenthetical removes share this entry. With
        // different ids the shared entry becomes ambiguous, but the full keys still work.
        if (const auto whole = strip_parenthetical(key); !whole.empty()) enter(whole, id);
    }

    // Gives nullopt both for an unknown and for an ambiguous name. The stripped key is tried only
    // if the full key has no entry, so an ambiguous full key is final.
    std::optional<std::uint32_t> find(const std::string& key) const {
        auto found = ids_.find(key);
        if (found == ids_.end()) found = ids_.find(strip_parenthetical(key));
        return found == ids_.end() ? std::nullopt : found->second;
    }

private:
    // The first id is kept until a different one comes, then the entry stays empty: ids 10, 20, 10
    // end with no id.
    void enter(const std::string& key, std::uint32_t id) {
        auto& kept = ids_.try_emplace(key, id).first->second;
        if (kept != id) kept.reset();
    }

    // An empty value marks an ambiguous name. Erasing the entry instead would let the next
    // registration make the name look unique again.
    std::unordered_map<std::string, std::optional<std::uint32_t>> ids_;
};

// A step with several quests gives none, because its text could not be tied to one of them.
std::optional<std::uint32_t> only_quest(const GuideStep& step) {
    if (step.questId) return step.questId;
    const auto& ids = each(step.questIds);
    return ids.size() == 1 ? std::optional(ids.front()) : std::nullopt;
}

QuestNames collect_quest_names(const std::vector<GuideStep>& steps) {
    QuestNames names;
    for (const auto& step : steps) {
        for (const auto& objective : each(step.questObjectives)) {
            if (objective.questId) names.register_quest_name(objective.quest, *objective.questId);
        }
        const auto id = only_quest(step);
        const auto key = id ? quest_key_from_step_text(step.category, step.text) : std::nullopt;
        if (key) names.register_quest_name(*key, *id);
    }
    return names;
}

// Objectives are looked up even if the step has its quest. The step's own text is used only if it
// has no quest at all.
void find_quests_by_name(GuideStep& step, const QuestNames& names) {
    change_objectives(step, [&](GuideQuestObjective& objective) {
        if (!objective.questId) objective.questId = names.find(quest_name_key(objective.quest));
    });
    if (step.questId || !each(step.questIds).empty()) return;
    if (const auto key = quest_key_from_step_text(step.category, step.text)) step.questId = names.find(*key);
}

// The first source that gives a level wins: a step on path "dungeon-wc" gets 20 only if its text
// and section give none. The searched words are in lower case, so the texts are lowered first.
// Without a match the level stays empty for fill_levels.
void read_level(GuideStep& step) {
    if (step.targetLevel) return;
    const auto text = lower(step.text);
    step.targetLevel = parse_level_after(text, "train level ");
    if (!step.targetLevel) step.targetLevel = parse_level_after(text, "reach level ");
    if (!step.targetLevel) step.targetLevel = parse_level_after(lower(step.section), "level ");
    if (step.targetLevel || !step.path) return;
    for (const auto& [path, level] : dungeonLevels) {
        if (path == *step.path) step.targetLevel = level;
    }
}

// A step is essential if it opens a flight path, has a place marked as essential, or is for a quest of one
// class. A journey is not: where its ship leaves is marked so that the companion shows that place.
void mark_essential(GuideStep& step) {
    const bool opensFlight =
        (step.category == "travel" || step.category == "note") && mentions_flight_path(step);
    const auto isEssential = [](const GuideLocation& location) { return location.essential == true; };
    const bool hasEssentialPlace = !is_way(step) && std::ranges::any_of(each(step.locations), isEssential);
    const bool isClassQuest =
        is_quest_step(step) && step.audience && each(step.audience->classes).size() == 1;
    // Only ever sets the mark, so one that the author gave stays even if none of the three reasons
    // holds.
    if (opensFlight || hasEssentialPlace || isClassQuest) step.essential = true;
}

// Gives the steps without a level that of the characters who reach them. A step that is on no route has the
// level of the step before it.
void fill_levels(GuideDataset& dataset) {
    auto& steps = dataset.steps;
    if (std::ranges::all_of(steps, [](const GuideStep& step) { return step.targetLevel.has_value(); }))
        return;
    const ActiveGuide guide{.dataset = dataset};
    const auto reached = guide.rules.find_reached_levels(guide, standard_routes()).levels;
    std::uint32_t carried = 1;
    // A step's own level goes before the reached one. For steps with level 5, with only a reached
    // level of 7, and with neither, the result is 5, 7, 7. Steps before the first known level get
    // 1.
    for (auto& step : steps) {
        const auto level = reached.find(step.id);
        carried = step.targetLevel.value_or(level == reached.end() ? carried : level->second);
        step.targetLevel = carried;
    }
}

// Each pass must finish for all steps before the next one starts. Names collected too early would
// miss ids from links in later steps.
void find_quests(std::vector<GuideStep>& steps) {
    std::ranges::for_each(steps, read_objective_links);
    std::ranges::for_each(steps, read_location_links);
    const auto names = collect_quest_names(steps);
    for (auto& step : steps) find_quests_by_name(step, names);
}

// Marks are stored by step id, but authors copy steps and forget to change the id. So copies get new ids.
void tell_apart(std::vector<GuideStep>& steps) {
    std::set<std::string> ids;
    for (auto& step : steps) {
        const auto id = step.id;
        // The suffix is added to the first id, not to the last try: three steps "a" become "a",
        // "a-2" and "a-3". A number that is already taken is passed over.
        for (int copy = 2; !ids.insert(step.id).second; ++copy) step.id = id + "-" + std::to_string(copy);
    }
}

}  // namespace

GuideDataset normalize_dataset_steps(GuideDataset dataset) {
    find_quests(dataset.steps);
    std::ranges::for_each(dataset.steps, read_level);
    std::ranges::for_each(dataset.steps, mark_essential);
    // Must come after read_level, since it keeps the levels found there and carries them on to
    // later steps.
    fill_levels(dataset);
    return dataset;
}

GuideDataset normalize_pack_steps(GuideDataset dataset) {
    tell_apart(dataset.steps);
    find_quests(dataset.steps);
    std::ranges::for_each(dataset.steps, mark_essential);
    return dataset;
}

}  // namespace tallowick
