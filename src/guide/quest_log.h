#pragma once

#include <vector>

#include "guide_progress.h"
#include "guide_steps.h"

// What the game reports of a character says about a step.
namespace tallowick {

// Each quest once, ascending, without the 0 that stands for none.
std::vector<std::uint32_t> sorted_quest_ids(std::vector<std::uint32_t> ids);

// Also for those who have the same errand from somebody else.
bool is_completed(const GuideCompanionLive& live, std::uint32_t quest);
const GuideActiveQuestLive* find_active_quest(const GuideCompanionLive& live, std::uint32_t quest);

// Whether a step takes quests, does them or turns them in. Others only speak of them.
bool is_quest_step(const GuideStep& step);

// The quests that a step's objectives only advance on the way: they decide nothing.
std::vector<std::uint32_t> objective_quest_ids(
    const GuideStep& step, const std::optional<GuideRouteSettings>& settings);

// The quests that the step itself names, whoever follows it; its objectives may have more.
std::vector<std::uint32_t> own_quest_ids(const GuideStep& step);

// The quests that a step is about for a character, each once.
std::vector<std::uint32_t> collect_step_quest_ids(const GuideStep& step, const GuideRouteSettings& settings);

// The objectives that decide a step for a character.
std::vector<const GuideQuestObjective*> deciding_objectives(
    const GuideStep& step, const GuideRouteSettings& settings);

// Whether a step only begins something, or is one part of it.
bool is_brief(const GuideStep& step, const GuideRouteSettings& settings);

bool is_here(const GuideStep& step, const GuideCompanionLive& live);
// Whether a step brings a character on who is too high for it, but there.
bool is_worth_staying(const GuideStep& step, const GuideCompanionLive& live);

// Whether a step's quests show that it is done: those of collect_step_quest_ids(), or of them the ones that
// the character does not do without.
bool is_proved_done(const GuideStep& step, const GuideRouteSettings& settings,
    const std::vector<std::uint32_t>& quests, const GuideCompanionLive& live);

// Whether the quest log's text shows that every requirement that it mentions is met, such as "Mottled Boar
// slain: 10/10" for "Slay 10 Mottled Boars".
bool is_partly_satisfied(const std::vector<std::string>& requirements, std::string_view objectivesText);

}  // namespace tallowick
