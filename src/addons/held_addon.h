#pragma once

#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "clients.h"
#include "store.h"
#include "toc.h"

namespace tallowick {

// An add-on of a client that is being installed, rolled back or removed. Other changes of it wait as long as
// this object exists. Throws a Failure if the disk with the add-ons is not connected.
class HeldAddon {
public:
    HeldAddon(
        const AppStore& store, const WowClient& client, Provider provider, const std::string& externalId);

    // The add-on's record if it is tracked, and those of its folders that no other add-on contains or needs.
    // If it is only recognised, these are the folders that a scan would find.
    const std::optional<TrackedAddon>& tracked() const { return tracked_; }
    const std::vector<std::string>& folders() const { return folders_; }

private:
    std::unique_lock<std::mutex> lock_;
    std::optional<TrackedAddon> tracked_;
    std::vector<std::string> folders_;
};

// The add-on's folders that can be removed with it. Folders that other add-ons contain, and libraries that
// others need, stay.
std::vector<std::string> free_folders(const AppStore& store, const WowClient& client, Provider provider,
    const std::optional<std::string>& externalId, std::vector<std::string> folders);

// The record of an add-on that is recognised but not tracked. It has no folders if the add-on is not
// installed.
TrackedAddon recognised_addon(
    const AppStore& store, const WowClient& client, Provider provider, const std::string& externalId);

// The main folder of an add-on. Its name is empty if none of the folders exists.
TocInfo main_folder_of(const WowClient& client, const std::vector<std::string>& folders);

// Used for folders that came from no catalogue: the version is read from the folders, and no catalogue's file
// is known for them.
void take_version_from_folders(TrackedAddon& addon, const WowClient& client);

}  // namespace tallowick
