#include "rollback_snapshots.h"

#include <algorithm>
#include <fstream>

#include "backup_store.h"
#include "digest.h"
#include "failure.h"
#include "record.h"
#include "text.h"

namespace tallowick {
namespace {

fs::path folder_of_snapshots(const AppStore& store) { return store.app_data_dir() / "rollback"; }

fs::path earlier_one(const fs::path& snapshot) { return snapshot.native() + ".earlier"; }

constexpr std::string_view changeFile = ".change.json";  // no add-on's folder begins with a dot

}  // namespace

fs::path rollback_snapshot_path(
    const AppStore& store, std::string_view addonsPath, Provider provider, std::string_view externalId) {
    return folder_of_snapshots(store) /
           (fnv1a_hex(ascii_lower(addonsPath)) + "_" + std::string(provider_label(provider)) + "_" +
               sanitize_backup_name_part(externalId) + ".zip");
}

Archive open_rollback_snapshot(const fs::path& snapshot) {
    if (!fs::exists(snapshot)) throw Failure("No rollback snapshot available for this addon");
    try {
        return Archive::open(snapshot);
    } catch (const FileFailure& failure) {
        throw Failure(std::string("Failed opening rollback zip: ") + failure.what());
    } catch (const DamagedArchive& failure) {
        throw Failure(std::string("Failed reading rollback zip: ") + failure.what());
    }
}

std::optional<ChangedAddons> change_in(const Archive& snapshot) {
    const auto& entries = snapshot.entries();
    const auto entry = std::ranges::find(entries, changeFile, &ArchiveEntry::name);
    return entry == entries.end() ? std::nullopt : try_read_json<ChangedAddons>(snapshot.read(*entry));
}

void note_change(const fs::path& taken, const ChangedAddons& change) {
    std::ofstream(taken / changeFile) << write_json(change);
    flush(taken / changeFile);
}

void forget_change(const fs::path& taken) {
    std::error_code ignored;
    fs::remove(taken / changeFile, ignored);
}

void keep_taken(const AppStore& store, const fs::path& taken) {
    const auto change = try_read_json<ChangedAddons>(read_file(taken / changeFile).value_or(""));
    if (!change) return;
    try {
        fs::create_directories(folder_of_snapshots(store));
        const auto snapshot = folder_of_snapshots(store) / fs::path(change->snapshot).filename();
        std::error_code ignored;
        fs::remove(earlier_one(snapshot), ignored);
        if (change->arriving.empty()) fs::create_hard_link(snapshot, earlier_one(snapshot), ignored);
        constexpr int fast = 1;
        write_archive(snapshot, items_below(taken), fast);
    } catch (const std::exception&) {
    }
    forget_change(taken);  // or the next start would do it again with what is left by then
}

void drop_rollback_snapshot(const fs::path& snapshot) {
    std::error_code error;
    fs::rename(earlier_one(snapshot), snapshot, error);
    if (error) fs::remove(snapshot, error);
}

void copy_rollback_snapshots(const std::map<fs::path, fs::path>& sources, const std::set<fs::path>& left) {
    std::map<fs::path, TemporaryFile> copies;  // by their new names
    std::error_code error, ignored;
    for (const auto& [to, from] : sources) {
        if (!fs::exists(from)) continue;
        const auto& copy = copies.try_emplace(to, to.parent_path()).first->second.path();
        fs::create_hard_link(from, copy, error);  // takes no room, and neither file is ever written to
        if (error) fs::copy_file(from, copy, ignored);
    }
    for (const auto& name : left) fs::remove(name, ignored);
    for (const auto& [to, copy] : copies) fs::rename(copy.path(), to, ignored);
}

}  // namespace tallowick
