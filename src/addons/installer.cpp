#include "installer.h"

#include <fcntl.h>

#include <algorithm>
#include <chrono>
#include <fstream>
#include <memory>
#include <set>

#include "clients.h"
#include "failure.h"
#include "record.h"
#include "text.h"
#include "workers.h"

namespace tallowick {
namespace {

std::timed_mutex addonsInstallLock;  // guards exchanges and deletions of folders

constexpr std::string_view stagingName = ".tallowick-stage-", backupName = ".tallowick-backup-";
// This file lists the folders that a change installs, so that the change can be undone after a crash. It is
// written before the first folder is moved, into the folder for the old add-ons.
constexpr std::string_view movesFile = ".moves.json";

bool move(const fs::path& from, const fs::path& to) {
    std::error_code error;
    fs::rename(from, to, error);
    return !error;
}

bool holds_same(const fs::path& one, const fs::path& other) {
    const auto is_same = [](const ArchiveItem& item, const ArchiveItem& same) {
        if (item.name != same.name || item.name.ends_with('/')) return item.name == same.name;
        return fs::file_size(item.source) == fs::file_size(same.source) &&
               read_file(item.source) == read_file(same.source);
    };
    try {
        return std::ranges::equal(items_below(one), items_below(other), is_same);
    } catch (const std::runtime_error&) {
        return false;  // a list that cannot be read
    }
}

// In the game, folder names that only differ in letter case are the same.
std::vector<std::string> present_folders(const fs::path& addons, const std::vector<std::string>& wanted) {
    std::vector<std::string> present;  // by folder name
    for (const auto& entry : entries_of(addons)) {
        std::string name = entry.path().filename();
        if (is_plain_name(name) && has_ignoring_case(wanted, name)) present.push_back(std::move(name));
    }
    return present;
}

// The two temporary folders of a change, inside the add-ons folder. Their names begin with a dot, so that
// scans ignore them. The staging folder is locked while the change is running. If nobody holds the lock, the
// change was interrupted, and any thread or other user of the machine may clean it up.
class Swap {
public:
    // Before a new staging folder is locked, another process may think that it is left over and delete it.
    // Then the next name is tried.
    explicit Swap(const fs::path& addons) : addons_(addons) {
        constexpr int mostAttempts = 100;
        for (int attempt = 0; attempt != mostAttempts; ++attempt) {
            choose(next_number());
            if (!create(staging_)) continue;  // another change has just taken this number
            if (hold_staging() && is_there(staging_)) return;
            std::error_code ignored;
            fs::remove(staging_, ignored);
        }
        refuse(addons_);
    }

    // A change that was started earlier, perhaps by another process.
    Swap(const fs::path& addons, const std::string& number) : addons_(addons) { choose(number); }

    // If the records already contain the change, completes it, otherwise undoes it. A change that is still
    // running is not touched.
    void finish_interrupted(const AppStore& store) {
        if (!hold_staging() && is_there(staging_)) return;
        if (store.read_state().lastInstallation == number_) settle();
        std::error_code error;
        const auto list = read_file(backup_ / movesFile, error);
        // If the list is missing or was never completely written, either nothing was moved yet or everything
        // is done.
        const bool none = list ? list->empty() : error == std::errc::no_such_file_or_directory;
        if (none) finish(store);
        const auto moves = list ? try_read_json<ChangedAddons>(*list) : std::nullopt;
        // If the list is from another version of the program, or contains a path outside the add-ons folder,
        // nothing is touched.
        if (none || !moves || !std::ranges::all_of(moves->arriving, is_plain_name)) return;
        arriving_ = moves->arriving;
        take_back();
    }

    void write_arriving(const Archive& archive, const InstallPlan& plan) {
        for (const auto& folder : plan.folders) {
            std::error_code error;
            fs::create_directory(staging_ / folder, error);
            if (error) throw Failure("Could not create addon folders on disk.");
        }
        for (const auto& [name, target] : plan.links) {
            std::error_code error;
            fs::create_symlink(target, staging_ / name, error);
            if (error) throw Failure("Could not create addon folders on disk.");
        }
        try {
            in_parallel(plan.files.size(),
                [&](std::size_t i) { archive.extract(*plan.files[i].entry, staging_ / plan.files[i].path); });
        } catch (const DamagedArchive&) {
            throw Failure("Could not extract a file from the addon archive.");
        } catch (const FileFailure& failure) {
            const bool opened = failure.step == FileFailure::Step::write;
            throw Failure(opened ? "Failed while writing addon files to disk."
                                 : "Could not write addon files to disk.");
        }
        for (const auto& folder : plan.folders) {
            if (const auto replaced = child_ignoring_case(addons_, folder))
                take_rights(*replaced, staging_ / folder);
        }
        arriving_ = plan.addons;
    }

