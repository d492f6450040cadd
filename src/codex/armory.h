#pragma once

#include <functional>
#include <optional>

#include "lua.h"
#include "sync_records.h"

namespace tallowick {

// One of the companion's characters, without which `syncRealm` is the realm. Nothing for one without a name.
std::optional<OutgoingArmoryCharacter> build_armory_character(
    const LuaValue& character, const std::optional<std::string>& syncRealm);

// Adds the characters that are new or changed since the file was read last, as far as they `are_ours`.
// `newest` holds the times of what all files have told of them.
void collect_armory_characters(const LuaTable& characters, const std::optional<std::string>& syncRealm,
    const std::function<bool(const LuaTable& character)>& are_ours, FileSyncCursor& cursor,
    KnownTimes& newest, std::vector<OutgoingArmoryCharacter>& found);

}  // namespace tallowick
