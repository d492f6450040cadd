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
    std::vector<TrackedAddon> tracked;     // with what the catalogues have told of them
    std::vector<TrackedAddon> recognised;  // CurseForge projects among the folders that were not tracked
};

InstalledList list_installed(const ScanFacts& facts);

}  // namespace tallowick
