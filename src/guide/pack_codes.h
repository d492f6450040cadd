#pragma once

#include <string>
#include <string_view>

#include "leveling_pack.h"

// The forms in which players share leveling packs: JSON, or one line that begins with "TWG1:".
namespace tallowick {

bool is_share_code(std::string_view text);
std::string encode_pack_share_code(const LevelingPackFile& file);

// Reads a share code, a pack's JSON or a guide's JSON. Throws a Failure that says what is wrong with it.
LevelingPackFile parse_leveling_pack_input(std::string_view text);

}  // namespace tallowick
