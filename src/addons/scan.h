#pragma once

#include <vector>

#include "installed_addon.h"
#include "owners.h"

namespace tallowick {

// The command: lists a client's add-ons. With `checkRemote`, also asks the catalogues for newer versions. If
// folders are recognised as a CurseForge project, it is tracked from now on. Never fails.
std::vector<InstalledAddon> scan_installed_addons(AppStore& store, Catalogues& catalogues,
    KnownFingerprints& fingerprints, const WowClient& client, bool checkRemote);

// The client's add-on folders. Waits for running installations, so that none of them is incomplete.
std::vector<TocInfo> read_folders(const AppStore& store, const WowClient& client);

struct InstalledList {
    std::vector<InstalledAddon> rows;
    // The tracked add-ons with the catalogues' data, followed by CurseForge projects that were recognised in
    // other folders.
    std::vector<TrackedAddon> records;
};

InstalledList list_installed(const ScanFacts& facts);

}  // namespace tallowick
