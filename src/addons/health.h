#pragma once

#include <optional>
#include <string>
#include <vector>

#include "clients.h"
#include "store.h"

namespace tallowick {

// A folder in the add-ons folder that is not an add-on.
struct AddonHealthIssue {
    std::string folderName;
    std::string kind;  // "empty_folder" or "missing_toc"
    std::string reason;
};

constexpr auto describe(Type<AddonHealthIssue>) {
    return record(field<&AddonHealthIssue::folderName>,
        field<&AddonHealthIssue::kind>,
        field<&AddonHealthIssue::reason>);
}

// The commands. The second one deletes folders and returns their names. It ignores names that are not a plain
// folder of the player's. With `onlyEmpty`, it also ignores folders that are not empty by now. Both throw a
// Failure.
std::vector<AddonHealthIssue> scan_addon_health(const AppStore& store, const WowClient& client);
std::vector<std::string> clean_addon_folders(
    const WowClient& client, const std::vector<std::string>& folders, std::optional<bool> onlyEmpty = {});

}  // namespace tallowick
