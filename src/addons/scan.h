#pragma once

#include <vector>

#include "installed_addon.h"
#include "owners.h"

namespace tallowick {

// The command: lists a client's add-ons, with `checkRemote` also what is newer in the catalogues. Folders
// that are recognised as a CurseForge project become tracked add-ons. Never fails.
std::vector<InstalledAddon> scan_installed_addons(AppStore& store, Catalogues& catalogues,
    KnownFingerprints& fingerprints, const WowClient& client, bool checkRemote);

// The client's add-on folders, none of them in the middle of an installation.
std::vector<TocInfo> read_folders(const AppStore& store, const WowClient& client);

struct InstalledList {
    std::vector<InstalledAddon> rows;
    // The tracked add-ons with what the catalogues have told of them, then the projects of CurseForge that
    // were recognised among the other folders.
    std::vector<TrackedAddon> records;
};

InstalledList list_installed(const ScanFacts& facts);

}  // namespace tallowick
