#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "guide_steps.h"

// Reads what the texts of a step say: most guides name quests and levels only in sentences and links.
namespace tallowick {

// The number behind "quest=" in a link.
std::optional<std::uint32_t> quest_id_from_url(std::string_view url);

// The level from 1 to 60 right after the first occurrence of the marker.
std::optional<std::uint32_t> parse_level_after(std::string_view text, std::string_view marker);

// Names of quests are compared in this form. The second function also removes a part such as "(1/2)" from the
// end.
std::string quest_name_key(std::string_view name);
std::string strip_parenthetical(std::string_view key);

// The name of the quest that a step's text tells to accept or turn in, as quest_name_key() returns it.
std::optional<std::string> quest_key_from_step_text(std::string_view category, std::string_view text);

// The highest level in a step's text or in its section's title: 20 for "Level 10–20: The Barrens".
std::optional<std::uint32_t> highest_level_of_step(const GuideStep& step);

bool mentions_flight_path(const GuideStep& step);
bool is_way(const GuideStep& step);  // the step only leads to a place

}  // namespace tallowick
