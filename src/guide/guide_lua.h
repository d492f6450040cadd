#pragma once

#include <string>
#include <string_view>

#include "guide_progress.h"
#include "leveling_pack.h"

// Makes the two Lua files that bring the guide and the player's progress to the companion in the game.
namespace tallowick {

// The line of a data file that names the pack and the program's version.
std::string pack_marker(std::string_view packId);

// TallowickGuideData.lua: the whole guide.
std::string write_guide_data_lua(const ActiveGuide& guide);

// TallowickGuideSync.lua: route, progress and notes of every character of the client. Characters of other
// clients are left out, since they may have the same name and realm.
std::string write_guide_sync_lua(const GuidePersistedState& state, std::string_view clientId);

}  // namespace tallowick
