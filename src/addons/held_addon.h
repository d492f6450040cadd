#pragma once

#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "clients.h"
#include "store.h"

namespace tallowick {

// One add-on of a client, held by whoever installs, rolls back or removes it: the others wait.
class HeldAddon {
public:
    HeldAddon(
        const AppStore& store, const WowClient& client, Provider provider, const std::string& externalId);

    // Its record when it is tracked, and those of its folders that no other add-on lists too. Of an add-on
    // that is only recognised they are what the scan takes for it.
    const std::optional<TrackedAddon>& tracked() const { return tracked_; }
    const std::vector<std::string>& folders() const { return folders_; }

    // Every holding has a number of its own. Whoever sees the number of an earlier holding in `before` knows
    // that the add-on has not changed since.
    unsigned number() const { return number_; }
    unsigned before() const { return before_; }

private:
    std::unique_lock<std::mutex> lock_;
    unsigned number_, before_;
    std::optional<TrackedAddon> tracked_;
    std::vector<std::string> folders_;
};

// What the folders of one add-on say of their version.
std::string version_of_folders(const WowClient& client, const std::vector<std::string>& folders);

// For folders that came from no catalogue: they tell the add-on's version themselves, and are of no known
// file.
void take_version_from_folders(TrackedAddon& addon, const WowClient& client);

}  // namespace tallowick
