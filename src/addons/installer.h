#pragma once

#include <filesystem>
#include <mutex>
#include <string>
#include <vector>

#include "archive.h"

namespace tallowick {

// Puts the add-on folders of an archive into the add-ons folder, whole or not at all, and gives their names.
// They take the place of the `previous` folders and of those that have their names. Throws a Failure.
std::vector<std::string> install_addon_zip(const Archive& archive, const std::filesystem::path& addonsFolder,
    const std::vector<std::string>& previous);

// Deletes those that exist; of a link the link. Names that are no plain ones are passed over. Throws a
// Failure.
void remove_addon_folders(const std::filesystem::path& addonsFolder, const std::vector<std::string>& folders);

// Takes back what was left half done, by a process that was killed or because the game held a file. To be
// called before the add-ons folder is read or changed.
void finish_interrupted_installs(const std::filesystem::path& addonsFolder);

// As long as it is held, no add-on's folders move: one that is just being replaced would seem to be gone.
std::unique_lock<std::mutex> hold_addon_folders();

}  // namespace tallowick
