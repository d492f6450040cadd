#pragma once

#include <cstdint>
#include <unordered_map>
#include <vector>

namespace tallowick {

// What must be done before a quest is offered, by the quest's id: of each list, one quest.
const std::unordered_map<std::uint32_t, std::vector<std::vector<std::uint32_t>>>& quest_chains();

// The quests that end another one's offer, by that one's id: once one of them is taken, nobody gives it any
// more.
const std::unordered_map<std::uint32_t, std::vector<std::uint32_t>>& quest_closings();

// The same errands from other people, by the quest's id: only one of them can be done.
const std::unordered_map<std::uint32_t, std::vector<std::uint32_t>>& quest_twins();

}  // namespace tallowick
