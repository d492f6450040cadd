#pragma once

#include <string>
#include <string_view>

#include "guide_progress.h"
#include "leveling_pack.h"

// The two files by which the companion in the game gets the guide and what the player did here. They are Lua
// source.
namespace tallowick {

// The line of a data file that tells which pack and which version of the program it was made for.
std::string pack_marker(std::string_view packId);

// TallowickGuideData.lua: the whole guide.
std::string write_guide_data_lua(const ActiveGuide& guide);

// TallowickGuideSync.lua: route, progress and notes of every character that plays on the client. Another
// client's character may have the same name and realm.
std::string write_guide_sync_lua(const GuidePersistedState& state, std::string_view clientId);

}  // namespace tallowick
