#include "rollback_snapshots.h"

#include <algorithm>

#include "backup_store.h"
#include "digest.h"
#include "failure.h"
#include "text.h"

namespace tallowick {
namespace {

fs::path folder_of_snapshots(const AppStore& store) { return store.app_data_dir() / "rollback"; }

fs::path place_of_waiting(const fs::path& snapshots, const std::string& change) {
    return snapshots / (change + ".waiting");
}

// Made when missing.
fs::path made_folder(const fs::path& folder) {
    std::error_code error;
    fs::create_directories(folder, error);
    if (error) throw Failure("Failed creating rollback dir: " + error.message());
    return folder;
}

// A second name takes no room, and neither file is ever written to.
void share_file(const fs::path& from, const fs::path& to) {
    std::error_code refused, ignored;
    fs::remove(to, ignored);
    fs::create_hard_link(from, to, refused);
    if (refused) fs::copy_file(from, to, ignored);
}

}  // namespace

fs::path rollback_snapshot_path(
    const AppStore& store, std::string_view addonsPath, Provider provider, std::string_view externalId) {
    return folder_of_snapshots(store) /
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

void copy_rollback_snapshot(AppStore& store, const fs::path& from, const fs::path& to) {
    copy_rollback_snapshots(store, {{to, from}});
}

void copy_rollback_snapshots(
    AppStore& store, const std::map<fs::path, fs::path>& sources, const std::set<fs::path>& left) {
    std::map<fs::path, TemporaryFile> copies;  // by their new names
    for (const auto& [to, from] : sources) {
        if (fs::exists(from)) share_file(from, copies.try_emplace(to, to.parent_path()).first->second.path());
    }
    if (copies.empty() && left.empty()) return;
    std::error_code ignored;
    for (const auto& name : left) fs::remove(name, ignored);
    for (const auto& [to, copy] : copies) fs::rename(copy.path(), to, ignored);
    store.update_state([&](PersistedState& state) {
        const auto before = state.rollbacks;
        for (const auto& name : left) state.rollbacks.erase(name.filename());
        for (const auto& [to, copy] : copies) {
            const auto known = before.find(sources.at(to).filename());
            state.rollbacks.erase(to.filename());
            if (known != before.end()) state.rollbacks[to.filename()] = known->second;
        }
    });
}

NewRollbackSnapshot::NewRollbackSnapshot(
    const AppStore& store, const fs::path& addonsFolder, const std::vector<std::string>& folders)
    : copy_(made_folder(folder_of_snapshots(store))) {
    std::vector<ArchiveItem> items;
    for (const auto& name : folders) {
        const auto folder = is_plain_name(name) ? child_ignoring_case(addonsFolder, name) : std::nullopt;
        std::error_code error;
        if (!folder || !fs::is_directory(*folder, error)) continue;
        folders_.push_back(folder->filename());
        items.push_back({folders_.back() + "/", {}});
        for (auto& item : items_below(*folder, folders_.back() + "/")) items.push_back(std::move(item));
    }
    std::ranges::sort(folders_);
    for (const auto& item : items) contents_.add(addonsFolder / item.name);
    constexpr int fast = 1;
    if (!items.empty()) write_archive(copy_.path(), items, fast);
}

std::unique_ptr<NewRollbackSnapshot> copy_for_rollback(
    const AppStore& store, const fs::path& addonsFolder, const std::vector<std::string>& folders) {
    if (folders.empty()) return nullptr;
    try {
        return std::make_unique<NewRollbackSnapshot>(store, addonsFolder, folders);
    } catch (const std::exception&) {
        return nullptr;
    }
}

bool NewRollbackSnapshot::holds(std::vector<std::string> folders) const {
    std::ranges::sort(folders);
    return folders == folders_ && contents_.unchanged();
}

// The flush of the records, which are written next, takes the new name along.
bool NewRollbackSnapshot::wait_for(const std::string& change) {
    std::error_code error;
    fs::rename(copy_.path(), place_of_waiting(copy_.path().parent_path(), change), error);
    return !error;
}

void settle_rollback_snapshots(const AppStore& store, const std::string& change) {
    const auto waiting = place_of_waiting(folder_of_snapshots(store), change);
    std::error_code error;
    if (!fs::exists(waiting, error)) return;
    for (const auto& [name, changed] : store.read_state().rollbacks) {
        if (changed.change == change) share_file(waiting, folder_of_snapshots(store) / name);
    }
    fs::remove(waiting, error);
}

}  // namespace tallowick
