#pragma once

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

// Restores the version from before the last update, pins the add-on, and returns its folders.
std::vector<std::string> rollback_addon(
    AppStore& store, const WowClient& client, Provider provider, const std::string& externalId);

// Removes the add-on's record and deletes its folders: the given ones and their parts. Libraries that other
// add-ons contain or need stay.
void uninstall_addon(AppStore& store, const WowClient& client, Provider provider,
    const std::optional<std::string>& externalId, std::vector<std::string> folders);

// Undoes the last removal of the add-on, including its records. The arguments are the same as for the
// removal.
void undo_uninstall(AppStore& store, const WowClient& client, Provider provider,
    const std::optional<std::string>& externalId, const std::vector<std::string>& folders);

bool toggle_pin_addon(
    AppStore& store, const WowClient& client, Provider provider, const std::string& externalId, bool pinned);

}  // namespace tallowick
