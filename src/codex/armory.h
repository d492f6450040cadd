#pragma once

#include <functional>
#include <optional>

#include "lua.h"
#include "sync_records.h"

namespace tallowick {

// Reads one of the companion's characters. If it has no realm, `syncRealm` is used. Returns nothing for a
// character without a name.
std::optional<OutgoingArmoryCharacter> build_armory_character(
    const LuaValue& character, const std::optional<std::string>& syncRealm);

// Adds the characters that are new or have changed since the file was last read, if `are_ours` accepts them.
// `newest` has the newest times from all files.
void collect_armory_characters(const LuaTable& characters, const std::optional<std::string>& syncRealm,
    const std::function<bool(const LuaTable& character)>& are_ours, FileSyncCursor& cursor,
    KnownTimes& newest, std::vector<OutgoingArmoryCharacter>& found);

}  // namespace tallowick
