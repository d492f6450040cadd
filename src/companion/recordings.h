#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include "clients.h"

// The companion add-on keeps all that it records in one file an account, which the game writes at logout.
namespace tallowick {

// A client's folders of game accounts that exist, each once.
std::vector<std::filesystem::path> companion_account_dirs(const WowClient& client);

struct CompanionSavedVariables {
    std::filesystem::path file;
    std::string account;
};

// In the order of the accounts' names.
std::vector<CompanionSavedVariables> find_companion_saved_variables(const WowClient& client);

}  // namespace tallowick