    // Must be called after all new files were written. From then on, a power cut cannot damage them.
    void list_moves() {
        create(backup_);
        const bool isListed = bool(std::ofstream(backup_ / movesFile)
                                   << write_json(ChangedAddons{.arriving = arriving_}) << std::flush);
        // A removal must also work if the disk is full, because it makes space.
        if (arriving_.empty()) return;
        if (!isListed) throw Failure("Could not prepare temporary backup folder.");
        if (flush_disk_of(staging_)) throw Failure("Failed while writing addon files to disk.");
    }

    // Moves the old folders out and the new ones in, then updates the records. If anything fails, all folders
    // are moved back.
    void run(const Exchange& exchange, AppStore& store, const RecordChange& record) {
        const bool isRemoval = arriving_.empty();
        arriving_ = without(std::move(arriving_), exchange.staying);
        auto names = exchange.leaving;
        names.insert(names.end(), arriving_.begin(), arriving_.end());
        const auto leaving = present_folders(addons_, names);
        const bool isKept = isRemoval || !is_same(leaving);
        for (const auto& name : leaving) {
            if (move(addons_ / name, backup_ / name)) continue;
            const auto advice = isRemoval
                                    ? " — close World of Warcraft if it is open and try again."
                                    : " — close World of Warcraft if it is using the file, then try again.";
            fail((isRemoval ? "Could not delete '" : "Could not replace '") + name + "'" +
                 owner_or(addons_ / name, advice));
        }
        for (const auto& name : arriving_) {
            if (!move(staging_ / name, addons_ / name))
                fail("Could not move '" + name + "' into your AddOns folder.");
        }
        flush(addons_);
        try {
            store.update_state([&](PersistedState& state) {
                auto change = change_records(state, record);
                if (!isKept) return;
                replace_file(backup_ / movesFile, write_json(change));
                change_ = std::move(change);
            });
        } catch (...) {
            // If the disk is too full for the records, a removal still counts: the next scan finds that the
            // folders are missing and removes the record.
            if (!isRemoval || leaving.empty()) {
                take_back();
                throw;
            }
        }
        settle();
        // Not earlier: what is missing in the staging folder counts as installed if the change is undone.
        if (!exchange.isRestKept) std::ranges::for_each(entries_of(staging_), remove_whole);
    }

    // The removed folders are kept for a rollback, and also those that could not be installed. Returns
    // whether that worked.
    bool finish(const AppStore& store) {
        for (const auto& entry : entries_of(staging_)) move(entry, backup_ / entry.path().filename());
        if (!change_) change_ = try_read_json<ChangedAddons>(read_file(backup_ / changeFile).value_or(""));
        const bool isKept = change_ && keep_taken(store, backup_, *change_);
        clear_away();
        return isKept;
    }

    const fs::path& arriving() const { return staging_; }

    void clear_away() {
        remove_whole(backup_);
        // Must be the last step: as long as this is locked, others do not touch the two folders.
        remove_whole(staging_);
    }

private:
    void choose(const std::string& number) {
        number_ = number;
        staging_ = addons_ / (std::string(stagingName) + number);
        backup_ = addons_ / (std::string(backupName) + number);
    }

    // Returns false if there is such a folder already.
    static bool create(const fs::path& folder) {
        std::error_code error;
        const bool isNew = fs::create_directory(folder, error);
        if (error == std::errc::no_space_on_device)
            throw Failure("The disk with your addons is full. Free some space, then try again.");
        if (error) refuse(folder.parent_path());
        return isNew;
    }

    bool hold_staging() {
        held_ = std::make_unique<const OpenFile>(staging_, O_RDONLY);
        return hold(*held_);
    }

