#pragma once

#include <map>
#include <string>
#include <vector>

#include "archive.h"

namespace tallowick {

// What an archive puts into the add-ons folder. All paths are relative to that folder, have "/" between their
// names, and never lead out of it, whatever the archive contains.
struct InstallPlan {
    struct File {
        const ArchiveEntry* entry;
        std::string path;
    };
    std::vector<std::string> addons;   // the names of the new add-on folders, in ascending order
    std::vector<std::string> folders;  // all folders that the files need; outer folders come first
    std::vector<File> files;
    std::map<std::string, std::string> links;  // add-on folders that only lead to another place
};

// Finds the add-on folders, even if they are inside other folders. Throws a Failure if the archive is unsafe
// or contains no add-on.
InstallPlan plan_install(const std::vector<ArchiveEntry>& entries);

// The folders in a rollback's snapshot, without any change. For `links`, the snapshot also has the files, but
// these are not needed.
InstallPlan plan_rollback(
    const std::vector<ArchiveEntry>& entries, const std::map<std::string, std::string>& links = {});

}  // namespace tallowick
