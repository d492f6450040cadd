#pragma once

#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "clients.h"
#include "files.h"
#include "store.h"
#include "toc.h"

// What is installed of an add-on, for the commands that install, roll back and remove it. A function that
// tells which folders may leave must be called while no other change runs, see installer.h. Otherwise, the
// folders may belong to another add-on by the time they are removed.
namespace tallowick {

// As long as this lock is held, other changes of the add-on wait, and nobody replaces the copy for its
// rollback. Throws a Failure if the disk with the add-ons is not connected.
std::unique_lock<std::mutex> hold_addon(
    const AppStore& store, const WowClient& client, Provider provider, const std::string& externalId);

// All records of a client, also those of add-ons that the player has put aside. Each has its main folder.
std::vector<TrackedAddon> known_addons(const AppStore& store, const WowClient& client);

// These and the add-ons that a scan would find in folders without a record. `all` are the client's folders.
std::vector<TrackedAddon> all_addons(
    const AppStore& store, const WowClient& client, std::vector<TocInfo> all);

struct InstalledVersion {
    TrackedAddon addon;  // without a record, what a scan would find
    bool isTracked = false;
};

InstalledVersion installed_version(
    const AppStore& store, const WowClient& client, Provider provider, const std::string& externalId);

// Of these folders, those that no other tracked add-on has. Throws a Failure if the records cannot be read.
std::vector<std::string> unshared_folders(const AppStore& store, const WowClient& client, Provider provider,
    const std::optional<std::string>& externalId, std::vector<std::string> folders);

// These folders and those that need one of them, directly or through others.
std::vector<std::string> folders_needing(std::vector<std::string> names, const std::vector<TocInfo>& folders);

// Of these folders, those that nothing else needs, tracked or not. The `mains` among them leave in any case,
// with all their parts. In `arriving` are the folders of a new version, if there is one.
std::vector<std::string> unneeded_folders(const WowClient& client, std::vector<std::string> leaving,
    const std::vector<std::string>& mains, const fs::path& arriving = {});

// What a new version replaces. The older ones may also come from other catalogues, or the player has unpacked
// them.
struct OlderVersions {
    std::vector<TrackedAddon> replaced;  // the records of the same add-on from other catalogues
    std::vector<std::string> leaving;    // the folders that the new version no longer has
    std::vector<std::string> needed;     // those that stay, because something needs them
    // Those of other add-ons that stay as they are, although the new version has copies of them.
    std::vector<std::string> staying;
};

// The new version's folders are complete, but still in another place.
OlderVersions older_versions(
    const AppStore& store, const WowClient& client, const TrackedAddon& addon, const fs::path& arriving);

// The first of these folders in which the player works with Git.
std::optional<std::string> folder_with_git(const WowClient& client, const std::vector<std::string>& folders);

// Throws a Failure if there is such a folder. Another version would take the player's commits.
void refuse_git(const WowClient& client, const std::vector<std::string>& replaced);

// The folders that several of these add-ons have.
std::vector<std::string> shared_folders(const std::vector<TrackedAddon>& tracked);

// The record of an add-on that is recognised but not tracked. `all` are the client's folders. The record has
// no folders if the add-on is not among them.
TrackedAddon recognised_addon(const AppStore& store, const WowClient& client, std::vector<TocInfo> all,
    Provider provider, const std::string& externalId);

// The main one of these folders. `addon` is what its catalogue tells of it.
TocInfo main_of(const std::vector<TocInfo>& folders, const TrackedAddon& addon = {});

// Used for folders that came from no catalogue: the version is read from the folders, and no catalogue's file
// is known for them.
void take_version_from_folders(TrackedAddon& addon, const WowClient& client);

}  // namespace tallowick
