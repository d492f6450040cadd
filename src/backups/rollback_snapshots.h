#pragma once

#include <filesystem>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "archive.h"
#include "store.h"

// The files that a change of the add-ons folder removed. A rollback restores them. For each client and add-on
// there is one zip file with these folders and a description of the change.
namespace tallowick {

struct ChangedAddons {
    std::string number;  // a later change has a greater number
    std::vector<std::string> arriving;
    std::vector<std::string> present;    // all folders that existed at that time
    std::vector<TrackedAddon> replaced;  // the old state of the records that the change replaced or removed
    std::string snapshot;                // the path of its file; empty if no snapshot is made
    std::map<std::string, std::string> links;  // the removed folders that were links, and where they led
    bool isRollback = false;
    // The other add-ons that came in the same archive. Older versions of the program did not store them.
    std::optional<std::vector<std::string>> beside;
};

constexpr auto describe(Type<ChangedAddons>) {
    return record(field<&ChangedAddons::number>(or_default),
        field<&ChangedAddons::arriving>,
        field<&ChangedAddons::present>(or_default),
        field<&ChangedAddons::replaced>(or_default),
        field<&ChangedAddons::snapshot>(or_default),
        field<&ChangedAddons::links>(or_default | left_out),
        field<&ChangedAddons::isRollback>(or_default),
        field<&ChangedAddons::beside>(left_out));
}

// The folder with the snapshots of a client's add-ons. Use the same object several times, because making it
// has to look for other games on the disk.
class ClientSnapshots {
public:
    ClientSnapshots(const AppStore& store, std::string_view addonsPath);
    std::filesystem::path of(Provider provider, std::string_view externalId) const;

private:
    std::filesystem::path beginning_;
};

std::filesystem::path rollback_snapshot_path(
    const AppStore& store, std::string_view addonsPath, Provider provider, std::string_view externalId);

// Throws a Failure if there is no snapshot or it cannot be read.
Archive open_rollback_snapshot(const std::filesystem::path& snapshot);

// The description of the change for which a snapshot was made. Snapshots from older versions have none.
std::optional<ChangedAddons> change_in(const Archive& snapshot);

// Makes the snapshot of a change. `taken` is the folder with the removed files. If there is not enough space,
// only the rollback is lost, and the change still succeeds. Returns whether there is a snapshot now.
bool keep_taken(const AppStore& store, const std::filesystem::path& taken, const ChangedAddons& change);

// The description of a change has this name in its snapshot. Until the snapshot is made, it is also among the
// removed files, for the next start. The names of add-on folders never begin with a dot.
constexpr std::string_view changeFile = ".change.json";

// Whether a snapshot of these folders could be written, even if they cannot be compressed.
bool has_room_for_snapshot(const AppStore& store, const std::filesystem::path& addonsFolder,
    const std::vector<std::string>& folders);

// Called when everything from a snapshot was restored. If it was the snapshot of a removal, the one from
// before the removal is used again.
void drop_rollback_snapshot(const std::filesystem::path& snapshot);

// Deletes the copies of add-ons that have been missing in this folder for two weeks, whoever removed them.
// The time of a copy's file tells when its add-on was seen last, to the day.
void forget_removed_addons(const AppStore& store, const std::string& addonsPath);

// Replaces the snapshots of clients by those of others. Clients are given by the paths of their add-ons
// folders. Two of them may have exchanged places.
void copy_rollback_snapshots(const AppStore& store, const std::map<std::string, std::string>& origins);

}  // namespace tallowick
