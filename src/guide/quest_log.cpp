/*
 * Compares steps with the character's quest log and finished quests to tell whether a step is
 * done. A step's quests are collected for the character's settings, and is_proved_done checks them
 * against the live data, by objectives where the step has deciding ones. An objective is judged by
 * the quest's state, by its proofs or, without those, by the words that its requirements share
 * with the lines of the log. is_completed and find_active_quest also accept a quest's twins.
 */
#include "quest_log.h"

#include <algorithm>
#include <ranges>

#include "quest_chains.h"
#include "route.h"
#include "step_text.h"
#include "text.h"

namespace tallowick {
namespace {

using QuestIds = std::vector<std::uint32_t>;

std::uint32_t quest_of(const GuideQuestObjective& objective) {
    if (objective.questId) return *objective.questId;
    return quest_id_from_url(objective.sourceUrl.value_or("")).value_or(0);
}

void add_quest(QuestIds& ids, std::uint32_t id) {
    if (id != 0 && !is_among(ids, id)) ids.push_back(id);
}

const QuestIds& twins_of(std::uint32_t quest) {
    static const QuestIds none;
    const auto twins = quest_twins().find(quest);
    return twins == quest_twins().end() ? none : twins->second;
}

// Words that tell how or where, not what. find_stems drops them, because otherwise they would
// count as matches with a line of the log.
constexpr std::string_view stopWords[] = {"kill",
    "loot",
    "collect",
    "gather",
    "find",
    "from",
    "near",
    "around",
    "inside",
    "outside",
    "north",
    "south",
    "east",
    "west",
    "northern",
    "southern",
    "eastern",
    "western",
    "during",
    "first",
    "loop",
    "with",
    "then",
    "into",
    "their",
    "your"};

// Removes one ending, the longer first: "torches" becomes "torch", and "apples" becomes "appl",
// which is still found in "apple".
std::string_view singular(std::string_view word) {
    for (const std::string_view ending : {"es", "s"}) {
        if (word.ends_with(ending)) return word.substr(0, word.size() - ending.size());
    }
    return word;
}

// The first letters of each word that names a requirement. They are compared instead of whole words, which
// may have another ending in the quest log.
std::vector<std::string> find_stems(std::string_view requirement) {
    constexpr std::size_t shortest = 4;
    std::vector<std::string> stems;
    auto text = replace_all(replace_all(requirement, "'", ""), "’", "");
    // Digits and letters beyond ASCII become blanks, so a requirement in Chinese has no stems and
    // matches no line.
    std::ranges::replace_if(text, [](char c) { return !is_ascii_letter(c); }, ' ');
    for (const auto word : split_words(text)) {
        const auto stem = singular(word);
        // The length counts after the ending is cut: "boars" gives "boar", while "rats" gives
        // "rat" and is dropped. The caller must pass lower case, since the stop words are in lower
        // case.
        const bool counts =
            stem.size() >= shortest && !is_among(stopWords, word) && !is_among(stopWords, stem);
        if (counts && !is_among(stems, stem)) stems.emplace_back(stem);
    }
    return stems;
}

// Reads the first count in a line of the quest log, such as "10/10". Chinese clients write no blank before
// it.
bool shows_full_count(std::string_view line) {
    for (auto slash = line.find('/'); slash != std::string_view::npos; slash = line.find('/', slash + 1)) {
        const auto before = line.substr(0, slash), after = line.substr(slash + 1);
        const auto digits = before.substr(before.find_last_not_of("0123456789") + 1);
        const auto got = parse_whole<std::uint32_t>(digits);
        const auto needed =
            parse_whole<std::uint32_t>(after.substr(0, after.find_first_not_of("0123456789")));
        // The first usable count decides, even if a later one is full. In "and/or 3/10", the first
        // slash has no number after it, so the search goes on to 3 of 10 and returns false.
        if (got && needed && *needed > 0) return *got >= *needed;
    }
    return false;
}

bool is_given(const GuidePartProof& proof, const GuideActiveQuestLive& quest) {
    if (proof.line) {
        const auto lines = split(quest.objectivesText.value_or(""), ';');
        return *proof.line <= lines.size() && shows_full_count(lines[*proof.line - 1]);
    }
    const auto has = [&](const std::optional<std::uint32_t>& item, std::uint32_t count) {
        const auto found = quest.items.find(std::to_string(item.value_or(0)));
        return found != quest.items.end() && found->second >= count;
    };
    return has(proof.item, proof.count.value_or(1)) || has(proof.madeInto, 1);
}

std::vector<std::string_view> split_at_and(std::string_view text) {
    constexpr std::string_view separator = " and ";
    std::vector<std::string_view> parts;
    for (auto end = text.find(separator); end != std::string_view::npos; end = text.find(separator)) {
        parts.push_back(text.substr(0, end));
        text.remove_prefix(end + separator.size());
    }
    parts.push_back(text);
    return parts;
}

bool is_objective_met(const GuideQuestObjective& objective, const GuideCompanionLive& live) {
    if (!objective.questId) return false;
    // Comes before the search in the log, because a quest that was turned in is no longer there.
    if (is_completed(live, *objective.questId)) return true;
    const auto* quest = find_active_quest(live, *objective.questId);
    if (!quest) return false;
    // To start a quest, having it in the log is enough; actions other than "partial" need the
    // whole quest complete.
    if (quest->complete || objective.action == "start") return true;
    if (objective.action != "partial") return false;
    if (!objective.proof)
        return is_partly_satisfied(objective.requirements, quest->objectivesText.value_or(""));
    return std::ranges::all_of(*objective.proof, [&](const auto& proof) { return is_given(proof, *quest); });
}

}  // namespace

QuestIds sorted_quest_ids(QuestIds ids) {
    std::ranges::sort(ids);
    const auto repeated = std::ranges::unique(ids);
    ids.erase(repeated.begin(), repeated.end());
    std::erase(ids, 0u);
    return ids;
}

bool is_completed(const GuideCompanionLive& live, std::uint32_t quest) {
    const auto isDone = [&](std::uint32_t id) {
        // Needs completedQuestIds in ascending order, or finished quests are missed.
        return std::ranges::binary_search(live.completedQuestIds, id);
    };
    return isDone(quest) || std::ranges::any_of(twins_of(quest), isDone);
}

const GuideActiveQuestLive* find_active_quest(const GuideCompanionLive& live, std::uint32_t quest) {
    const auto isMeant = [&](const GuideActiveQuestLive& logged) {
        return logged.questId == quest || is_among(twins_of(quest), logged.questId);
    };
    // The entry can be a twin with another id than the one asked for. The returned pointer is only
    // valid while live.activeQuests is unchanged.
    const auto found = std::ranges::find_if(live.activeQuests, isMeant);
    return found == live.activeQuests.end() ? nullptr : &*found;
}

bool is_quest_step(const GuideStep& step) {
    constexpr std::string_view categories[] = {"accept", "objectives", "turn-in"};
    return is_among(categories, step.category);
}

// Returns only the quests that the objectives advance without deciding them. Without settings, the
// objectives of all audiences count.
std::vector<std::uint32_t> objective_quest_ids(
    const GuideStep& step, const std::optional<GuideRouteSettings>& settings) {
    QuestIds advanced, decided;
    for (const auto& objective : each(step.questObjectives)) {
        if (settings && !audience_matches(objective.audience, *settings)) continue;
        add_quest(objective.decides() ? decided : advanced, quest_of(objective));
    }
    std::erase_if(advanced, [&](std::uint32_t id) { return is_among(decided, id); });
    return advanced;
}

std::vector<std::uint32_t> own_quest_ids(const GuideStep& step) {
    const auto advanced = step.category == "objectives" ? objective_quest_ids(step, std::nullopt)
                                                        : std::vector<std::uint32_t>();
    std::vector<std::uint32_t> ids;
    const auto add = [&](std::uint32_t id) {
        if (id != 0 && !is_among(advanced, id) && !is_among(ids, id)) ids.push_back(id);
    };
    add(step.questId.value_or(0));
    std::ranges::for_each(each(step.questIds), add);
    return ids;
}

std::vector<std::uint32_t> collect_step_quest_ids(const GuideStep& step, const GuideRouteSettings& settings) {
    QuestIds ids;
    add_quest(ids, step.questId.value_or(0));
    for (const auto id : each(step.questIds)) add_quest(ids, id);
    for (const auto* objective : deciding_objectives(step, settings)) add_quest(ids, quest_of(*objective));
    // The step's own fields may also name a quest that it only advances. With questIds 12 and 15,
    // an objective that decides 15 and one that merely advances 12, the result is 15 alone.
    if (step.category == "objectives") {
        const auto advanced = objective_quest_ids(step, settings);
        std::erase_if(ids, [&](std::uint32_t id) { return is_among(advanced, id); });
    }
    return ids;
}

std::vector<const GuideQuestObjective*> deciding_objectives(
    const GuideStep& step, const GuideRouteSettings& settings) {
    std::vector<const GuideQuestObjective*> deciding;
    for (const auto& objective : each(step.questObjectives)) {
        if (objective.decides() && audience_matches(objective.audience, settings))
            deciding.push_back(&objective);
    }
    return deciding;
}

bool comes_last(const GuideStep& step) {
    return std::ranges::any_of(each(step.questObjectives), [](auto& it) { return it.comesLast == true; });
}

bool is_only_made(const GuideStep& step) {
    const auto isThing = [](const GuidePartProof& proof) { return proof.item.has_value(); };
    // comes_last is false without objectives, so all_of cannot make an empty list count. One proof
    // by an item is enough for each objective.
    return comes_last(step) && std::ranges::all_of(each(step.questObjectives),
                                   [&](auto& it) { return std::ranges::any_of(each(it.proof), isThing); });
}

bool is_brief(const GuideStep& step, const GuideRouteSettings& settings) {
    constexpr std::string_view briefActions[] = {"start", "follow"};
    const auto objectives = deciding_objectives(step, settings);
    return step.category == "objectives" && !objectives.empty() &&
           std::ranges::all_of(objectives, [&](auto* it) { return is_among(briefActions, it->action); });
}

bool is_here(const GuideStep& step, const GuideCompanionLive& live) {
    return std::ranges::any_of(
        each(step.locations), [&](const GuideLocation& it) { return it.zone == live.zone; });
}

bool is_worth_staying(const GuideStep& step, const GuideCompanionLive& live) {
    constexpr std::uint32_t instructive = 4;
    // With a target of 10, the step is worth it up to level 14. Without a target it is treated as
    // one for level 1, so up to level 5.
    return step.targetLevel.value_or(1) + instructive >= live.level && is_here(step, live);
}

bool is_proved_done(const GuideStep& step, const GuideRouteSettings& settings,
    const std::vector<std::uint32_t>& quests, const GuideCompanionLive& live) {
    const auto completed = [&](std::uint32_t id) { return is_completed(live, id); };
    // An empty list of quests passes here too, so callers must make sure that there is one, as
    // mark_proved_steps does.
    if (std::ranges::all_of(quests, completed)) return true;
    if (step.category == "accept") {
        return std::ranges::all_of(
            quests, [&](std::uint32_t id) { return completed(id) || find_active_quest(live, id); });
    }
    if (step.category != "objectives") return false;

    const auto objectives = deciding_objectives(step, settings);
    const auto isMetOrUnwanted = [&](const GuideQuestObjective* it) {
        // Objectives for quests outside the list do not hold the step back, while one without a
        // quest number is never met and does.
        return (it->questId && !is_among(quests, *it->questId)) || is_objective_met(*it, live);
    };
    if (!objectives.empty()) return std::ranges::all_of(objectives, isMetOrUnwanted);
    return std::ranges::all_of(quests, [&](std::uint32_t id) {
        const auto* quest = find_active_quest(live, id);
        return completed(id) || (quest && quest->complete);
    });
}

// Each part of a requirement looks for the lines that share the most stems with it. Take "Collect
// 8 boar tusks and 4 feathers" and a log with "Boar Tusk: 8/8;Feather: 2/4". The first part shares
// "boar" and "tusk" with the first line, which is full. The second shares "feather" with the other
// line, which is at 2 of 4, so the result is false.
bool is_partly_satisfied(const std::vector<std::string>& requirements, std::string_view objectivesText) {
    const auto lowered = lower(objectivesText);
    const auto lines = split(lowered, ';');
    bool satisfied = false;
    for (const auto& requirement : requirements) {
        const auto wanted = lower(requirement);
        for (const auto part : split_at_and(wanted)) {
            const auto stems = find_stems(part);
            const auto count_common = [&](std::string_view line) {
                return std::ranges::count_if(stems, [&](const auto& stem) { return contains(line, stem); });
            };
            // max needs at least one line, so this relies on split returning one even for an empty
            // text.
            const auto most = std::ranges::max(std::views::transform(lines, count_common));
            // A part without a match is passed over. If no part has one, satisfied stays false and
            // nothing is proved.
            if (most == 0) continue;
            satisfied = std::ranges::any_of(
                lines, [&](auto line) { return count_common(line) == most && shows_full_count(line); });
            if (!satisfied) return false;
        }
    }
    return satisfied;
}

}  // namespace tallowick
