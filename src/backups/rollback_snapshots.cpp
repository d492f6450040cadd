#include "rollback_snapshots.h"

#include "backup_store.h"
#include "digest.h"
#include "failure.h"
#include "text.h"

namespace tallowick {
namespace {

std::vector<ArchiveItem> items_of(const fs::path& addonsFolder, const std::vector<std::string>& folders) {
    std::vector<ArchiveItem> items;
    for (const auto& name : folders) {
        const auto folder = is_plain_name(name) ? child_ignoring_case(addonsFolder, name) : std::nullopt;
        std::error_code error;
        if (!folder || !fs::is_directory(*folder, error)) continue;
        const auto top = folder->filename().native() + "/";
        items.push_back({top, {}});
        for (auto& item : items_below(*folder, top)) items.push_back(std::move(item));
    }
    return items;
}

// The snapshot's folder, made when missing.
fs::path folder_of(const fs::path& snapshot) {
    std::error_code error;
    fs::create_directories(snapshot.parent_path(), error);
    if (error) throw Failure("Failed creating rollback dir: " + error.message());
    return snapshot.parent_path();
}

}  // namespace

fs::path rollback_snapshot_path(
    const AppStore& store, std::string_view addonsPath, Provider provider, std::string_view externalId) {
    return store.app_data_dir() / "rollback" /
           (fnv1a_hex(ascii_lower(addonsPath)) + "_" + std::string(provider_label(provider)) + "_" +
               sanitize_backup_name_part(externalId) + ".zip");
}

bool has_rollback_snapshot(
    const AppStore& store, std::string_view addonsPath, Provider provider, std::string_view externalId) {
    std::error_code error;
    return fs::is_regular_file(rollback_snapshot_path(store, addonsPath, provider, externalId), error);
}

Archive open_rollback_snapshot(
    const AppStore& store, std::string_view addonsPath, Provider provider, std::string_view externalId) {
    if (!has_rollback_snapshot(store, addonsPath, provider, externalId))
        throw Failure("No rollback snapshot available for this addon");
    try {
        return Archive::open(rollback_snapshot_path(store, addonsPath, provider, externalId));
    } catch (const FileFailure& failure) {
        throw Failure(std::string("Failed opening rollback zip: ") + failure.what());
    } catch (const DamagedArchive& failure) {
        throw Failure(std::string("Failed reading rollback zip: ") + failure.what());
    }
}

NewRollbackSnapshot::NewRollbackSnapshot(
    fs::path snapshot, const fs::path& addonsFolder, const std::vector<std::string>& folders)
    : snapshot_(std::move(snapshot)), copy_(folder_of(snapshot_)) {
    constexpr int fast = 1;
    try {
        const auto items = items_of(addonsFolder, folders);
        if (!items.empty()) write_archive(copy_.path(), items, fast);
    } catch (const FileFailure& failure) {
        constexpr const char* sentences[] = {// in the order of the steps
            "Rollback zip read failed: ",
            "Failed creating rollback zip: ",
            "Rollback zip write failed: "};
        throw Failure(sentences[static_cast<int>(failure.step)] + std::string(failure.what()));
    }
}

// The flush of the records, which are written next, takes the new name along.
void NewRollbackSnapshot::keep() {
    std::error_code ignored;
    fs::rename(copy_.path(), snapshot_, ignored);
}

}  // namespace tallowick
