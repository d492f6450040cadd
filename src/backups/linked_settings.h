#pragma once

#include <filesystem>
#include <vector>

#include "clients.h"

// Players keep their accounts in a synced folder or on another disk, and link them into the `WTF` folder.
namespace tallowick {

struct LinkedFolder {
    std::filesystem::path name;    // below the settings
    std::filesystem::path folder;  // where it leads; empty where that has nothing of its own to restore
};

// Each link to a folder before those inside it, and also those that lead nowhere at the moment. What lies in
// the settings, or was reached by another link, is restored there.
std::vector<LinkedFolder> linked_folders(const std::filesystem::path& settings);

// Throws a Failure when the client's settings, all accounts or one of them lie on a disk that is away: a
// backup would seem to hold them, and nobody would look until they are needed.
void refuse_without_linked_accounts(const WowClient& client);

// Throws the Failure that names a link, and where it leads to nothing.
[[noreturn]] void refuse_dead_link(const std::filesystem::path& link);

}  // namespace tallowick
