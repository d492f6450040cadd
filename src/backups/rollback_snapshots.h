#pragma once

#include <filesystem>
#include <map>
#include <set>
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
    std::string snapshot;                // its file
};

constexpr auto describe(Type<ChangedAddons>) {
    return record(field<&ChangedAddons::number>(or_default),
        field<&ChangedAddons::arriving>,
        field<&ChangedAddons::present>(or_default),
        field<&ChangedAddons::replaced>(or_default),
        field<&ChangedAddons::snapshot>(or_default));
}

std::filesystem::path rollback_snapshot_path(
    const AppStore& store, std::string_view addonsPath, Provider provider, std::string_view externalId);

// Throws a Failure when there is none or it cannot be read.
Archive open_rollback_snapshot(const std::filesystem::path& snapshot);

// What the change did whose snapshot this is. Nothing in one that an older version of the program made.
std::optional<ChangedAddons> change_in(const Archive& snapshot);

// The folders that a change took lie together in `taken`. Once it is noted there what the change did, they
// are for a rollback, and `keep_taken` makes their snapshot. Where there is no room, that costs the
// rollback, not the change.
void note_change(const std::filesystem::path& taken, const ChangedAddons& change);
void forget_change(const std::filesystem::path& taken);
void keep_taken(const AppStore& store, const std::filesystem::path& taken);

// For a snapshot of which everything is back. If it was of a removal, the one that there was before is there
// again.
void drop_rollback_snapshot(const std::filesystem::path& snapshot);

// Copies snapshots, told by their new names: some may change names with each other. The `left` names are free
// for new ones.
void copy_rollback_snapshots(const std::map<std::filesystem::path, std::filesystem::path>& sources,
    const std::set<std::filesystem::path>& left);

}  // namespace tallowick
