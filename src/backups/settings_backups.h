#pragma once

#include <cstdint>
#include <filesystem>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "backup_store.h"
#include "clients.h"

// Backups of a client's `WTF` folder, which has all settings of the game and its add-ons. The file name of a
// backup contains the client's folder, the time and the reason.
namespace tallowick {

struct LocalWtfBackup {
    std::string id;  // the backup's file name
    std::string label;
    std::string flavorDir;
    std::uint64_t createdAt = 0;
    std::uint64_t sizeBytes = 0;
    std::string path;
    std::string sha256;
    std::string machineName;
    std::string machineOs;
    std::string machineArch;
    std::string machineId;
    std::optional<std::string> cloudId;
    // The ids of the clients whose settings these are; empty if that is not known.
    std::vector<std::string> clients;
};

constexpr auto describe(Type<LocalWtfBackup>) {
    return record(field<&LocalWtfBackup::id>,
        field<&LocalWtfBackup::label>,
        field<&LocalWtfBackup::flavorDir>,
        field<&LocalWtfBackup::createdAt>,
        field<&LocalWtfBackup::sizeBytes>,
        field<&LocalWtfBackup::path>,
        field<&LocalWtfBackup::sha256>,
        field<&LocalWtfBackup::machineName>,
        field<&LocalWtfBackup::machineOs>,
        field<&LocalWtfBackup::machineArch>,
        field<&LocalWtfBackup::machineId>,
        field<&LocalWtfBackup::cloudId>(left_out),
        field<&LocalWtfBackup::clients>);
}

// The data in a backup's file name.
struct BackupName {
    std::string flavorPart;  // the name of the flavor folder, in the form that file names use
    std::uint64_t createdAt = 0;
    std::string label;

    std::string text() const;
};

BackupName backup_name(const WowClient& client, std::uint64_t createdAt, std::string_view label);

// Returns nothing if the file is not a backup of this client's flavor folder.
std::optional<BackupName> parse_backup_file_entry(const WowClient& client, std::string_view fileName);

// The data in the file name of a backup of any flavor folder. If it is not this client's, the folder's name
// ends at the first separator.
BackupName name_of_backup(const WowClient& client, const std::string& backupId);

// The record for a backup's file. Data that are missing in its metadata are taken from this machine.
LocalWtfBackup describe_backup(const std::filesystem::path& file, const WowClient& client,
    const BackupName& name, const StoredBackupMeta& meta);

// The path of the backup with this file name. Throws a Failure if the name is not a plain file name of a
// backup.
std::filesystem::path backup_file(const std::filesystem::path& backups, const std::string& backupId);

// Locked while a client's settings are copied or replaced, so that no copy contains both old and new files.
std::mutex& settings_lock();

// Makes a zip file with the client's settings. Ten of the player's own backups are kept, and ten automatic
// ones: a new one only replaces the oldest of its kind.
LocalWtfBackup create_wtf_backup_zip(const AppStore& store, const WowClient& client,
    const std::optional<std::string>& label, bool automatic = false);

// Called when the player restores a backup. If it is an automatic one, it stays from now on, and takes the
// place of no other.
void keep_chosen_backup(
    const std::filesystem::path& backups, const WowClient& client, const std::string& backupId);

// Backs up settings that are about to be replaced. If a backup with exactly these settings exists already, no
// older one is removed. Throws a Failure if the settings cannot be copied.
void keep_replaced_settings(const AppStore& store, const WowClient& client);

// The backups of all installations with such a flavor folder, the newest first.
std::vector<LocalWtfBackup> list_local_wtf_backups(const AppStore& store, const WowClient& client);

void delete_local_wtf_backup(const AppStore& store, const std::string& backupId);

}  // namespace tallowick
