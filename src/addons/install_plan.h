#pragma once

#include <string>
#include <vector>

#include "archive.h"

namespace tallowick {

// What an add-on's archive puts into the add-ons folder. Paths are relative to it, with "/" between their
// names, and stay inside it whatever the archive says.
struct InstallPlan {
    struct File {
        const ArchiveEntry* entry;
        std::string path;
    };
    std::vector<std::string> addons;   // the folders that become add-ons, in ascending order
    std::vector<std::string> folders;  // all that files need, each after the one that holds it
    std::vector<File> files;
};

// Finds the add-on folders, also below folders that only wrap them. Throws a Failure when the archive is
// unsafe or holds no add-on.
InstallPlan plan_install(const std::vector<ArchiveEntry>& entries);

// The folders of a rollback's snapshot as they were.
InstallPlan plan_rollback(const std::vector<ArchiveEntry>& entries);

}  // namespace tallowick
