#pragma once

#include <chrono>
#include <filesystem>
#include <functional>
#include <mutex>
#include <string>
#include <vector>

#include "archive.h"
#include "store.h"

namespace tallowick {

// Writes into the records what is in the add-ons folder now.
using RecordInstallation =
    std::function<void(PersistedState& state, const std::vector<std::string>& folders)>;

// Puts the add-on folders of an archive into the add-ons folder, whole or not at all, and gives their names.
// They take the place of the `previous` folders and of those that have their names. What does not get into
// the records is taken back, after a crash by whoever comes next, so that both always agree. Throws a
// Failure.
std::vector<std::string> install_addon_zip(AppStore& store, const Archive& archive,
    const std::filesystem::path& addonsFolder, const std::vector<std::string>& previous,
    const RecordInstallation& record = {});

// Deletes those that exist; of a link the link. Names that are no plain ones are passed over. Throws a
// Failure.
void remove_addon_folders(const AppStore& store, const std::filesystem::path& addonsFolder,
    const std::vector<std::string>& folders);

// Takes back what was left half done, by a process that was killed or because the game held a file. To be
// called before the add-ons folder is read or changed.
void finish_interrupted_installs(const AppStore& store, const std::filesystem::path& addonsFolder);

// As long as it is held, no add-on's folders move: one that is just being replaced would seem to be gone.
std::unique_lock<std::timed_mutex> hold_addon_folders();
// The same for those who go on without it in the end: a network mount may hold whoever has it, for ever.
std::unique_lock<std::timed_mutex> hold_addon_folders(std::chrono::seconds patience);

}  // namespace tallowick
