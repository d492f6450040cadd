#pragma once

#include <cstdint>
#include <unordered_map>
#include <vector>

namespace tallowick {

// Whether only WoW Forever has a quest: their ids begin far above those of the older games.
constexpr bool is_of_forever(std::uint32_t quest) { return quest >= 70'000; }

// For each quest, what must be done before it is offered: one quest of each list. In older games, lists with
// nothing but quests of WoW Forever do not count.
const std::unordered_map<std::uint32_t, std::vector<std::vector<std::uint32_t>>>& quest_chains();

// For each quest, the quests that exclude it: once the character takes one of them, the quest is no longer
// offered.
const std::unordered_map<std::uint32_t, std::vector<std::uint32_t>>& quest_closings();

// Quests that several people offer under different ids, by each of the ids. A character can only do one of
// them.
const std::unordered_map<std::uint32_t, std::vector<std::uint32_t>>& quest_twins();

}  // namespace tallowick
