#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "clients.h"
#include "store.h"

namespace tallowick {

// A file in which the game keeps an add-on's data, for an account or for one character.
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

// Largest first. Throws a Failure where the game's disk is away.
std::vector<SavedVariablesFile> list_saved_variable_files(const AppStore& store, const WowClient& client);

// Deletes one of them, so that its add-on starts afresh. With `backupFirst` only after all settings were
// backed up.
void reset_saved_variable_file(
    const AppStore& store, const WowClient& client, const std::string& filePath, bool backupFirst);

}  // namespace tallowick
