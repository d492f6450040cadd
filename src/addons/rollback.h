#pragma once

#include <optional>
#include <string>
#include <vector>

#include "clients.h"
#include "store.h"

// The commands on an add-on that is installed. All throw a Failure.
//
// What a change took is kept in the folder `rollback`, in one archive with the records that it replaced. A
// rollback brings both back, also those of other add-ons, unless these were changed since. It is a change
// itself: a second rollback brings back what the first one took. "Undo" after a removal is a rollback.
namespace tallowick {

// Brings back the version before the last update, pins it, and gives its folders.
std::vector<std::string> rollback_addon(
    AppStore& store, const WowClient& client, Provider provider, const std::string& externalId);

// Forgets the add-on and deletes its folders, the ones named and their parts, but for the libraries that
// others have or need.
void uninstall_addon(AppStore& store, const WowClient& client, Provider provider,
    const std::optional<std::string>& externalId, std::vector<std::string> folders);

// Takes back the last removal of the add-on, with its records. The arguments are those of the removal.
void undo_uninstall(AppStore& store, const WowClient& client, Provider provider,
    const std::optional<std::string>& externalId, const std::vector<std::string>& folders);

bool toggle_pin_addon(
    AppStore& store, const WowClient& client, Provider provider, const std::string& externalId, bool pinned);

}  // namespace tallowick
