#pragma once

#include <filesystem>
#include <functional>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "json_file.h"
#include "store.h"

// The home of all backups in the application folder, and the identity of the machine that makes them.
namespace tallowick {

// The folder of the settings backups, made when missing. Throws a Failure when it cannot be.
std::filesystem::path backups_dir(const AppStore& store);

// What is known of a backup beyond its file.
struct StoredBackupMeta {
    std::string sha256;  // empty when it could not be computed
    std::string machineName;
    std::string machineOs;
    std::string machineArch;
    std::string machineId;
    std::optional<std::string> cloudId;
    std::string label;              // as the player typed it: a file's name cannot hold every letter
    std::optional<bool> automatic;  // made by the program itself; older versions did not note it
    // By id, whose settings these are: a copied game has the backups of the other as well. Older versions did
    // not note that either.
    std::vector<std::string> clients;
};

constexpr auto describe(Type<StoredBackupMeta>) {
    return record(field<&StoredBackupMeta::sha256>(or_default),
        field<&StoredBackupMeta::machineName>(or_default),
        field<&StoredBackupMeta::machineOs>(or_default),
        field<&StoredBackupMeta::machineArch>(or_default),
        field<&StoredBackupMeta::machineId>(or_default),
        field<&StoredBackupMeta::cloudId>(left_out),
        field<&StoredBackupMeta::label>(or_default | left_out),
        field<&StoredBackupMeta::automatic>(left_out),
        field<&StoredBackupMeta::clients>(or_default | left_out));
}

using BackupsMeta = std::map<std::string, StoredBackupMeta>;  // by the backup's file name

// The file that holds them. Nobody minds when it cannot be written: a backup is good without its metadata,
// which the next listing makes anew.
JsonFile<BackupsMeta> backups_meta(const std::filesystem::path& backups);

// Text as part of a file name: all but ASCII letters, digits and "-" become "_", one for each character.
std::string sanitize_backup_name_part(std::string_view text);

struct MachineInfo {
    std::string machineName;
    std::string machineOs;
    std::string machineArch;
    std::string machineId;  // differs between machines and between users
};

constexpr auto describe(Type<MachineInfo>) {
    return record(field<&MachineInfo::machineName>,
        field<&MachineInfo::machineOs>,
        field<&MachineInfo::machineArch>,
        field<&MachineInfo::machineId>);
}

// This machine's, found out once.
const MachineInfo& read_machine_info();

// The metadata with this machine's identity where they have none.
StoredBackupMeta with_this_machine(StoredBackupMeta meta);

// A machine's name as it is shown: without control characters and ".local", and not too long.
std::string shown_machine_name(std::string_view name);

}  // namespace tallowick
