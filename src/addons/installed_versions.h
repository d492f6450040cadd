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

struct InstalledVersion {
    std::optional<TrackedAddon> record;
    std::vector<std::string> folders;  // without a record, those that a scan would find
};

InstalledVersion installed_version(
    const AppStore& store, const WowClient& client, Provider provider, const std::string& externalId);

// Of these folders, those that no other tracked add-on has. Throws a Failure if the records cannot be read.
std::vector<std::string> unshared_folders(const AppStore& store, const WowClient& client, Provider provider,
    const std::optional<std::string>& externalId, std::vector<std::string> folders);

// Of the folders of an add-on, the libraries that others still need, tracked or not. If a folder is named
// after the add-on, it is not a library: only the add-on's own plugins need it.
std::vector<std::string> needed_libraries(const WowClient& client, const std::vector<std::string>& folders);

// A version that is about to be installed. Its folders are complete, but still in another place.
struct NewVersion {
    const TrackedAddon& addon;
    const TocInfo& main;
    const fs::path& place;
};

// What a new version replaces. The older ones may also come from other catalogues, or the player has unpacked
// them.
struct OlderVersions {
    std::vector<TrackedAddon> replaced;  // the records of the same add-on from other catalogues
    std::vector<std::string> leaving;    // the folders that the new version no longer has
};

OlderVersions older_versions(const AppStore& store, const WowClient& client,
    const std::vector<TrackedAddon>& tracked, const NewVersion& arriving);

// The folders that several of these add-ons have.
std::vector<std::string> shared_folders(const std::vector<TrackedAddon>& tracked);

// Joins two records of the same add-on from different catalogues into the later one, with the folders of
// both. Older versions of the program have left such records. If the player removed one of the two, the other
// one would lack folders without knowing it. `all` are the client's folders.
std::vector<TrackedAddon> with_joined_versions(
    const std::vector<TocInfo>& all, std::vector<TrackedAddon> tracked);

// The record of an add-on that is recognised but not tracked. `all` are the client's folders. The record has
// no folders if the add-on is not among them.
TrackedAddon recognised_addon(const AppStore& store, const WowClient& client, std::vector<TocInfo> all,
    Provider provider, const std::string& externalId);

// The main folder of an add-on. Each folder is read in the first of the places that has it. The name is empty
// if none of the folders exists.
TocInfo main_folder_in(
    const std::vector<fs::path>& places, Flavor flavor, const std::vector<std::string>& folders);

// Used for folders that came from no catalogue: the version is read from the folders, and no catalogue's file
// is known for them.
void take_version_from_folders(TrackedAddon& addon, const WowClient& client);

}  // namespace tallowick
