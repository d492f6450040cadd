#pragma once

#include <filesystem>
#include <vector>

#include "clients.h"

// What the game keeps beside a client's add-ons. A client that was added by its add-ons' folder has it all,
// too.
namespace tallowick {

// A folder of the flavor folder in whatever letter case it has; as the game writes it when it is not there.
std::filesystem::path game_folder(const WowClient& client, const char* name);

inline std::filesystem::path settings_folder(const WowClient& client) { return game_folder(client, "WTF"); }
std::filesystem::path accounts_folder(const WowClient& client);  // in the settings

// The files below the accounts, down to this many names, by path. Players keep accounts in a synced folder,
// or let two share one: links are followed, and each folder counts once, under its own name where it has one
// here.
std::vector<std::filesystem::path> files_of_accounts(const WowClient& client, int levels);

}  // namespace tallowick
