#pragma once

#include <string>

#include "companion_characters.h"
#include "guide_progress.h"

// The player marks steps on the page and in the game, often on both within one evening. Each side knows when
// it has last changed the mark of a step, so that the later change wins, step by step. The companion has the
// same rules in marks.lua.
namespace tallowick {

// Notes that the step's mark has changed now. The new time is always later than the old one, even if the
// clock was set back.
void note_changed_mark(GuideCharacterRecord& character, const std::string& step);
// The same for a mark that the player did not set. It gets the earliest such time, because the player may
// have changed the step in the game since the game's file was written.
void note_concluded_mark(GuideCharacterRecord& character, const std::string& step);
// Whether a mark has such an early time. Marks without a time count as well, because older programs did not
// tell who set them.
bool is_concluded(const GuideCharacterRecord& character, const std::string& step);

// Takes over the marks that were changed later in the game. Returns whether there were any. If one side has
// no times because an older version wrote it, all marks of the newer side are taken.
bool join_marks(GuideCharacterRecord& character, const CompanionGuideCharacter& seen);

}  // namespace tallowick
