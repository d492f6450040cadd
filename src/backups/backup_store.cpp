/*
 * Provides the folder and the index file for backups, and describes the computer that a backup
 * comes from. The description is made once from the environment and the system, with the name
 * cleaned for display. with_this_machine then uses it for the fields that a backup's own data
 * leaves empty.
 */
#include "backup_store.h"

#include <cstdlib>

#include "digest.h"
#include "failure.h"
#include "system.h"
#include "text.h"

namespace tallowick {
namespace {

std::string found_machine_name() {
    for (const auto* variable : {"COMPUTERNAME", "HOSTNAME"}) {
        const char* value = std::getenv(variable);
        // A variable that is unset, blank or not valid UTF-8 is passed over, and the next source
        // is tried.
        if (value != nullptr && is_utf8(value) && !trim(value).empty()) return value;
    }
    return machine_name();
}

MachineInfo make_machine_info() {
    MachineInfo info{shown_machine_name(found_machine_name()), os_name(), architecture(), ""};
    const auto identity = lower(info.machineName) + ":" + info.machineOs + ":" + info.machineArch + ":" +
                          to_utf8(config_home().native());
    // The id depends on this exact text, so any change to its parts or their order gives the same
    // computer a new id. The name is in lower case, so that its spelling in capitals makes no
    // difference.
    info.machineId = sha256_hex(identity).substr(0, 12);
    return info;
}

}  // namespace

fs::path backups_dir(const AppStore& store) {
    const auto folder = store.app_data_dir() / "backups";
    std::error_code error;
    fs::create_directories(folder, error);
    if (error) throw Failure("Failed creating backups dir: " + error.message());
    return folder;
}

JsonFile<BackupsMeta> backups_meta(const fs::path& backups) {
    return JsonFile<BackupsMeta>(backups / "backups_meta.json");
}

std::string sanitize_backup_name_part(std::string_view text) {
    std::string part;
    for (const char c : text) {
        // For example, "Zoë-1" becomes "Zo_-1", because only the first of the two bytes of ë adds
        // a "_".
        if ((c & 0xC0) == 0x80) continue;  // a further byte of a character that already has its "_"
        part += is_ascii_letter_or_digit(c) || c == '-' ? c : '_';
    }
    return part;
}

std::string shown_machine_name(std::string_view name) {
    constexpr std::size_t longestName = 64;
    name = trim(name);
    if (name.ends_with(".local")) name.remove_suffix(6);
    std::string shown;
    std::size_t characters = 0;
    for (std::size_t at = 0; at < name.size();) {
        // Takes in all bytes of one character, so that the limit counts characters and never cuts
        // one in half.
        std::size_t end = at + 1;
        while (end < name.size() && (name[end] & 0xC0) == 0x80) ++end;
        const auto character = name.substr(at, end - at);
        at = end;
        const auto first = static_cast<unsigned char>(character.front());
        // The last range is U+0080 to U+009F, the control characters that take two bytes in UTF-8.
        // Control characters are left out and do not count towards the limit.
        const bool control =
            first < 0x20 || first == 0x7F || (character >= "\xC2\x80" && character <= "\xC2\x9F");
        if (control) continue;
        if (++characters > longestName) break;
        shown += character;
    }
    return shown.empty() ? "Desktop" : shown;
}

const MachineInfo& read_machine_info() {
    // Made at the first call and then kept, so later changes to the environment have no effect
    // until the next start.
    static const MachineInfo info = make_machine_info();
    return info;
}

StoredBackupMeta with_this_machine(StoredBackupMeta meta) {
    const auto& here = read_machine_info();
    const auto fill = [](std::string& field, const std::string& own) {
        // A value that is already there stays, so a backup from another computer keeps its origin.
        if (field.empty()) field = own;
    };
    fill(meta.machineName, here.machineName);
    fill(meta.machineOs, here.machineOs);
    fill(meta.machineArch, here.machineArch);
    fill(meta.machineId, here.machineId);
    return meta;
}

}  // namespace tallowick
