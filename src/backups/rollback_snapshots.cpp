#include "rollback_snapshots.h"

#include <fcntl.h>

#include <algorithm>
#include <set>

#include "backup_store.h"
#include "clock.h"
#include "digest.h"
#include "failure.h"
#include "record.h"
#include "text.h"

namespace tallowick {
namespace {

fs::path folder_of_snapshots(const AppStore& store) { return store.app_data_dir() / "rollback"; }

// The snapshot from before a removal. It is kept until everything was restored.
fs::path earlier_one(const fs::path& snapshot) { return snapshot.native() + ".earlier"; }

// The beginning of the file names of all snapshots for a client. The records write its path with "\\". If a
// second game has the same path except for letter case, it has its own snapshots.
std::string mark_of(std::string_view addonsPath) {
    auto place = strip_verbatim_prefix(addonsPath);
    if (place == ascii_lower(place)) place = ascii_lower(addonsPath);
    return fnv1a_hex(replace_all(place, "\\", "/")) + "_";
}

// A relative link must lead to the same target as before, although the folder was moved.
void follow_moved_links(const fs::path& taken) {
    std::error_code ignored;
    for (const auto& entry : fs::recursive_directory_iterator(taken)) {
        const auto target = fs::read_symlink(entry, ignored);
        if (target.empty() || target.is_absolute() || fs::exists(entry, ignored)) continue;
        const auto before = taken.parent_path() / entry.path().lexically_relative(taken);
        fs::remove(entry);
        fs::create_symlink((before.parent_path() / target).lexically_normal(), entry);
    }
}

// Whether something is installed that the change removed or brought.
bool is_of_installed_addon(const fs::path& snapshot, const fs::path& addons) {
    try {
        const auto archive = open_rollback_snapshot(snapshot);
        const auto change = change_in(archive).value_or(ChangedAddons());
        std::set<std::string> folders(change.arriving.begin(), change.arriving.end());
        for (const auto& [name, target] : change.links) folders.insert(name);
        for (const auto& entry : archive.entries())
            folders.insert(entry.name.substr(0, entry.name.find('/')));
        folders.erase(std::string(changeFile));
        return std::ranges::any_of(
            folders, [&](const std::string& name) { return child_ignoring_case(addons, name).has_value(); });
    } catch (const std::exception&) {
        return true;  // nothing tells whose copy it is
    }
}

}  // namespace

ClientSnapshots::ClientSnapshots(const AppStore& store, std::string_view addonsPath)
    : beginning_(folder_of_snapshots(store) / mark_of(addonsPath)) {}

fs::path ClientSnapshots::of(Provider provider, std::string_view externalId) const {
    // The name of a folder can be part of a file name as it is. If some of its letters became "_", two
    // folders could have the same snapshot.
    const auto name =
        provider == Provider::local ? std::string(externalId) : sanitize_backup_name_part(externalId);
    return beginning_.native() + std::string(provider_label(provider)) + "_" + name + ".zip";
}

fs::path rollback_snapshot_path(
    const AppStore& store, std::string_view addonsPath, Provider provider, std::string_view externalId) {
    return ClientSnapshots(store, addonsPath).of(provider, externalId);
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

bool keep_taken(const AppStore& store, const fs::path& taken, const ChangedAddons& change) {
    if (change.snapshot.empty()) return false;
    const auto snapshot = folder_of_snapshots(store) / fs::path(change.snapshot).filename();
    std::error_code ignored;
    bool isKept = false;
    try {
        fs::create_directories(snapshot.parent_path());
        fs::remove(earlier_one(snapshot), ignored);
        if (change.arriving.empty()) fs::create_hard_link(snapshot, earlier_one(snapshot), ignored);
        follow_moved_links(taken);
        // The disk with the add-ons may have had no room for the description.
        const TemporaryFile description(snapshot.parent_path());
        if (const auto error = replace_file(description.path(), write_json(change)))
            throw std::system_error(error);
        auto items = items_below(taken);
        std::erase_if(items, [](const ArchiveItem& item) { return item.name == changeFile; });
        items.insert(items.begin(), {std::string(changeFile), description.path()});
        constexpr int fast = 1;
        write_archive(snapshot, items, fast);
        isKept = true;
    } catch (const std::exception&) {
        // The older snapshot is removed. It must not bring back files from before this one.
        if (fs::remove(snapshot, ignored)) return keep_taken(store, taken, change);
    }
    // The description of the change is removed. Otherwise the next start would make the snapshot again, from
    // whatever is left by then.
    fs::remove(taken / changeFile, ignored);
    return isKept;
}

bool has_room_for_snapshot(
    const AppStore& store, const fs::path& addonsFolder, const std::vector<std::string>& folders) {
    try {
        off_t size = 1;
        for (const auto& name : folders) {
            const auto folder = is_plain_name(name) ? child_ignoring_case(addonsFolder, name) : std::nullopt;
            for (const auto& item : folder ? items_below(*folder) : std::vector<ArchiveItem>())
                size += item.source.empty() ? 0 : fs::file_size(item.source);
        }
        // The space is really taken for a moment. The disk's free space alone would not tell of the player's
        // limit, or of a folder that cannot be written.
        fs::create_directories(folder_of_snapshots(store));
        const TemporaryFile reserved(folder_of_snapshots(store));
        const OpenFile file(reserved.path(), O_WRONLY | O_CREAT);
        return ::posix_fallocate(file.number, 0, size) == 0;
    } catch (const std::runtime_error&) {
        return false;
    }
}

void drop_rollback_snapshot(const fs::path& snapshot) {
    std::error_code error;
    fs::rename(earlier_one(snapshot), snapshot, error);
    if (error) fs::remove(snapshot, error);
}

void forget_removed_addons(const AppStore& store, const std::string& addonsPath) {
    constexpr std::uint64_t day = 24 * 60 * 60;
    std::error_code ignored;
    if (!fs::exists(addonsPath, ignored)) return;  // its disk may be away
    for (const fs::path& snapshot : entries_of(folder_of_snapshots(store))) {
        const bool isOfClient = snapshot.filename().native().starts_with(mark_of(addonsPath));
        if (!isOfClient || snapshot.extension() != ".zip") continue;
        const auto seen = time_of_change(snapshot);
        if (!seen || unix_time_secs() < *seen + day) continue;
        if (is_of_installed_addon(snapshot, addonsPath)) {
            fs::last_write_time(snapshot, fs::file_time_type::clock::now(), ignored);
        } else if (unix_time_secs() >= *seen + 14 * day) {
            fs::remove(earlier_one(snapshot), ignored);
            fs::remove(snapshot, ignored);
        }
    }
}

void copy_rollback_snapshots(const AppStore& store, const std::map<std::string, std::string>& origins) {
    std::map<std::string, TemporaryFile> copies;  // by their new file names
    std::vector<fs::path> left;
    std::error_code error, ignored;
    for (const fs::path& snapshot : entries_of(folder_of_snapshots(store))) {
        const std::string name = snapshot.filename();
        for (const auto& [client, origin] : origins) {
            if (name.starts_with(mark_of(client))) left.push_back(snapshot);
            if (!name.starts_with(mark_of(origin))) continue;
            const auto to = mark_of(client) + name.substr(mark_of(origin).size());
            const auto& copy = copies.try_emplace(to, snapshot.parent_path()).first->second.path();
            // A hard link takes no space on the disk, and neither file is ever changed.
            fs::create_hard_link(snapshot, copy, error);
            if (error) fs::copy_file(snapshot, copy, ignored);
        }
    }
    for (const auto& snapshot : left) fs::remove(snapshot, ignored);
    for (const auto& [to, copy] : copies) fs::rename(copy.path(), folder_of_snapshots(store) / to, ignored);
}

}  // namespace tallowick
