#pragma once

#include <filesystem>
#include <string>

#include "clients.h"

// What the game keeps beside a client's add-ons. A client that was added by its add-ons' folder has it all,
// too.
namespace tallowick {

// A folder of the flavor folder in whatever letter case it has; as the game writes it when it is not there.
std::filesystem::path game_folder(const WowClient& client, const char* name);

inline std::filesystem::path settings_folder(const WowClient& client) { return game_folder(client, "WTF"); }
std::filesystem::path accounts_folder(const WowClient& client);  // in the settings

}  // namespace tallowick
