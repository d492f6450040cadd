#pragma once

#include <string>
#include <vector>

#include "catalogues.h"
#include "clients.h"
#include "events.h"
#include "installed_addon.h"
#include "release.h"

namespace tallowick {

// The command: installs or updates an add-on from its catalogue, together with the add-ons that it needs.
// Returns its row. Throws a Failure.
InstalledAddon install_addon(AppStore& store, Catalogues& catalogues, const Events& events,
    const WowClient& client, const WantedAddon& wanted);

// The command: installs an archive from the player's disk and returns its folders. If the archive is another
// version of an installed add-on, folders that it no longer has are removed, as by an update. The next scan
// finds out to which add-ons the new folders belong.
std::vector<std::string> install_local_zip(
    AppStore& store, const WowClient& client, const std::string& zipPath);

}  // namespace tallowick
