#include "settings_backups.h"

#include <algorithm>
#include <chrono>
#include <thread>

#include "archive.h"
#include "client_folders.h"
#include "clock.h"
#include "digest.h"
#include "failure.h"
#include "file_stamps.h"
#include "large_pages.h"
#include "linked_settings.h"
#include "text.h"

namespace tallowick {
namespace {

constexpr std::string_view separator = "__", ending = ".zip";
// So many of the player's own are kept, and as many automatic ones.
constexpr std::size_t keptOfEachKind = 10;

std::string checksum_of(const fs::path& file) {
    try {
        return sha256_hex_of_file(file);
    } catch (const std::system_error&) {
        return {};
    }
}

struct BackupFile {
    fs::path path;
    std::string name;
    BackupName parsed;
};

bool is_of(const WowClient& client, const std::vector<std::string>& clients) {
    return std::ranges::find(clients, client.id) != clients.end();
}

// The client's backups, the newest first. If the player has renamed the folder, older backups are found by
// their metadata.
std::vector<BackupFile> backup_files(
    const fs::path& backups, const WowClient& client, const BackupsMeta& meta) {
    std::vector<BackupFile> files;
    std::error_code error;
    for (fs::directory_iterator entry(backups, error), end; !error && entry != end; entry.increment(error)) {
        const auto name = entry->path().filename().string();
        const auto known = meta.find(name);
        const bool isOwn = known != meta.end() && is_of(client, known->second.clients);
        if (isOwn || parse_backup_file_entry(client, name))
            files.push_back({entry->path(), name, name_of_backup(client, name)});
    }
    std::sort(files.begin(), files.end(), [](const BackupFile& one, const BackupFile& other) {
        return std::tie(other.parsed.createdAt, one.name) < std::tie(one.parsed.createdAt, other.name);
    });
    return files;
}

// The program makes backups automatically before updates and similar changes, and there are soon ten of them.
// Backups from older versions or other computers are recognised as automatic only by their labels.
bool is_automatic(const BackupFile& file, const BackupsMeta& meta) {
    constexpr std::string_view labels[] = {"auto-update",
        "pre-update",
        "pre-clone",
        "pre-clean-import",
        "pre-pack",
        "pre-sv-reset",
        "pre-restore"};
    const auto known = meta.find(file.name);
    if (known != meta.end() && known->second.automatic) return *known->second.automatic;
    return std::ranges::find(labels, file.parsed.label) != std::end(labels);
}

// Removes the oldest backups of the new one's kind: automatic ones never replace the player's own, or the
// other way round. If a backup's time is in the future, the clock was set back since, so it is older than it
// seems. If several automatic backups are equal, because nobody has played between two updates, only the
// newest stays.
void remove_oldest(
    const fs::path& backups, const WowClient& client, const BackupName& newest, BackupsMeta& meta) {
    const auto made = meta[newest.text()];
    const bool isAutomatic = made.automatic == true;
    auto files = backup_files(backups, client, meta);
    std::erase_if(files, [&](const BackupFile& file) {
        const auto known = meta.find(file.name);
        return known == meta.end() || !is_of(client, known->second.clients) || file.name == newest.text() ||
               known->second.isChosen || is_automatic(file, meta) != isAutomatic;
    });
    std::ranges::stable_partition(files, [&](const BackupFile& file) {
        return file.parsed.createdAt != 0 && file.parsed.createdAt <= newest.createdAt;
    });
    const auto equal = std::ranges::stable_partition(files, [&](const BackupFile& file) {
        return !isAutomatic || made.sha256.empty() || meta[file.name].sha256 != made.sha256;
    });
    const std::size_t different = equal.begin() - files.begin();
    for (auto i = std::min(keptOfEachKind - 1, different); i < files.size(); ++i) {
        auto& clients = meta[files[i].name].clients;
        std::erase(clients, client.id);
        if (!clients.empty()) continue;
        std::error_code ignored;
        fs::remove(files[i].path, ignored);
        meta.erase(files[i].name);
    }
}

// Returns false if a file was changed during the copying. The copy may then have half of the change.
bool pack_settings(const fs::path& settings, const fs::path& target) {
    const ReturnsFreeMemory afterwards;  // some players have tens of thousands of files
    auto items = items_below(settings);
    // Files with unsafe names are left out: the game cannot open them, and restoring would refuse the whole
    // backup because of them.
    std::erase_if(items, [](const ArchiveItem& item) { return !safe_path({.name = item.name}); });
    FileStamps stamps;
    for (auto& item : items) {
        // The files keep their times, because these tell how old prices and recordings are.
        item.modified = static_cast<std::uint32_t>(time_of_change(item.source).value_or(0));
        if (!item.source.empty()) stamps.add(item.source);
    }
    write_archive(target, items);
    return stamps.unchanged();
}

// When the player leaves, the game writes one file after another for some seconds.
void write_backup(const fs::path& settings, const fs::path& target) {
    constexpr std::chrono::milliseconds pause(500);
    for (int triesLeft = 10;; --triesLeft) {
        try {
            if (pack_settings(settings, target) || triesLeft == 0) return;
        } catch (const FileFailure& failure) {
            if (failure.step != FileFailure::Step::read)
                throw Failure("Failed creating WTF backup: " + std::string(failure.what()));
            const bool wasReplaced = failure.reason == std::errc::text_file_busy ||
                                     failure.reason == std::errc::no_such_file_or_directory;
            if (!wasReplaced || triesLeft == 0)
                throw Failure("Failed reading " + failure.file.string() + ": " + failure.what());
        }
        std::this_thread::sleep_for(pause);
    }
}

struct NewBackup {
    BackupName name;
    StoredBackupMeta meta;
};

// Copies the present settings into a new file.
NewBackup write_new_backup(
    const fs::path& backups, const WowClient& client, std::string_view label, bool automatic) {
    const auto settings = settings_folder(client);
    refuse_without_linked_accounts(client);
    std::error_code error;
    if (!fs::is_directory(settings, error)) {
        throw Failure("No WTF settings folder found yet — log into World of Warcraft once first.");
    }
    const std::string typed(trim(label));
    auto name = backup_name(client, unix_time_secs(), typed);
    if (name.label.empty()) name.label = "snapshot";
    while (fs::exists(backups / name.text(), error)) ++name.createdAt;  // perhaps another installation's
    const auto file = backups / name.text();
    write_backup(settings, file);
    return {name,
        with_this_machine(
            {.sha256 = checksum_of(file), .label = typed, .automatic = automatic, .clients = {client.id}})};
}

void enlist(const fs::path& backups, const WowClient& client, const NewBackup& backup) {
    backups_meta(backups).change([&](BackupsMeta& all) {
        all[backup.name.text()] = backup.meta;
        remove_oldest(backups, client, backup.name, all);
    });
}

}  // namespace

std::string BackupName::text() const {
    return flavorPart + std::string(separator) + std::to_string(createdAt) + std::string(separator) + label +
           std::string(ending);
}

BackupName backup_name(const WowClient& client, std::uint64_t createdAt, std::string_view label) {
    return {sanitize_backup_name_part(client.flavorDir), createdAt, sanitize_backup_name_part(trim(label))};
}

std::optional<BackupName> parse_backup_file_entry(const WowClient& client, std::string_view fileName) {
    const auto flavorPart = sanitize_backup_name_part(client.flavorDir);
    const auto prefix = flavorPart + std::string(separator);
    if (!fileName.starts_with(prefix) || !fileName.ends_with(ending)) return std::nullopt;
    while (fileName.ends_with(ending)) fileName.remove_suffix(ending.size());
    fileName.remove_prefix(std::min(prefix.size(), fileName.size()));
    const auto end = fileName.find(separator);
    return BackupName{flavorPart,
        parse_whole<std::uint64_t>(fileName.substr(0, end)).value_or(0),
        end == fileName.npos ? "snapshot" : std::string(fileName.substr(end + separator.size()))};
}

BackupName name_of_backup(const WowClient& client, const std::string& backupId) {
    if (const auto own = parse_backup_file_entry(client, backupId)) return *own;
    // The folder had another name at that time. That name may contain the separator, and also short numbers
    // between two of them.
    BackupName name{"", 0, "snapshot"};
    for (auto at = backupId.find(separator); at != backupId.npos; at = backupId.find(separator, at + 1)) {
        WowClient maker;
        maker.flavorDir = backupId.substr(0, at);
        const auto found = parse_backup_file_entry(maker, backupId);
        if (found && found->createdAt > name.createdAt) name = *found;
    }
    return name;
}

fs::path backup_file(const fs::path& backups, const std::string& backupId) {
    if (!is_plain_name(backupId) || !backupId.ends_with(ending)) throw Failure("Invalid backup ID");
    return backups / backupId;
}

LocalWtfBackup describe_backup(
    const fs::path& file, const WowClient& client, const BackupName& name, const StoredBackupMeta& meta) {
    std::error_code error;
    const auto size = fs::file_size(file, error);
    const auto maker = with_this_machine(meta);
    return {.id = file.filename().string(),
        .label = meta.label.empty() ? name.label : meta.label,
        .flavorDir = client.flavorDir,
        .createdAt = name.createdAt,
        .sizeBytes = error ? 0 : size,
        .path = file.string(),
        .sha256 = meta.sha256,
        .machineName = maker.machineName,
        .machineOs = maker.machineOs,
        .machineArch = maker.machineArch,
        .machineId = maker.machineId,
        .cloudId = meta.cloudId,
        .clients = meta.clients};
}

std::mutex& settings_lock() {
    static std::mutex lock;
    return lock;
}

LocalWtfBackup create_wtf_backup_zip(
    const AppStore& store, const WowClient& client, const std::optional<std::string>& label, bool automatic) {
    refuse_absent_game(store, client);
    const std::lock_guard guard(settings_lock());
    const auto backups = backups_dir(store);
    const auto backup = write_new_backup(backups, client, label.value_or(""), automatic);
    enlist(backups, client, backup);
    return describe_backup(backups / backup.name.text(), client, backup.name, backup.meta);
}

void keep_chosen_backup(const fs::path& backups, const WowClient& client, const std::string& backupId) {
    backups_meta(backups).change([&](BackupsMeta& all) {
        all[backupId].isChosen |= is_automatic({{}, backupId, name_of_backup(client, backupId)}, all);
    });
}

void keep_replaced_settings(const AppStore& store, const WowClient& client) {
    const std::lock_guard guard(settings_lock());
    std::error_code error;
    if (!fs::exists(settings_folder(client), error)) return;
    const auto backups = backups_dir(store);
    const auto backup = write_new_backup(backups, client, "pre-restore", true);
    const auto file = backups / backup.name.text();
    const auto holds_the_same = [&](const BackupsMeta::value_type& known) {
        const auto& [name, meta] = known;
        return meta.sha256 == backup.meta.sha256 && is_of(client, meta.clients) &&
               fs::exists(backups / name, error);
    };
    const bool isKept = std::ranges::any_of(backups_meta(backups).read(), holds_the_same);
    if (isKept) {
        fs::remove(file, error);
    } else {
        enlist(backups, client, backup);
    }
}

std::vector<LocalWtfBackup> list_local_wtf_backups(const AppStore& store, const WowClient& client) {
    fs::path backups;
    try {
        backups = backups_dir(store);
    } catch (const Failure&) {
        return {};
    }
    auto known = backups_meta(backups).read();
    BackupsMeta found;  // the checksums that had to be calculated
    std::vector<LocalWtfBackup> list;
    for (const auto& file : backup_files(backups, client, known)) {
        const auto [entry, isNew] = known.try_emplace(file.name);
        if (isNew) entry->second = with_this_machine({});
        if (entry->second.sha256.empty()) {
            entry->second.sha256 = checksum_of(file.path);
            found.insert(*entry);
        }
        list.push_back(describe_backup(file.path, client, file.parsed, entry->second));
    }
    if (!found.empty()) {
        backups_meta(backups).change([&](BackupsMeta& all) {
            for (const auto& [name, meta] : found)
                all.try_emplace(name, meta).first->second.sha256 = meta.sha256;
        });
    }
    return list;
}

void delete_local_wtf_backup(const AppStore& store, const std::string& backupId) {
    const auto backups = backups_dir(store);
    std::error_code error;
    fs::remove(backup_file(backups, backupId), error);
    if (error) throw Failure("Failed deleting backup: " + error.message());
    backups_meta(backups).change([&](BackupsMeta& all) { all.erase(backupId); });
}

}  // namespace tallowick
