#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "guide_steps.h"

// What the words of a step say: guides name quests and levels mostly in prose and in links.
namespace tallowick {

// The number behind "quest=" in a link.
std::optional<std::uint32_t> quest_id_from_url(std::string_view url);

// The level from 1 to 60 that stands right behind the marker's first occurrence.
std::optional<std::uint32_t> parse_level_after(std::string_view text, std::string_view marker);

// The form in which names of quests are compared, and the same without a part such as "(1/2)" at its end.
std::string quest_name_key(std::string_view name);
std::string strip_parenthetical(std::string_view key);

// The quest that a step tells to accept or to turn in, as quest_name_key() gives it.
std::optional<std::string> quest_key_from_step_text(std::string_view category, std::string_view text);

// "Reach level 12" and "Train level 12"; for a trainer's step the level may stand in its section's title.
std::optional<std::uint32_t> reach_level_of_step(const GuideStep& step);
std::optional<std::uint32_t> train_level_of_step(const GuideStep& step);

// The highest level that a step says to be for, itself or in its section's title: 20 for "Level 10–20: The
// Barrens".
std::optional<std::uint32_t> highest_level_of_step(const GuideStep& step);

// A town's name for comparing: in lower case and without its article, which the game often leaves out.
std::string bare_town(std::string_view name);

// The place of "Set your hearthstone to ", as bare_town() gives it; empty when there is none.
std::string hearthstone_of_step(const GuideStep& step);

bool mentions_flight_path(const GuideStep& step);
bool is_way(const GuideStep& step);  // only leads somewhere

}  // namespace tallowick
