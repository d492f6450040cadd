#pragma once

#include <filesystem>
#include <initializer_list>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "clients.h"
#include "lua.h"

// The companion stores its recordings in one file for each account. The game writes it when the player logs
// out.
namespace tallowick {

struct CompanionSavedVariables {
    std::filesystem::path file;
    std::string account;
};

// Sorted by the accounts' names.
std::vector<CompanionSavedVariables> find_companion_saved_variables(const WowClient& client);

// Reads only these members of the companion's recordings. Returns nothing if the file has none of its tables.
std::optional<LuaFile> parse_recordings(
    std::string savedVariables, std::initializer_list<std::string_view> members);

// What was recorded in one game. The game's name is that of its client: "classic_era", for example.
struct GameRecordings {
    std::string_view game;
    const LuaTable& recordings;
};

// Players copy their settings and share them between games. So one file may have recordings of several games,
// each with the members `codex`, `characters` and `lootCouncil`. Those of the game that was played last come
// first; in older files their game is empty. Needs the members `game` and `elsewhere`.
std::vector<GameRecordings> recorded_games(const LuaTable& recordings);

// What was recorded in the client's own game.
const LuaTable& recordings_of(const LuaTable& recordings, Flavor flavor);

// The names of all items that the companion has seen, by item id.
std::map<std::uint32_t, std::string> recorded_item_names(const std::string& savedVariables);

// The name of the ledger that counts the file's records. It belongs to the machine on which they were
// recorded. Empty in older files.
std::string recorded_ledger(const std::string& savedVariables);

}  // namespace tallowick
