#include "settings_restore.h"

#include <fcntl.h>
#include <sys/stat.h>

#include <algorithm>
#include <map>
#include <set>

#include "archive.h"
#include "client_folders.h"
#include "clock.h"
#include "failure.h"
#include "files.h"
#include "running.h"
#include "settings_backups.h"
#include "settings_staging.h"
#include "silent_disks.h"
#include "workers.h"

namespace tallowick {
namespace {

// The real folder with the settings. Players may replace it with a link, so that several installations share
// one. After an interrupted restore, the link's target may be missing.
fs::path settings_of(const WowClient& client) {
    const auto settings = game_folder(client, "WTF");
    std::error_code error;
    const auto linked = settings.parent_path() / fs::read_symlink(settings, error);
    const bool isLink = !error && fs::is_directory(linked.parent_path(), error);
    return canonical_or_same(isLink ? linked : settings);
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

struct PlannedFile {
    fs::path name;    // the path in the settings
    fs::path target;  // the path in the staging folder
    const ArchiveEntry* entry;
};

// Makes all folders and decides where each file is written. If a path appears twice in the archive, the last
// one counts.
std::vector<PlannedFile> plan_extraction(const Archive& archive, SettingsStaging& staging) {
    std::map<fs::path, const ArchiveEntry*> files;
    std::set<fs::path> folders;
    for (const auto& entry : archive.entries()) {
        const auto names = safe_path(entry);
        if (!names) throw Failure("Unsafe path in backup archive");
        fs::path path;
        for (const auto& name : *names) path /= name;
        folders.insert(entry.is_folder() ? path : path.parent_path());
        if (!entry.is_folder()) files[path] = &entry;
    }
    std::vector<PlannedFile> planned;
    for (const auto& [name, entry] : files) {
        if (const auto target = staging.place_of_file(name)) planned.push_back({name, *target, entry});
    }
    for (const auto& name : folders) {
        const auto needed = staging.place_of_folder(name);
        std::error_code error;
        if (needed) fs::create_directories(*needed, error);
        if (error) throw Failure("Failed creating dir " + needed->string() + ": " + error.message());
    }
    return planned;
}

// In older backups, files have no times. They get the time of the backup.
void set_time(const fs::path& file, std::uint64_t seconds) {
    const timespec times[] = {{.tv_nsec = UTIME_OMIT}, {.tv_sec = static_cast<time_t>(seconds)}};
    ::utimensat(AT_FDCWD, file.c_str(), times, 0);
}

void extract_backup_zip(
    const Archive& archive, SettingsStaging& staging, const fs::path& settings, std::uint64_t madeAt) {
    const auto files = plan_extraction(archive, staging);
    // Two threads cannot add files to the same folder at the same time. So each thread begins in another part
    // of the list.
    const auto parts = worker_threads(), size = (files.size() + parts - 1) / parts;
    in_parallel(size * parts, [&](std::size_t turn) {
        const auto at = turn % parts * size + turn / parts;
        if (at >= files.size()) return;
        const auto& [name, target, entry] = files[at];
        try {
            archive.extract(*entry, target);
            set_time(target, entry->modified != 0 ? entry->modified : madeAt);
            // Players make settings read-only that the game must not change, or share them with others. The
            // archive does not store that.
            take_rights(settings / name, target);
        } catch (const FileFailure& failure) {
            throw Failure("Failed writing " + target.string() + ": " + failure.what());
        } catch (const DamagedArchive& failure) {
            throw Failure("Failed extracting " + target.string() + ": " + failure.what());
        }
    });
}

// It is easy to choose the wrong backup, and the present settings may be the result of months. So they are
// saved first.
void keep_replaced(const AppStore& store, const WowClient& client) {
    try {
        keep_replaced_settings(store, client);
    } catch (const Failure& failure) {
        throw Failure(failure.what(), Failure::Kind::no_copy);
    }
}

}  // namespace

void refuse_while_game_runs() {
    if (wow_process_running()) throw Failure("Close World of Warcraft before restoring a WTF backup.");
}

void restore_local_wtf_backup(
    const AppStore& store, const WowClient& client, const std::string& backupId, bool withoutCopy) {
    refuse_while_game_runs();
    refuse_absent_game(store, client);
    const auto backups = backups_dir(store);
    const auto archive = open_backup(backup_file(backups, backupId));
    keep_chosen_backup(backups, client, backupId);
    if (!withoutCopy) keep_replaced(store, client);
    const std::lock_guard guard(settings_lock());
    const auto place = game_folder(client, "WTF");
    std::error_code error;
    const bool isLink = fs::is_symlink(place, error);
    if (SilentDisks().hold(place) || (isLink && !fs::exists(place, error))) refuse_dead_link(place);
    const auto settings = settings_of(client);
    // A folder that is a link, or perhaps another disk, cannot be exchanged as a whole.
    const bool isLinked =
        fs::is_directory(settings, error) && (isLink || holds_mount(settings.parent_path()));
    SettingsStaging staging(settings, isLinked);
    if (staging.is_on_one_disk() && !archive.fits_into(settings.parent_path()))
        throw Failure("There is not enough free disk space to restore this backup. Nothing was changed.");
    const auto madeAt = name_of_backup(client, backupId).createdAt;
    extract_backup_zip(archive, staging, settings, madeAt != 0 ? madeAt : unix_time_secs());
    refuse_while_game_runs();
    staging.swap_in();
}

void finish_interrupted_restore(const WowClient& client) {
    if (SilentDisks().hold(game_folder(client, "WTF"))) return;
    const std::lock_guard guard(settings_lock());
    finish_interrupted_staging(settings_of(client));
}

}  // namespace tallowick
