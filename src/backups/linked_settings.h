#pragma once

#include <filesystem>
#include <vector>

#include "clients.h"

// Some players keep their accounts in a synced folder or on another disk, and link them into the `WTF`
// folder.
namespace tallowick {

struct LinkedFolder {
    std::filesystem::path name;    // the path of the link, inside the settings
    std::filesystem::path folder;  // the path of its target; empty if nothing must be restored there
};

// All links to folders, including those whose target is missing now. Each comes before those inside it. If
// the target is itself inside the settings, or another link already leads there, it is restored through that.
std::vector<LinkedFolder> linked_folders(const std::filesystem::path& settings);

// Throws a Failure if the client's settings or accounts are on a disk that is not connected. A backup would
// be incomplete, and the player would only notice when it is needed.
void refuse_without_linked_accounts(const WowClient& client);

// Throws a Failure that names the link and its missing target.
[[noreturn]] void refuse_dead_link(const std::filesystem::path& link);

}  // namespace tallowick
