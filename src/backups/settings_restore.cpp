#include "settings_restore.h"

#include <fcntl.h>
#include <stdio.h>
#include <sys/stat.h>

#include <algorithm>
#include <chrono>
#include <map>
#include <set>

#include "archive.h"
#include "client_folders.h"
#include "clock.h"
#include "failure.h"
#include "files.h"
#include "running.h"
#include "settings_backups.h"
#include "text.h"
#include "workers.h"

namespace tallowick {
namespace {

// Beside the settings lie what a restore may throw away, and whole settings that it has not yet replaced.
constexpr std::string_view stagingName = ".tallowick-wtf-stage-", previousName = ".tallowick-wtf-prev-";

struct StagingFolder {
    ~StagingFolder() { remove_whole(path); }
    const fs::path path;
};

// Where the settings lie. Players link the folder, so that several installations share one; after an
// interrupted restore the link may lead to a place that is empty.
fs::path settings_of(const WowClient& client) {
    const auto settings = settings_folder(client);
    std::error_code error;
    const auto linked = settings.parent_path() / fs::read_symlink(settings, error);
    const bool isLink = !error && fs::is_directory(linked.parent_path(), error);
    return canonical_or_same(isLink ? linked : settings);
}

std::string next_number() {
    const auto time = std::chrono::system_clock::now().time_since_epoch();
    return std::to_string(std::chrono::duration_cast<std::chrono::nanoseconds>(time).count());
}

Archive open_backup(const fs::path& file) {
    std::error_code error;
    if (!fs::is_regular_file(file, error)) throw Failure("Backup file not found");
    try {
        return Archive::open(file);
    } catch (const FileFailure& failure) {
        throw Failure("Failed opening backup: " + std::string(failure.what()));
    } catch (const DamagedArchive& failure) {
        throw Failure("Corrupt backup archive: " + std::string(failure.what()));
    }
}

// Where each file of the archive goes below the folder. Of entries with one path the last counts.
std::map<fs::path, const ArchiveEntry*> plan_extraction(const Archive& archive, const fs::path& folder) {
    std::map<fs::path, const ArchiveEntry*> files;
    std::set<fs::path> folders;
    for (const auto& entry : archive.entries()) {
        const auto names = safe_path(entry);
        if (!names) throw Failure("Unsafe path in backup archive");
        fs::path target = folder;
        for (const auto& name : *names) target /= name;
        folders.insert(entry.is_folder() ? target : target.parent_path());
        if (!entry.is_folder()) files[target] = &entry;
    }
    for (const auto& needed : folders) {
        std::error_code error;
        fs::create_directories(needed, error);
        if (error) throw Failure("Failed creating dir " + needed.string() + ": " + error.message());
    }
    return files;
}

// Older backups have no times for their files, which then are as old as the backup.
void set_time(const fs::path& file, std::uint64_t seconds) {
    const timespec times[] = {{.tv_nsec = UTIME_OMIT}, {.tv_sec = static_cast<time_t>(seconds)}};
    ::utimensat(AT_FDCWD, file.c_str(), times, 0);
}

// Players lock settings that the game shall not change. The archive does not say which.
void lock_like(const fs::path& replaced, const fs::path& file) {
    struct stat status {};
    constexpr mode_t writing = S_IWUSR | S_IWGRP | S_IWOTH;
    if (::stat(replaced.c_str(), &status) == 0 && (status.st_mode & writing) == 0)
        ::chmod(file.c_str(), status.st_mode);
}

void extract_backup_zip(
    const Archive& archive, const fs::path& folder, const fs::path& settings, std::uint64_t madeAt) {
    const auto planned = plan_extraction(archive, folder);
    const std::vector<std::pair<fs::path, const ArchiveEntry*>> files(planned.begin(), planned.end());
    in_parallel(files.size(), [&](std::size_t i) {
        const auto& [target, entry] = files[i];
        try {
            archive.extract(*entry, target);
            set_time(target, entry->modified != 0 ? entry->modified : madeAt);
            lock_like(settings / target.lexically_relative(folder), target);
        } catch (const FileFailure& failure) {
            throw Failure("Failed writing " + target.string() + ": " + failure.what());
        } catch (const DamagedArchive& failure) {
            throw Failure("Failed extracting " + target.string() + ": " + failure.what());
        }
    });
}

// Both folders change places in one step, where the file system can do that: then no moment is without
// settings.
bool exchange(const fs::path& one, const fs::path& other) {
    return ::renameat2(AT_FDCWD, one.c_str(), AT_FDCWD, other.c_str(), RENAME_EXCHANGE) == 0;
}

// Afterwards the replaced settings lie in the staging folder.
void swap_in(const fs::path& staging, const fs::path& settings, const fs::path& previous) {
    std::error_code error = flush_disk_of(staging), ignored;
    if (error) throw Failure("Failed writing " + staging.string() + ": " + error.message());
    if (exchange(staging, settings)) return;
    if (fs::exists(fs::symlink_status(settings, ignored))) {
        fs::rename(settings, previous, error);
        if (error)
            throw Failure("Could not replace your WTF folder — close World of Warcraft and try again.");
    }
    fs::rename(staging, settings, error);
    if (error) fs::rename(previous, settings, ignored);
    if (error) throw Failure("Failed swapping restored WTF: " + error.message());
    fs::rename(previous, staging, ignored);
}

}  // namespace

void refuse_while_game_runs() {
    if (wow_process_running()) throw Failure("Close World of Warcraft before restoring a WTF backup.");
}

void restore_local_wtf_backup(const AppStore& store, const WowClient& client, const std::string& backupId) {
    refuse_while_game_runs();
    const auto archive = open_backup(backup_file(backups_dir(store), backupId));
    const std::lock_guard guard(settings_lock());
    const auto settings = settings_of(client), folder = settings.parent_path();
    if (holds_mount(settings))  // it would go away with the replaced settings
        throw Failure(
            "Another folder is mounted inside your WTF folder. Unmount it, then restore the backup.");
    if (!archive.fits_into(folder))
        throw Failure("There is not enough free disk space to restore this backup. Nothing was changed.");
    const auto number = next_number();
    const StagingFolder staging{folder / (std::string(stagingName) + number)};
    std::error_code error;
    fs::create_directory(staging.path, error);  // fails where the game's disk is not there
    if (error) throw Failure("Failed creating WTF staging dir: " + error.message());
    const OpenFile held(staging.path, O_RDONLY);
    hold(held);
    const auto name = parse_backup_file_entry(client, backupId);
    extract_backup_zip(
        archive, staging.path, settings, name && name->createdAt != 0 ? name->createdAt : unix_time_secs());
    refuse_while_game_runs();
    swap_in(staging.path, settings, folder / (std::string(previousName) + number));
    flush(folder);
}

void finish_interrupted_restore(const WowClient& client) {
    const std::lock_guard guard(settings_lock());
    const auto settings = settings_of(client), folder = settings.parent_path();
    std::error_code error, ignored;
    std::vector<fs::path> staged;
    fs::path previous;  // the latest settings that were in use
    for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error)) {
        const auto name = entry->path().filename().string();
        if (name.starts_with(stagingName)) staged.push_back(entry->path());
        if (name.starts_with(previousName)) previous = std::max(previous, entry->path());
    }
    // Another account of the machine may be restoring right now.
    const auto isFree = [](const fs::path& left) { return hold(OpenFile(left, O_RDONLY)); };
    if (!std::all_of(staged.begin(), staged.end(), isFree)) return;
    if (!previous.empty() && !fs::exists(fs::symlink_status(settings, ignored)))
        fs::rename(previous, settings, ignored);
    for (const auto& left : staged) remove_whole(left);
}

}  // namespace tallowick
