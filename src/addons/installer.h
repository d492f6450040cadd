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

// Whatever moves an add-on's folders is a change: an update, an archive of the player's, a rollback, a
// removal. The new folders are written to the disk in a staging folder, change places with the old ones, and
// get into the records. Only then the old ones leave. `tests/drive/power-cut.mjs` tries it on a disk that
// loses its power.
namespace tallowick {

// Writes into the records what is in the add-ons folder now, and into the change under which name of
// rollback_snapshot_path the folders that left are kept.
using RecordChange = std::function<void(PersistedState& state, ChangedAddons& change)>;

// One change of an add-ons folder. All that leaves is kept for a rollback, unless the very same arrives.
struct FolderChange {
    const Archive* archive = nullptr;
    InstallPlan plan = {};             // whose add-ons come; its other folders are kept with what leaves
    std::vector<std::string> leaving;  // besides those that have their names
    RecordChange record;
};

// Makes the change whole or not at all. If the records cannot be written, the folders are moved back, after a
// crash by the next scan or change, so that both always agree. Names that are no plain ones are passed over.
// A symbolic link is removed itself; what it points to stays. Returns whether any folder left. Throws a
// Failure.
bool change_addon_folders(
    AppStore& store, const std::filesystem::path& addonsFolder, const FolderChange& change);

// Takes back what was left half done, by a process that was killed or because the game held a file. To be
// called before the add-ons folder is read or changed.
void finish_interrupted_installs(const AppStore& store, const std::filesystem::path& addonsFolder);

// While the lock is held, no add-on's folders move: one that is just being replaced would seem to be gone.
// With `patience` the caller goes on without the lock after that time, because a network disk that does not
// answer may stop its holder for ever.
std::unique_lock<std::timed_mutex> hold_addon_folders(std::optional<std::chrono::seconds> patience = {});

}  // namespace tallowick
