#pragma once

#include <filesystem>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "archive.h"
#include "file_stamps.h"
#include "store.h"

// What a change of the add-ons folder took, from which a rollback brings it back: one zip file for each
// client and add-on, with the folders at its top. What the change did to the records stands in state.json
// under the file's name.
namespace tallowick {

std::filesystem::path rollback_snapshot_path(
    const AppStore& store, std::string_view addonsPath, Provider provider, std::string_view externalId);

bool has_rollback_snapshot(
    const AppStore& store, std::string_view addonsPath, Provider provider, std::string_view externalId);

// Throws a Failure when there is none or it cannot be read.
Archive open_rollback_snapshot(
    const AppStore& store, std::string_view addonsPath, Provider provider, std::string_view externalId);

// Gives a snapshot that is there another name as well, with what the records know of it.
void copy_rollback_snapshot(
    AppStore& store, const std::filesystem::path& from, const std::filesystem::path& to);

// The same for many, told by their new names: some may change names with each other. The `left` names are
// free for new ones.
void copy_rollback_snapshots(AppStore& store,
    const std::map<std::filesystem::path, std::filesystem::path>& sources,
    const std::set<std::filesystem::path>& left = {});

// A copy of folders that are about to leave. It waits beside the earlier ones until the change has worked.
class NewRollbackSnapshot {
public:
    // Copies those of the folders that exist. Throws what keeps it from that.
    NewRollbackSnapshot(const AppStore& store, const std::filesystem::path& addonsFolder,
        const std::vector<std::string>& folders);

    // Whether it has just these folders, named as they are on the disk, and nothing in them has changed
    // since.
    bool holds(std::vector<std::string> folders) const;

    // Leaves it to settle_rollback_snapshots. False when it cannot be kept.
    bool wait_for(const std::string& change);

private:
    std::vector<std::string> folders_;
    FileStamps contents_;
    TemporaryFile copy_;
};

// Nothing where it cannot be made: that costs the rollback, not the change.
std::unique_ptr<NewRollbackSnapshot> copy_for_rollback(const AppStore& store,
    const std::filesystem::path& addonsFolder, const std::vector<std::string>& folders);

// Puts the snapshot of a change under the names that the records have for it, in the place of earlier ones;
// one that they do not know goes.
void settle_rollback_snapshots(const AppStore& store, const std::string& change);

}  // namespace tallowick
