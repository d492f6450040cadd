#pragma once

#include <chrono>
#include <filesystem>
#include <functional>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "archive.h"
#include "install_plan.h"
#include "rollback_snapshots.h"
#include "store.h"

// Every operation that replaces add-on folders is a "change": an update, the installation of an archive, a
// rollback or a removal. First the new folders are written to a staging folder on the disk. Then they are
// exchanged with the old ones, and the records are updated. Only after that are the old folders deleted.
// `tests/drive/power-cut.mjs` tests this with power cuts.
namespace tallowick {

// Updates the records with what is now in the add-ons folder. Also sets in the change under which name of
// rollback_snapshot_path the removed folders are kept.
using RecordChange = std::function<void(PersistedState& state, ChangedAddons& change)>;

// What a change does with the folders that are there.
struct Exchange {
    // Removed in addition to those that have the same names as new ones.
    std::vector<std::string> leaving;
    // Not replaced, although the archive has them.
    std::vector<std::string> staying = {};
    // Whether the archive's ones are kept for the next rollback, together with what is removed.
    bool isRestKept = false;
};

// Called when the new folders are complete. They are in `arriving`. No other change runs until this one has
// ended, so what the function finds in the add-ons folder and in the records stays true. If it throws a
// Failure, nothing is changed.
using ExchangeDecision = std::function<Exchange(const std::filesystem::path& arriving)>;

// One change of an add-ons folder. All removed folders are kept for a rollback, unless exactly the same ones
// are installed.
struct FolderChange {
    const Archive* archive = nullptr;
    InstallPlan plan = {};
    ExchangeDecision decide;
    RecordChange record;
};

// Makes the change completely or not at all. If the records cannot be written, the folders are moved back.
// After a crash, the next scan or change does that. So folders and records always match. Names that are not
// plain folder names are ignored. A symbolic link is removed itself; its target stays. Returns whether a copy
// of what was removed is kept. Throws a Failure.
bool change_addon_folders(
    AppStore& store, const std::filesystem::path& addonsFolder, const FolderChange& change);

// Undoes changes that were interrupted because the process was killed or the game had a file open. Must be
// called before the add-ons folder is read or changed.
void finish_interrupted_installs(const AppStore& store, const std::filesystem::path& addonsFolder);

// While this lock is held, no add-on folders are moved. Without it, an add-on that is being replaced could
// seem to be missing. With `patience`, the caller continues without the lock after that time: a network disk
// that does not answer could block the lock's holder for ever.
std::unique_lock<std::timed_mutex> hold_addon_folders(std::optional<std::chrono::seconds> patience = {});

}  // namespace tallowick
