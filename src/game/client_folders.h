#pragma once

#include <filesystem>
#include <vector>

#include "clients.h"
#include "files.h"
#include "store.h"

// What the game keeps beside a client's add-ons. A client that was added by its add-ons' folder has it all,
// too.
namespace tallowick {

std::filesystem::path flavor_folder(const WowClient& client);

// A folder of the flavor folder in whatever letter case it has; as the game writes it when it is not there.
std::filesystem::path game_folder(const WowClient& client, const char* name);

// Throws a Failure where the game was found before and its folder is gone: its disk is away.
void refuse_absent_game(const AppStore& store, const WowClient& client);

// The same, also where only the add-ons are linked to a disk that is away.
void refuse_absent_addons(const AppStore& store, const WowClient& client);

// Throws a Failure where the game, its add-ons or one of them lie on a network disk that does not answer.
void refuse_silent_disk(const WowClient& client);

// The folder itself; if its network disk does not answer, a path where nothing can be. Players link folders
// to such disks, and whoever touches one that is silent waits for ever.
std::filesystem::path unless_silent(const std::filesystem::path& folder);

std::filesystem::path settings_folder(const WowClient& client);
std::filesystem::path accounts_folder(const WowClient& client);  // in the settings
std::vector<std::filesystem::path> account_folders(const WowClient& client);

// The files below the accounts with a wanted name, down to this many names, by path. Players keep accounts in
// a synced folder, or let two share one: links are followed, and each folder counts once, under its own name
// where it has one here.
std::vector<std::filesystem::path> files_of_accounts(const WowClient& client, int levels, IsWanted is_wanted);

}  // namespace tallowick
