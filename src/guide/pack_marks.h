#pragma once

#include "companion_characters.h"

// Every character has its own marks and notes in each leveling pack. Those of the active pack are the
// character's `progress`, `stepNotes` and so on, those of all others lie in `packs`.
namespace tallowick {

// Puts the marks of the pack `from` aside, and gives the character those that it has in the pack `to`.
void change_pack(GuideCharacterRecord& character, const std::string& from, const std::string& to);

// The character's marks in a pack that is not active. Empty if there are none.
PackMarks marks_in(const GuideCharacterRecord& character, std::string_view pack);
// Shows a copy of a character with its marks from such a pack.
void show_marks(GuideCharacterRecord& copy, std::string_view pack);
// Stores what has changed in that copy.
void keep_marks(GuideCharacterRecord& character, std::string_view pack, const GuideCharacterRecord& copy);

// Whether the game has sent marks for a pack that is no longer active, and they are newer than those that are
// kept.
bool has_late_marks(const GuideCharacterRecord& character, const CompanionGuideCharacter& seen);
void keep_late_marks(GuideCharacterRecord& character, const CompanionGuideCharacter& seen);

// The ids of all packs, except for the active one, in which characters have marks.
std::set<std::string> packs_with_marks(const GuidePersistedState& state);

}  // namespace tallowick
