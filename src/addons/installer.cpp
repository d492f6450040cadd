#include "installer.h"

#include <fcntl.h>

#include <algorithm>
#include <atomic>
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

std::timed_mutex addonsInstallLock;  // swaps and deletions take turns

constexpr std::string_view stagingName = ".tallowick-stage-", backupName = ".tallowick-backup-";
constexpr std::string_view movesFile = ".moves.json";  // no add-on's folder begins with a dot

// What a swap moves into the add-ons folder; what it moves out lies in the backup folder beside this list. It
// is there before the first move, so that an interrupted swap can be taken back.
struct Moves {
    std::vector<std::string> arriving;
};

constexpr auto describe(Type<Moves>) { return record(field<&Moves::arriving>); }

bool is_there(const fs::path& path) {
    std::error_code error;
    return fs::exists(fs::symlink_status(path, error));
}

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
        return false;  // what cannot be read
    }
}

// One installation's two folders inside the add-ons folder. Their names begin with a dot, so that no scan
// lists them.
class Swap {
public:
    Swap(const fs::path& addons, std::string_view number)
        : addons_(addons),
          number_(number),
          staging_(addons / (std::string(stagingName) + number_)),
          backup_(addons / (std::string(backupName) + number_)) {}

    const fs::path& staging() const { return staging_; }

    // To be called when everything is in the staging folder. A power cut from then on loses nothing of it.
    void prepare(const Moves& moves) {
        std::error_code error;
        fs::create_directory(backup_, error);
        const bool listed = bool(std::ofstream(backup_ / movesFile) << write_json(moves) << std::flush);
        if (moves.arriving.empty()) return;  // a removal works on a full disk, too: it makes room
        if (!listed) throw Failure("Could not prepare temporary backup folder.");
        if (flush_disk_of(staging_)) throw Failure("Failed while writing addon files to disk.");
    }

    // Moves the old folders out and the new ones in, and tells the records. After a failure all are where
    // they were.
    void run(const std::vector<std::string>& replaced, const Moves& moves, AppStore& store,
        const RecordChange& record) {
        const bool isKept = !is_same(replaced, moves.arriving);
        for (const auto& name : replaced) {
            if (move(addons_ / name, backup_ / name)) continue;
            fail(
                moves.arriving.empty()
                    ? "Could not delete '" + name + "' — close World of Warcraft if it is open and try again."
                    : "Could not replace '" + name +
                          "' — close World of Warcraft if it is using the file, then try again.",
                moves);
        }
        for (const auto& name : moves.arriving) {
            if (move(staging_ / name, addons_ / name)) continue;
            fail("Could not move '" + name + "' into your AddOns folder.", moves);
        }
        flush(addons_);
        try {
            store.update_state([&](PersistedState& state) {
                auto change = change_records(state, replaced, moves.arriving, record);
                if (isKept && !change.snapshot.empty()) note_change(backup_, change);
            });
        } catch (...) {
            if (!moves.arriving.empty()) take_back(moves), throw;
        }
        forget_moves();
    }

    // What left is kept for a rollback, if the change was noted.
    void finish(const AppStore& store) {
        keep_taken(store, backup_);
        clear_away();
    }

    void clear_away() {
        remove_whole(backup_);
        remove_whole(staging_);  // last: others leave both alone while this one is held
    }

    void finish_interrupted(const AppStore& store) {
        if (store.read_state().lastInstallation == number_) forget_moves();
        std::error_code error;
        const auto list = read_file(backup_ / movesFile, error);
        // Without a list, or with one that was never flushed, nothing has moved or all of it is done.
        const bool none = list ? list->empty() : error == std::errc::no_such_file_or_directory;
        if (none) return finish(store);
        const auto moves = list ? try_read_json<Moves>(*list) : std::nullopt;
        // Nothing is touched for a list of another version, or one that reaches out of the add-ons folder.
        if (moves && std::all_of(moves->arriving.begin(), moves->arriving.end(), is_plain_name))
            take_back(*moves);
    }

private:
    // Whether all that leaves comes again, to the last byte.
    bool is_same(const std::vector<std::string>& leaving, const std::vector<std::string>& arriving) const {
        const auto comesAgain = [&](const std::string& name) {
            return holds_same(addons_ / name, staging_ / name);
        };
        return leaving.empty() || (leaving == arriving && std::ranges::all_of(leaving, comesAgain));
    }

    // Tells what the change did to them.
    ChangedAddons change_records(PersistedState& state, const std::vector<std::string>& replaced,
        const std::vector<std::string>& arriving, const RecordChange& record) const {
        const auto concerned = [&] {
            auto addons = client_list(state, addons_.native());
            std::erase_if(addons, [&](const TrackedAddon& addon) {
                return !have_common(addon.folders, replaced) && !have_common(addon.folders, arriving);
            });
            return addons;
        };
        ChangedAddons change{number_, arriving, concerned()};
        if (record) record(state, change);
        change.after = concerned();
        state.lastInstallation = number_;
        return change;
    }

    // From here on nothing is taken back. This needs no flush: the next installation flushes the folder
    // before the records forget the number of this one.
    void forget_moves() {
        std::error_code ignored;
        fs::remove(backup_ / movesFile, ignored);
    }

