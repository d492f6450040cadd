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

// The companion add-on keeps all that it records in one file an account, which the game writes at logout.
namespace tallowick {

struct CompanionSavedVariables {
    std::filesystem::path file;
    std::string account;
};

// In the order of the accounts' names.
std::vector<CompanionSavedVariables> find_companion_saved_variables(const WowClient& client);

// Of what the companion recorded only these members. Nothing when the file holds none of its tables.
std::optional<LuaFile> parse_recordings(
    std::string savedVariables, std::initializer_list<std::string_view> members);

// The names of all items that the companion has seen, by id.
std::map<std::uint32_t, std::string> recorded_item_names(const std::string& savedVariables);

// The name of the ledger that counts what the file holds: that of the machine on which it was recorded. Empty
// in older files.
std::string recorded_ledger(const std::string& savedVariables);

}  // namespace tallowick
