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

namespace tallowick {

// Writes into the records what is in the add-ons folder now, and into the change under which name of
// rollback_snapshot_path the folders that left are kept.
using RecordChange = std::function<void(PersistedState& state, ChangedAddons& change)>;

// One change of an add-ons folder. Whatever moves a folder there makes one, so that nothing is lost: all that
// leaves is kept for a rollback, unless the very same arrives.
struct FolderChange {
    const Archive* archive = nullptr;
    InstallPlan plan = {};             // whose add-ons come; its other folders are kept with what leaves
    std::vector<std::string> leaving;  // besides those that have their names
    RecordChange record;
};

// Makes the change whole or not at all. What does not get into the records is taken back, after a crash by
// whoever comes next, so that both always agree. Names that are no plain ones are passed over; of a link the
// link leaves. Gives whether anything left. Throws a Failure.
bool change_addon_folders(
    AppStore& store, const std::filesystem::path& addonsFolder, const FolderChange& change);

// Takes back what was left half done, by a process that was killed or because the game held a file. To be
// called before the add-ons folder is read or changed.
void finish_interrupted_installs(const AppStore& store, const std::filesystem::path& addonsFolder);

// As long as it is held, no add-on's folders move: one that is just being replaced would seem to be gone.
// With some patience, the caller goes on without it in the end: a network mount may hold whoever has it, for
// ever.
std::unique_lock<std::timed_mutex> hold_addon_folders(std::optional<std::chrono::seconds> patience = {});

}  // namespace tallowick
