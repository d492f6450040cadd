#include "installer.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <set>

#include "failure.h"
#include "install_plan.h"
#include "record.h"
#include "text.h"
#include "workers.h"

namespace tallowick {
namespace {

// Swaps and deletions take turns.
std::mutex addonsInstallLock;
std::set<std::string> numbersUnderWay;  // of this process's installations; guarded by the lock

constexpr std::string_view stagingName = ".tallowick-stage-", backupName = ".tallowick-backup-";
constexpr std::string_view movesFile = ".moves.json";  // no add-on's folder begins with a dot

// What a swap is going to move. It lies in the backup folder before the first move, so that an interrupted
// swap can be taken back.
struct Moves {
    std::vector<std::string> replaced;  // from the add-ons folder into the backup folder
    std::vector<std::string> arriving;  // from the staging folder into the add-ons folder
};

constexpr auto describe(Type<Moves>) {
    return record("Moves", field("replaced", &Moves::replaced), field("arriving", &Moves::arriving));
}

bool all_plain(const std::vector<std::string>& names) {
    return std::all_of(names.begin(), names.end(), is_plain_name);
}

bool is_there(const fs::path& path) {
    std::error_code error;
    return fs::exists(fs::symlink_status(path, error));
}

bool move(const fs::path& from, const fs::path& to) {
    std::error_code error;
    fs::rename(from, to, error);
    return !error;
}

void remove_whole(const fs::path& path) {
    std::error_code ignored;
    fs::remove_all(path, ignored);
}

// One installation's two folders inside the add-ons folder. Their names begin with a dot, so that no scan
// lists them.
class Swap {
public:
    Swap(const fs::path& addons, std::string_view number)
        : addons_(addons),
          staging_(addons / (std::string(stagingName) + std::string(number))),
          backup_(addons / (std::string(backupName) + std::string(number))) {}

    const fs::path& staging() const { return staging_; }

    // Moves the old folders out and the new ones in. After a failure all are where they were.
    void run(const Moves& moves) {
        std::error_code error;
        fs::create_directory(backup_, error);
        if (!error) error = replace_file(backup_ / movesFile, write_json(moves));
        if (error) fail("Could not prepare temporary backup folder.", {});
        for (const auto& name : moves.replaced) {
            if (move(addons_ / name, backup_ / name)) continue;
            fail("Could not replace '" + name +
                     "' — close World of Warcraft if it is using the file, then try again.",
                moves);
        }
        for (const auto& name : moves.arriving) {
            if (move(staging_ / name, addons_ / name)) continue;
            fail("Could not move '" + name + "' into your AddOns folder.", moves);
        }
        // From here on nothing is taken back: the old folders go with the staging folder.
        if (!move(backup_, staging_ / ".replaced")) fail("Could not prepare temporary backup folder.", moves);
    }

    // Whatever cannot be moved back stays in the backup folder, with the list, and is tried again later.
    void take_back(const Moves& moves) {
        bool whole = true;
        for (const auto& name : moves.arriving) {
            const bool arrived = is_there(staging_) && !is_there(staging_ / name) && is_there(addons_ / name);
            if (arrived) whole &= move(addons_ / name, staging_ / name);
        }
        for (const auto& name : moves.replaced) {
            if (is_there(backup_ / name)) whole &= move(backup_ / name, addons_ / name);
        }
        if (!whole) return;
        std::error_code ignored;
        for (const auto& entry : entries_of(backup_)) {
            const bool isAddon = is_plain_name(entry.path().filename().native());
            if (!isAddon) fs::remove(entry.path(), ignored);  // the list, or a part of it
        }
        fs::remove(backup_, ignored);  // only when empty
        remove_whole(staging_);
    }

    void finish_interrupted() {
        std::error_code error;
        const auto list = read_file(backup_ / movesFile, error);
        if (!list && error != std::errc::no_such_file_or_directory) return;
        const auto moves = list ? try_read_json<Moves>(*list) : Moves{};
        // Nothing is touched for a list of another version, or one that reaches out of the add-ons folder.
        if (moves && all_plain(moves->replaced) && all_plain(moves->arriving)) take_back(*moves);
    }

private:
    [[noreturn]] void fail(const std::string& sentence, const Moves& moves) {
        take_back(moves);
        throw Failure(sentence);
    }

    fs::path addons_, staging_, backup_;
};

// To the game a folder with other letter case is the same one.
std::vector<std::string> present_folders(const fs::path& addons, const std::vector<std::string>& wanted) {
    std::set<std::string> lowered;
    for (const auto& name : wanted) {
        if (is_plain_name(name)) lowered.insert(ascii_lower(name));
    }
    std::vector<std::string> present;
    for (const auto& entry : entries_of(addons)) {
        std::string name = entry.path().filename();
        if (lowered.contains(ascii_lower(name))) present.push_back(std::move(name));
    }
    return present;
}

// The number in the names of an installation's folders, under way as long as this lives.
class Number {
public:
    Number() {
        static std::atomic<unsigned> count = 0;
        const auto time = std::chrono::system_clock::now().time_since_epoch();
        const auto milliseconds = std::chrono::duration_cast<std::chrono::milliseconds>(time).count();
        text = std::to_string(milliseconds) + "-" + std::to_string(count++);
        const std::lock_guard guard(addonsInstallLock);
        numbersUnderWay.insert(text);
    }
    ~Number() {
        const std::lock_guard guard(addonsInstallLock);
        numbersUnderWay.erase(text);
    }
    std::string text;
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

std::vector<std::string> install_addon_zip(
    const Archive& archive, const fs::path& addonsFolder, const std::vector<std::string>& previous) {
    const auto plan = plan_install(archive.entries());
    std::error_code error;
    fs::create_directories(addonsFolder, error);
    if (error) throw Failure("Could not access your World of Warcraft AddOns folder.");
    finish_interrupted_installs(addonsFolder);

    const Number number;
    Swap swap(addonsFolder, number.text);
    fs::create_directory(swap.staging(), error);
    if (error) throw Failure("Could not create temporary folder inside AddOns (check folder permissions).");
    try {
        write_addon_files(archive, plan, swap.staging());
    } catch (...) {
        remove_whole(swap.staging());
        throw;
    }

    auto replaced = previous;
    replaced.insert(replaced.end(), plan.addons.begin(), plan.addons.end());
    {
        const std::lock_guard guard(addonsInstallLock);
        swap.run({present_folders(addonsFolder, replaced), plan.addons});
    }
    remove_whole(swap.staging());
    return plan.addons;
}

// They leave in one step each and are deleted out of sight, so that no half of an add-on stays behind.
void remove_addon_folders(const fs::path& addonsFolder, const std::vector<std::string>& folders) {
    finish_interrupted_installs(addonsFolder);
    const Number number;
    const auto bin = Swap(addonsFolder, number.text).staging();
    std::string refused;
    {
        const std::lock_guard guard(addonsInstallLock);
        for (const auto& name : present_folders(addonsFolder, folders)) {
            std::error_code ignored;
            fs::create_directory(bin, ignored);
            if (move(addonsFolder / name, bin / name)) continue;
            refused = name;
            break;
        }
    }
    remove_whole(bin);
    if (!refused.empty()) {
        throw Failure(
            "Could not delete '" + refused + "' — close World of Warcraft if it is open and try again.");
    }
}

void finish_interrupted_installs(const fs::path& addonsFolder) {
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
        if (!numbersUnderWay.contains(number)) Swap(addonsFolder, number).finish_interrupted();
    }
}

std::unique_lock<std::mutex> hold_addon_folders() { return std::unique_lock(addonsInstallLock); }

}  // namespace tallowick
