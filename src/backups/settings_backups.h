#pragma once

#include <cstdint>
#include <filesystem>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "backup_store.h"
#include "clients.h"

// Copies of a client's `WTF` folder, which holds all settings of the game and of its add-ons. A backup's file
// name tells whose it is, when it was made and why.
namespace tallowick {

struct LocalWtfBackup {
    std::string id;  // its file name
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
    std::vector<std::string> clients;  // whose settings they are; empty where that is not known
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

// What a backup's file name says.
struct BackupName {
    std::string flavorPart;  // the flavor folder's name as file names hold it
    std::uint64_t createdAt = 0;
    std::string label;

    std::string text() const;
};

BackupName backup_name(const WowClient& client, std::uint64_t createdAt, std::string_view label);

// Nothing when the file is no backup of this client's flavor folder.
std::optional<BackupName> parse_backup_file_entry(const WowClient& client, std::string_view fileName);

// The same for any backup: of another folder's, its part ends at the first separator.
BackupName name_of_backup(const WowClient& client, const std::string& backupId);

// The record of a backup's file. What its metadata lack comes from this machine.
LocalWtfBackup describe_backup(const std::filesystem::path& file, const WowClient& client,
    const BackupName& name, const StoredBackupMeta& meta);

// The file of that name among the backups. Throws a Failure for what is no backup's plain name.
std::filesystem::path backup_file(const std::filesystem::path& backups, const std::string& backupId);

// Held by who copies or replaces the settings of a client, so that no copy is a mixture.
std::mutex& settings_lock();

// Zips the client's settings. Of its more than ten backups the oldest go, and those that the program made by
// itself before the player's own. An automatic one never costs any of these, nor the few automatic ones
// before it.
LocalWtfBackup create_wtf_backup_zip(const AppStore& store, const WowClient& client,
    const std::optional<std::string>& label, bool automatic = false);

// The same for settings that are about to be replaced. Those that a backup of the client holds already, as
// after another restore, cost no older backup. Throws a Failure when they can't be copied.
void keep_replaced_settings(const AppStore& store, const WowClient& client);

// Those of all installations that have such a flavor folder, newest first.
std::vector<LocalWtfBackup> list_local_wtf_backups(const AppStore& store, const WowClient& client);

void delete_local_wtf_backup(const AppStore& store, const std::string& backupId);

}  // namespace tallowick
