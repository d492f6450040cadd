#pragma once

#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

#include "archive.h"
#include "store.h"

// The copy of an add-on's previous version, from which a rollback brings it back: one zip file for each
// client and add-on, with the add-on's folders at its top.
namespace tallowick {

std::filesystem::path rollback_snapshot_path(
    const AppStore& store, std::string_view addonsPath, Provider provider, std::string_view externalId);

bool has_rollback_snapshot(
    const AppStore& store, std::string_view addonsPath, Provider provider, std::string_view externalId);

// Throws a Failure when there is none or it cannot be read.
Archive open_rollback_snapshot(
    const AppStore& store, std::string_view addonsPath, Provider provider, std::string_view externalId);

// A snapshot that waits beside the earlier one until the update that it was made for has worked.
class NewRollbackSnapshot {
public:
    // Copies those of the folders that exist. Throws a Failure.
    NewRollbackSnapshot(std::filesystem::path snapshot, const std::filesystem::path& addonsFolder,
        const std::vector<std::string>& folders);

    // Puts it in the place of the earlier one, which stays when there were no folders to copy.
    void keep();

private:
    std::filesystem::path snapshot_;
    TemporaryFile copy_;
};

}  // namespace tallowick
