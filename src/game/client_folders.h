#pragma once

#include <filesystem>
#include <vector>

#include "clients.h"
#include "files.h"
#include "store.h"

// The folders and files that the game keeps for a client. They are also found for a client that the player
// added by its add-ons folder.
namespace tallowick {

std::filesystem::path flavor_folder(const WowClient& client);

// A folder inside the flavor folder, found in any letter case. If it does not exist, the path has the game's
// own spelling.
std::filesystem::path game_folder(const WowClient& client, const char* name);

// Throws a Failure if the client's folder was there before and is gone now: its disk is not
// connected, or the player has moved it.
void refuse_absent_game(const AppStore& store, const WowClient& client);

// Throws a Failure if the client's folder, or the add-ons folder to which it links, is on a disk that is not
// connected.
void refuse_absent_addons(const AppStore& store, const WowClient& client);

// Throws a Failure where the game, its add-ons or one of them lie on a network disk that does not answer.
void refuse_silent_disk(const WowClient& client);

// Returns the folder itself, or a path that cannot exist if the folder is on a network disk that does not
// answer. Players link folders to such disks, and reading from one that does not answer would block for ever.
std::filesystem::path unless_silent(const std::filesystem::path& folder);

std::filesystem::path settings_folder(const WowClient& client);
std::filesystem::path accounts_folder(const WowClient& client);  // the folder WTF/Account
std::vector<std::filesystem::path> account_folders(const WowClient& client);

// Finds the files with a wanted name, sorted by path, at most `levels` folders deep in the accounts' folders.
// Some players keep accounts in a synced folder or let two accounts share one, so links are followed. A
// folder that several names lead to counts once, under its own name if it has one here.
std::vector<std::filesystem::path> files_of_accounts(const WowClient& client, int levels, IsWanted is_wanted);

}  // namespace tallowick