    // Whether all removed folders are installed again with exactly the same files.
    bool is_same(const std::vector<std::string>& leaving) const {
        const auto comesAgain = [&](const std::string& name) {
            return holds_same(addons_ / name, staging_ / name);
        };
        return leaving.empty() || (leaving == arriving_ && std::ranges::all_of(leaving, comesAgain));
    }

    // Updates the records, and returns the result.
    ChangedAddons change_records(PersistedState& state, const RecordChange& record) const {
        const auto& records = client_list(state, addons_.native());
        // Another change may have begun after this one and ended before it, so it gets its number only now.
        ChangedAddons change{.number = next_number(), .arriving = arriving_, .replaced = records};
        for (const auto& entry : entries_of(addons_)) change.present.push_back(entry.path().filename());
        for (const auto& entry : entries_of(backup_)) {
            std::error_code isNoLink;
            const auto target = fs::read_symlink(entry, isNoLink);
            if (!isNoLink) change.links.emplace(entry.path().filename(), target);
        }
        if (record) record(state, change);
        std::erase_if(change.replaced,
            [&](const TrackedAddon& addon) { return std::ranges::find(records, addon) != records.end(); });
        state.lastInstallation = number_;
        return change;
    }

    // From now on, the change is never undone. This need not be flushed to the disk at once: the next
    // installation does so before its records replace the number of this one.
    void settle() { move(backup_ / movesFile, backup_ / changeFile); }

    // If a folder cannot be moved back, it stays in the backup folder together with the list, and it is tried
    // again later.
    void take_back() {
        bool isAllBack = true;
        for (const auto& name : arriving_) {
            const bool arrived = is_there(staging_) && !is_there(staging_ / name) && is_there(addons_ / name);
            if (arrived) isAllBack &= move(addons_ / name, staging_ / name);
        }
        for (const auto& entry : entries_of(backup_)) {
            const auto name = entry.path().filename();
            if (is_plain_name(name.native())) isAllBack &= move(entry.path(), addons_ / name);
        }
        if (isAllBack) clear_away();
    }

    [[noreturn]] void fail(const std::string& sentence) {
        take_back();
        throw Failure(sentence);
    }

    [[noreturn]] static void refuse(const fs::path& addons) {
        throw Failure("Could not create temporary folder inside AddOns" +
                      owner_or(addons, " (check folder permissions)."));
    }

    const fs::path addons_;
    std::string number_;
    fs::path staging_, backup_;
    std::unique_ptr<const OpenFile> held_;
    std::vector<std::string> arriving_;
    std::optional<ChangedAddons> change_;  // what has to be known for a rollback
};

}  // namespace

bool change_addon_folders(AppStore& store, const fs::path& addonsFolder, const FolderChange& change) {
    const auto& [archive, plan, decide, record] = change;
    if (create_addons_folder(addonsFolder))
        throw Failure("Could not access your World of Warcraft AddOns folder.");
    finish_interrupted_installs(store, addonsFolder);
    if (archive != nullptr && !archive->fits_into(addonsFolder))
        throw Failure("There is not enough free disk space for this addon. Nothing was changed.");

    Swap swap(addonsFolder);
    std::unique_lock guard(addonsInstallLock, std::defer_lock);
    Exchange exchange;
    try {
        if (archive != nullptr) swap.write_arriving(*archive, plan);
        swap.list_moves();
        guard.lock();
        if (decide) exchange = decide(swap.arriving());
    } catch (...) {
        swap.clear_away();
        throw;
    }
    swap.run(exchange, store, record);
    guard.unlock();
    return swap.finish(store);
}

void finish_interrupted_installs(const AppStore& store, const fs::path& addonsFolder) {
    std::set<std::string> numbers;
    for (const auto& entry : entries_of(addonsFolder)) {
        const std::string name = entry.path().filename();
        for (const auto kind : {stagingName, backupName}) {
            if (name.starts_with(kind)) numbers.insert(name.substr(kind.size()));
        }
    }
    if (numbers.empty()) return;
    const std::lock_guard guard(addonsInstallLock);
    for (const auto& number : numbers) Swap(addonsFolder, number).finish_interrupted(store);
}

std::unique_lock<std::timed_mutex> hold_addon_folders(std::optional<std::chrono::seconds> patience) {
    return patience ? std::unique_lock(addonsInstallLock, *patience) : std::unique_lock(addonsInstallLock);
}

}  // namespace tallowick
