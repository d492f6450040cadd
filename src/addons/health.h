#pragma once

#include <optional>
#include <string>
#include <vector>

#include "clients.h"
#include "store.h"

namespace tallowick {

// A folder among the add-ons that is none.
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

// The commands. Cleaning answers with the folders that it deleted; names that are no plain folder of the
// player's are passed over, and with `onlyEmpty` those that hold anything by now. Both throw a Failure.
std::vector<AddonHealthIssue> scan_addon_health(const AppStore& store, const WowClient& client);
std::vector<std::string> clean_addon_folders(
    const WowClient& client, const std::vector<std::string>& folders, std::optional<bool> onlyEmpty = {});

}  // namespace tallowick
