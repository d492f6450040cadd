#pragma once

#include "companion_characters.h"
#include "leveling_pack.h"
#include "route.h"

// How a guide leads a character: asks the rules, and takes over what they answer.
namespace tallowick {

// There are two kinds of guides. The official guide and packs made from it have data for every step: its
// level, its place, which quest needs which, and where each race starts. Any other pack is followed in its
// author's order, also by races and classes that the official guide does not know. The companion tells them
// apart in the same way (`kindOfJourney`).
inline bool is_in_order(const ActiveGuide& guide) { return guide.dataset.id != officialGuide; }

// Adds the data that the rules need to a guide that was just loaded.
void prepare(ActiveGuide& guide);

// Whether characters of a side, "horde" or "alliance", can follow the guide.
bool is_for_side(const ActiveGuide& guide, std::string_view side);

// Whether the game's marks are for this guide. On another computer, the same pack can have another id.
bool belongs_to(const CompanionGuideCharacter& seen, const ActiveGuide& guide);

// A character for the rules, with what the game last said of it. `seen` is nullptr if it has said nothing.
GuideFollower as_follower(
    const GuideCharacterRecord& character, const CompanionGuideCharacter* seen, const ActiveGuide& guide);

// The steps with these ids.
GuideRoute find_steps(const ActiveGuide& guide, const std::vector<std::string>& ids);
// A character's steps in order. Empty if the guide cannot lead the character.
GuideRoute find_route(const ActiveGuide& guide, const std::optional<GuideRouteSettings>& settings);

// Marks the steps that the game's data prove for a character; with `catchUp` it marks more of them. Returns
// how many it marked.
std::size_t learn_from_game(GuideCharacterRecord& character, const CompanionGuideCharacter& seen,
    const ActiveGuide& guide, bool catchUp);
// Marks the steps that are too easy for a character of this level, and returns how many.
std::size_t catch_up(GuideCharacterRecord& character, const CompanionGuideCharacter* seen,
    const ActiveGuide& guide, std::uint32_t level);

// Marks the new steps of a newer guide as done if the character has passed them. Returns whether any mark has
// changed.
bool pass_new_steps(
    GuideCharacterRecord& character, const CompanionGuideCharacter* seen, const ActiveGuide& guide);

}  // namespace tallowick
