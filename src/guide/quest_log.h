#pragma once

#include <vector>

#include "guide_progress.h"
#include "guide_steps.h"

// What the quests that the game reports say about a step.
namespace tallowick {

// Each quest once, ascending, without the 0 that stands for none.
std::vector<std::uint32_t> sorted_quest_ids(std::vector<std::uint32_t> ids);

bool is_completed(const GuideCompanionLive& live, std::uint32_t quest);
const GuideActiveQuestLive* find_active_quest(const GuideCompanionLive& live, std::uint32_t quest);

// Whether a step takes quests, does them or turns them in. Others only speak of them.
bool is_quest_step(const GuideStep& step);

// The quests that a step's objectives only advance on the way: they decide nothing.
std::vector<std::uint32_t> objective_quest_ids(
    const GuideStep& step, const std::optional<GuideRouteSettings>& settings);

// The quests that a step is about for a character, each once.
std::vector<std::uint32_t> collect_step_quest_ids(const GuideStep& step, const GuideRouteSettings& settings);

// The objectives that decide a step for a character.
std::vector<const GuideQuestObjective*> deciding_objectives(
    const GuideStep& step, const GuideRouteSettings& settings);

// Whether the quests, which are those of collect_step_quest_ids(), show that the step is done.
bool is_proved_done(const GuideStep& step, const GuideRouteSettings& settings,
    const std::vector<std::uint32_t>& quests, const GuideCompanionLive& live);

// Whether the quest log's text shows that every requirement that it mentions is met, such as "Mottled Boar
// slain: 10/10" for "Slay 10 Mottled Boars".
bool is_partly_satisfied(const std::vector<std::string>& requirements, std::string_view objectivesText);

}  // namespace tallowick
