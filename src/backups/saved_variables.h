#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "clients.h"
#include "store.h"

namespace tallowick {

// A file in which the game stores an add-on's data, for an account or for a character.
struct SavedVariablesFile {
    std::string addonName;
    std::string fileName;
    std::string path;
    std::string scope;
    std::uint64_t sizeBytes = 0;
    bool isBloated = false;
};

constexpr auto describe(Type<SavedVariablesFile>) {
    return record(field<&SavedVariablesFile::addonName>,
        field<&SavedVariablesFile::fileName>,
        field<&SavedVariablesFile::path>,
        field<&SavedVariablesFile::scope>,
        field<&SavedVariablesFile::sizeBytes>,
        field<&SavedVariablesFile::isBloated>);
}

// Sorted by size, the largest first. Throws a Failure if the disk with the game is not connected.
std::vector<SavedVariablesFile> list_saved_variable_files(const AppStore& store, const WowClient& client);

// Deletes one of the files, so that its add-on starts without old data. With `backupFirst`, all settings are
// backed up before.
void reset_saved_variable_file(
    const AppStore& store, const WowClient& client, const std::string& filePath, bool backupFirst);

}  // namespace tallowick
