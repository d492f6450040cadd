#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <vector>

#include "clients.h"
#include "store.h"

// The commands for installed add-ons. All of them throw a Failure.
//
// The folders that a change removes are stored in an archive in the folder `rollback`, together with the old
// records. A rollback restores both. It also restores the records of other add-ons, unless these were changed
// since. A rollback is a change itself, so a second one undoes the first. "Undo" after a removal is also a
// rollback.
namespace tallowick {

// Restores the version from before the last update, pins the add-on, and returns its folders. If there was no
// such version, the installation is undone, and the result is empty.
std::vector<std::string> rollback_addon(
    AppStore& store, const WowClient& client, Provider provider, const std::string& externalId);

// Whether the add-on was not installed before the change of this snapshot, so that a rollback removes it. The
// snapshot then has no main folder, or one that only came with other add-ons. `shared` are the folders that
// several add-ons have.
bool is_of_first_version(
    const std::filesystem::path& snapshot, const TrackedAddon& addon, const std::vector<std::string>& shared);

// Whether this snapshot was made when some of these folders were installed, and no others.
bool is_of_folders(const std::filesystem::path& snapshot, const std::vector<std::string>& folders);

// Removes the add-on's record and deletes its folders: the given ones and their parts. Libraries that other
// add-ons contain or need stay. Returns whether there is a copy, so that the removal can be undone. Unless it
// may be `withoutCopy`, nothing is removed if there is no room for one, and the failure is of the kind
// no_copy.
bool uninstall_addon(AppStore& store, const WowClient& client, Provider provider,
    const std::optional<std::string>& externalId, std::vector<std::string> folders,
    std::optional<bool> withoutCopy = {});

// Undoes the last removal of the add-on, including its records. The first arguments are the same as for the
// removal. Returns the names of other add-ons that have brought some of its folders since. These folders
// stay as they are.
std::vector<std::string> undo_uninstall(AppStore& store, const WowClient& client, Provider provider,
    const std::optional<std::string>& externalId, const std::vector<std::string>& folders);

bool toggle_pin_addon(
    AppStore& store, const WowClient& client, Provider provider, const std::string& externalId, bool pinned);

}  // namespace tallowick
