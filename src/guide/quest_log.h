#pragma once

#include <vector>

#include "guide_progress.h"
#include "guide_steps.h"

// What the game's data about a character tell of a step.
namespace tallowick {

// Sorts the ids and removes duplicates and 0, which means "no quest".
std::vector<std::uint32_t> sorted_quest_ids(std::vector<std::uint32_t> ids);

// Whether the character has completed the quest, or the same quest from another person.
bool is_completed(const GuideCompanionLive& live, std::uint32_t quest);
const GuideActiveQuestLive* find_active_quest(const GuideCompanionLive& live, std::uint32_t quest);

// Whether a step is for taking quests, doing them or turning them in. Other steps may only mention quests.
bool is_quest_step(const GuideStep& step);

// The quests of a step's objectives. Those that are only advanced on the way are left out, because they do
// not decide whether the step is done.
std::vector<std::uint32_t> objective_quest_ids(
    const GuideStep& step, const std::optional<GuideRouteSettings>& settings);

// The quests in the step's own fields, for all characters. Its objectives may have more.
std::vector<std::uint32_t> own_quest_ids(const GuideStep& step);

// The quests that a step is about for this character, without duplicates.
std::vector<std::uint32_t> collect_step_quest_ids(const GuideStep& step, const GuideRouteSettings& settings);

// The objectives that decide whether the step is done for this character.
std::vector<const GuideQuestObjective*> deciding_objectives(
    const GuideStep& step, const GuideRouteSettings& settings);

// Whether a step is a part of a quest that needs what the other parts give, and whether it only makes a thing
// of it.
bool comes_last(const GuideStep& step);
bool is_only_made(const GuideStep& step);

// Whether a step only starts a quest.
bool is_brief(const GuideStep& step, const GuideRouteSettings& settings);

bool is_here(const GuideStep& step, const GuideCompanionLive& live);
// Whether a step is still useful for a character that is in its zone but already too high for it.
bool is_worth_staying(const GuideStep& step, const GuideCompanionLive& live);

// Whether the quests of a step prove that it is done. Quests that the character leaves out do not count.
bool is_proved_done(const GuideStep& step, const GuideRouteSettings& settings,
    const std::vector<std::uint32_t>& quests, const GuideCompanionLive& live);

// Whether the text in the quest log shows that all requirements are met, such as "Mottled Boar slain: 10/10"
// for "Slay 10 Mottled Boars". Of several lines, the one with the most words of the requirement counts.
bool is_partly_satisfied(const std::vector<std::string>& requirements, std::string_view objectivesText);

}  // namespace tallowick
