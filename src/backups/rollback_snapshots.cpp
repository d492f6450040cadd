#include "rollback_snapshots.h"

#include <cstdio>
#include <mutex>

#include "backup_store.h"
#include "failure.h"
#include "text.h"

namespace tallowick {
namespace {

std::string fnv1a_hex(std::string_view text) {
    std::uint64_t hash = 14695981039346656037u;
    for (const unsigned char c : text) hash = (hash ^ c) * 1099511628211u;
    char digits[17];
    std::snprintf(digits, sizeof digits, "%016llx", static_cast<unsigned long long>(hash));
    return digits;
}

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

// Where copies wait. What an earlier process left there is removed first.
fs::path waiting_folder(const fs::path& snapshot) {
    static std::once_flag cleared;
    const auto folder = snapshot.parent_path() / "new";
    std::error_code error;
    std::call_once(cleared, [&] { fs::remove_all(folder, error); });
    fs::create_directories(folder, error);
    if (error) throw Failure("Failed creating rollback dir: " + error.message());
    return folder;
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
    : snapshot_(std::move(snapshot)), copy_(waiting_folder(snapshot_)) {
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

void NewRollbackSnapshot::keep() {
    std::error_code ignored;
    fs::rename(copy_.path(), snapshot_, ignored);
}

}  // namespace tallowick
