#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "json_file.h"
#include "store.h"

// The folder for all backups, and the data that identify the machine on which a backup was made.
namespace tallowick {

// The folder of the settings backups. It is made if it is missing. Throws a Failure if that is not possible.
std::filesystem::path backups_dir(const AppStore& store);

// Data about a backup that are not in its file.
struct StoredBackupMeta {
    std::string sha256;  // empty if it could not be calculated
    std::string machineName;
    std::string machineOs;
    std::string machineArch;
    std::string machineId;
    std::optional<std::string> cloudId;
    std::string label;  // exactly as the player typed it; a file name cannot contain every letter
    // Whether the program made it automatically; older versions did not store this.
    std::optional<bool> automatic;
    // Whether the program made it automatically and the player has restored it. It stays until he deletes it.
    bool isChosen = false;
    // The ids of the clients whose settings these are. If a game was copied, both clients have the same
    // backups. Older versions did not store this either.
    std::vector<std::string> clients;
    // The account to whose cloud backups it could not be added yet.
    std::optional<std::int64_t> waitsFor;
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
        field<&StoredBackupMeta::isChosen>(or_default),
        field<&StoredBackupMeta::clients>(or_default | left_out),
        field<&StoredBackupMeta::waitsFor>(left_out));
}

using BackupsMeta = std::map<std::string, StoredBackupMeta>;  // by the backup's file name

// The file with these data. If it cannot be written, that is ignored: a backup also works without them, and
// the next listing makes them again.
JsonFile<BackupsMeta> backups_meta(const std::filesystem::path& backups);

// Makes a text usable in a file name. Everything except ASCII letters, digits and "-" becomes "_", one for
// each character.
std::string sanitize_backup_name_part(std::string_view text);

struct MachineInfo {
    std::string machineName;
    std::string machineOs;
    std::string machineArch;
    std::string machineId;  // different on each machine and for each user
};

constexpr auto describe(Type<MachineInfo>) {
    return record(field<&MachineInfo::machineName>,
        field<&MachineInfo::machineOs>,
        field<&MachineInfo::machineArch>,
        field<&MachineInfo::machineId>);
}

// The data of this machine. They are only read once.
const MachineInfo& read_machine_info();

// Adds this machine's data if the metadata have none.
StoredBackupMeta with_this_machine(StoredBackupMeta meta);

// The form in which a machine's name is shown: without control characters and ".local", and not too long.
std::string shown_machine_name(std::string_view name);

}  // namespace tallowick
