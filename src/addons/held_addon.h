#pragma once

#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "clients.h"
#include "store.h"
#include "toc.h"

namespace tallowick {

// One add-on of a client, held by whoever installs, rolls back or removes it: the others wait. Throws a
// Failure where the add-ons' disk is away.
class HeldAddon {
public:
    HeldAddon(
        const AppStore& store, const WowClient& client, Provider provider, const std::string& externalId);

    // Its record when it is tracked, and those of its folders that no other add-on has or needs. Of an add-on
    // that is only recognised they are what the scan takes for it.
    const std::optional<TrackedAddon>& tracked() const { return tracked_; }
    const std::vector<std::string>& folders() const { return folders_; }

private:
    std::unique_lock<std::mutex> lock_;
    std::optional<TrackedAddon> tracked_;
    std::vector<std::string> folders_;
};

// Those of an add-on's folders that can go with it: what other add-ons list too, and the libraries that
// others need, stay.
std::vector<std::string> free_folders(const AppStore& store, const WowClient& client, Provider provider,
    const std::optional<std::string>& externalId, std::vector<std::string> folders);

// The record of one that is only recognised. It has no folders when that is not there.
TrackedAddon recognised_addon(
    const AppStore& store, const WowClient& client, Provider provider, const std::string& externalId);

// Of the folders of one add-on the one that speaks for it; one without a name when none of them is there.
TocInfo main_folder_of(const WowClient& client, const std::vector<std::string>& folders);

// For folders that came from no catalogue: they tell the add-on's version themselves, and are of no known
// file.
void take_version_from_folders(TrackedAddon& addon, const WowClient& client);

}  // namespace tallowick
