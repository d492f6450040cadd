#include "installer.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <mutex>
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

std::vector<std::string> names_in(const fs::path& folder) {
    std::vector<std::string> names;
    std::error_code error;
    for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error)) {
        names.push_back(entry->path().filename());
    }
    std::sort(names.begin(), names.end());
    return names;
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

    // Whatever cannot be moved back stays in the backup folder, with the list, for the next start.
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
        for (const auto& name : names_in(backup_)) {
            if (name.starts_with('.')) fs::remove(backup_ / name, ignored);  // the list, or a part of it
        }
        fs::remove(backup_, ignored);  // only when empty
        remove_whole(staging_);
    }

    void finish_interrupted() {
        const auto list = read_file(backup_ / movesFile);
        try {
            take_back(list ? read_json<Moves>(*list) : Moves{});
        } catch (const JsonError&) {
            // Written by another version: nothing in the folder is touched.
        }
    }

private:
    [[noreturn]] void fail(const std::string& sentence, const Moves& moves) {
        take_back(moves);
        throw Failure(sentence);
    }

    fs::path addons_, staging_, backup_;
};

// To the game a folder with other letter case is the same one.
std::vector<std::string> present_folders(const fs::path& addons, std::vector<std::string> wanted) {
    std::set<std::string> lowered;
    for (const auto& name : wanted) {
        if (is_plain_name(name)) lowered.insert(ascii_lower(name));
    }
    auto names = names_in(addons);
    std::erase_if(names, [&](const std::string& name) { return !lowered.contains(ascii_lower(name)); });
    return names;
}

std::string next_number() {
    static std::atomic<unsigned> count = 0;
    const auto time = std::chrono::system_clock::now().time_since_epoch();
    const auto milliseconds = std::chrono::duration_cast<std::chrono::milliseconds>(time).count();
    return std::to_string(milliseconds) + "-" + std::to_string(count++);
}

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
        const bool created = failure.step == FileFailure::Step::write;
        throw Failure(
            created ? "Failed while writing addon files to disk." : "Could not write addon files to disk.");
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

    Swap swap(addonsFolder, next_number());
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
        swap.run({present_folders(addonsFolder, std::move(replaced)), plan.addons});
    }
    remove_whole(swap.staging());
    return plan.addons;
}

void remove_addon_folders(const fs::path& addonsFolder, const std::vector<std::string>& folders) {
    finish_interrupted_installs(addonsFolder);
    const std::lock_guard guard(addonsInstallLock);
    for (const auto& name : folders) {
        for (const auto& present : present_folders(addonsFolder, {name})) {
            std::error_code error;
            fs::remove_all(addonsFolder / present, error);
            if (error) {
                throw Failure(
                    "Could not delete '" + name + "' — close World of Warcraft if it is open and try again.");
            }
        }
    }
}

void finish_interrupted_installs(const fs::path& addonsFolder) {
    static std::mutex lock;
    static std::set<fs::path> finished;
    const std::lock_guard guard(lock);
    if (!finished.insert(addonsFolder).second) return;
    for (const std::string_view kind : {backupName, stagingName}) {
        for (const std::string_view name : names_in(addonsFolder)) {
            if (name.starts_with(kind)) Swap(addonsFolder, name.substr(kind.size())).finish_interrupted();
        }
    }
}

}  // namespace tallowick