    // Whatever cannot be moved back stays in the backup folder, with the list, and is tried again later.
    void take_back(const Moves& moves) {
        forget_change(backup_);
        bool isAllBack = true;
        for (const auto& name : moves.arriving) {
            const bool arrived = is_there(staging_) && !is_there(staging_ / name) && is_there(addons_ / name);
            if (arrived) isAllBack &= move(addons_ / name, staging_ / name);
        }
        for (const auto& entry : entries_of(backup_)) {
            const auto name = entry.path().filename();
            if (is_plain_name(name.native())) isAllBack &= move(entry.path(), addons_ / name);
        }
        if (isAllBack) clear_away();
    }

    [[noreturn]] void fail(const std::string& sentence, const Moves& moves) {
        take_back(moves);
        throw Failure(sentence);
    }

    const fs::path addons_;
    const std::string number_;
    const fs::path staging_, backup_;
};

// To the game a folder with other letter case is the same one.
std::vector<std::string> present_folders(const fs::path& addons, const std::vector<std::string>& wanted) {
    std::set<std::string> lowered;
    for (const auto& name : wanted) {
        if (is_plain_name(name)) lowered.insert(ascii_lower(name));
    }
    std::vector<std::string> present;  // by name
    for (const auto& entry : entries_of(addons)) {
        std::string name = entry.path().filename();
        if (lowered.contains(ascii_lower(name))) present.push_back(std::move(name));
    }
    return present;
}

std::string next_number() {
    static std::atomic<unsigned> count = 0;
    const auto time = std::chrono::system_clock::now().time_since_epoch();
    const auto milliseconds = std::chrono::duration_cast<std::chrono::milliseconds>(time).count();
    const auto turn = std::to_string(count++ % 1'000'000);
    return std::to_string(milliseconds) + "-" + std::string(6 - turn.size(), '0') + turn;
}

// A swap whose staging folder is there and held. One that nobody holds is what an interrupted installation
// left: any thread, or another account of the machine, clears it away.
class HeldSwap : public Swap {
public:
    explicit HeldSwap(const fs::path& addons) : HeldSwap(addons, claim(addons)) {}

private:
    struct Claim {
        std::string number;
        std::unique_ptr<const OpenFile> held;
    };

    HeldSwap(const fs::path& addons, Claim claim)
        : Swap(addons, claim.number), held_(std::move(claim.held)) {}

    // Others may see the folder before it is held, and clear it away as a forgotten one. Then the next will
    // do.
    static Claim claim(const fs::path& addons) {
        constexpr int mostAttempts = 100;
        for (int attempt = 0; attempt != mostAttempts; ++attempt) {
            const auto number = next_number();
            const auto folder = Swap(addons, number).staging();
            std::error_code error;
            const bool isNew = fs::create_directory(folder, error);
            if (error) break;
            if (!isNew) continue;  // another account began in the same millisecond
            auto held = std::make_unique<const OpenFile>(folder, O_RDONLY);
            if (hold(*held) && is_there(folder)) return {number, std::move(held)};
            fs::remove(folder, error);
        }
        throw Failure("Could not create temporary folder inside AddOns (check folder permissions).");
    }

    const std::unique_ptr<const OpenFile> held_;
};

void write_addon_files(const Archive& archive, const InstallPlan& plan, const fs::path& staging) {
    for (const auto& folder : plan.folders) {
        std::error_code error;
        fs::create_directory(staging / folder, error);
        if (error) throw Failure("Could not create addon folders on disk.");
    }
    try {
        in_parallel(plan.files.size(),
            [&](std::size_t i) { archive.extract(*plan.files[i].entry, staging / plan.files[i].path); });
    } catch (const DamagedArchive&) {
        throw Failure("Could not extract a file from the addon archive.");
    } catch (const FileFailure& failure) {
        const bool opened = failure.step == FileFailure::Step::write;
        throw Failure(
            opened ? "Failed while writing addon files to disk." : "Could not write addon files to disk.");
    }
}

}  // namespace

bool change_addon_folders(AppStore& store, const fs::path& addonsFolder, const FolderChange& change) {
    const auto& [archive, plan, leaving, record] = change;
    const Moves moves{plan.addons};
    if (!moves.arriving.empty() && create_addons_folder(addonsFolder))
        throw Failure("Could not access your World of Warcraft AddOns folder.");
    finish_interrupted_installs(store, addonsFolder);
    if (moves.arriving.empty() && present_folders(addonsFolder, leaving).empty())
        return store.update_state([&](PersistedState& state) {
            if (ChangedAddons none; record) record(state, none);
        }),
               false;
    if (archive != nullptr && !archive->fits_into(addonsFolder))
        throw Failure("There is not enough free disk space for this addon. Nothing was changed.");

    HeldSwap swap(addonsFolder);
    try {
        if (archive != nullptr) write_addon_files(*archive, plan, swap.staging());
        swap.prepare(moves);
    } catch (...) {
        swap.clear_away();
        throw;
    }

    auto replaced = leaving;
    replaced.insert(replaced.end(), plan.addons.begin(), plan.addons.end());
    std::unique_lock guard(addonsInstallLock);
    const auto present = present_folders(addonsFolder, replaced);
    swap.run(present, moves, store, record);
    guard.unlock();
    swap.finish(store);
    return !present.empty();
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
    for (const auto& number : numbers) {
        Swap swap(addonsFolder, number);
        const OpenFile staging(swap.staging(), O_RDONLY);
        if (hold(staging) || !is_there(swap.staging())) swap.finish_interrupted(store);
    }
}

std::unique_lock<std::timed_mutex> hold_addon_folders() { return std::unique_lock(addonsInstallLock); }

std::unique_lock<std::timed_mutex> hold_addon_folders(std::chrono::seconds patience) {
    return std::unique_lock(addonsInstallLock, patience);
}

}  // namespace tallowick
