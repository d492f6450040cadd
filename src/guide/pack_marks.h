#pragma once

#include "companion_characters.h"

// Every character has its own marks and notes in each leveling pack. Those of the active pack are the
// character's `progress`, `stepNotes` and so on, those of all others lie in `packs`.
namespace tallowick {

// Makes this the active pack of all characters. Their marks in the former one are put aside, and they get
// those that they have in this one.
void change_pack(GuidePersistedState& state, const std::string& packId);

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
