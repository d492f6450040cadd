#pragma once

#include <filesystem>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "archive.h"
#include "store.h"

// What a change of the add-ons folder took, from which a rollback brings it back: one zip file for each
// client and add-on, with the folders at its top, and with them what the change did.
namespace tallowick {

struct ChangedAddons {
    std::string number;  // a later one is greater
    std::vector<std::string> arriving;
    std::vector<std::string> present;    // all folders that there were then
    std::vector<TrackedAddon> replaced;  // the records that it changed or removed, as they were
    std::string snapshot;                // its file; none where nothing is to be kept
};

constexpr auto describe(Type<ChangedAddons>) {
    return record(field<&ChangedAddons::number>(or_default),
        field<&ChangedAddons::arriving>,
        field<&ChangedAddons::present>(or_default),
        field<&ChangedAddons::replaced>(or_default),
        field<&ChangedAddons::snapshot>(or_default));
}

// Where the snapshots of a client's add-ons lie. Made once for many: it looks at the disk for a game beside
// this one.
class ClientSnapshots {
public:
    ClientSnapshots(const AppStore& store, std::string_view addonsPath);
    std::filesystem::path of(Provider provider, std::string_view externalId) const;

private:
    std::filesystem::path beginning_;
};

std::filesystem::path rollback_snapshot_path(
    const AppStore& store, std::string_view addonsPath, Provider provider, std::string_view externalId);

// Throws a Failure when there is none or it cannot be read.
Archive open_rollback_snapshot(const std::filesystem::path& snapshot);

// What the change did whose snapshot this is. Nothing in one that an older version of the program made.
std::optional<ChangedAddons> change_in(const Archive& snapshot);

// Makes the snapshot of a change. What it took lies together in `taken`, and what it did stands there in a
// file of this name. Where there is no room, that costs the rollback, not the change.
constexpr std::string_view changeFile = ".change.json";  // no add-on's folder begins with a dot
void keep_taken(const AppStore& store, const std::filesystem::path& taken);

// For a snapshot of which everything is back. If it was of a removal, the one that there was before is there
// again.
void drop_rollback_snapshot(const std::filesystem::path& snapshot);

// Gives clients the snapshots of others in the place of their own, told by the paths of their add-ons
// folders. Two may have changed places.
void copy_rollback_snapshots(const AppStore& store, const std::map<std::string, std::string>& origins);

}  // namespace tallowick
