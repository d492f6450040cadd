#pragma once

#include <optional>
#include <string>
#include <vector>

#include "catalogues.h"
#include "clients.h"
#include "events.h"
#include "installed_addon.h"

namespace tallowick {

struct WantedAddon {
    Provider provider = Provider::local;
    std::string externalId;
    std::optional<std::string> fileId;       // the newest one for the client when missing
    std::optional<std::string> progressKey;  // under which the page hears of the progress
    bool isChoice = false;  // the player's own choice sets the add-on's channel, where an update keeps it
};

constexpr auto describe(Type<WantedAddon>) {
    return record(field<&WantedAddon::provider>,
        field<&WantedAddon::externalId>,
        field<&WantedAddon::fileId>,
        field<&WantedAddon::progressKey>,
        field<&WantedAddon::isChoice>(mayBeNull));
}

// The command: installs or updates an add-on from its catalogue, with the add-ons that it needs, and gives
// its row. Throws a Failure.
InstalledAddon install_addon(AppStore& store, Catalogues& catalogues, const Events& events,
    const WowClient& client, const WantedAddon& wanted);

// The command: installs the player's own archive and gives its folders. They are not tracked, the next scan
// finds them; but a tracked add-on that they replace has their version from now on.
std::vector<std::string> install_local_zip(
    AppStore& store, const WowClient& client, const std::string& zipPath);

}  // namespace tallowick
