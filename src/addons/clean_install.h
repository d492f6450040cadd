#pragma once

#include <vector>

#include "addon_packs.h"
#include "catalogues.h"
#include "clients.h"
#include "installed_addon.h"
#include "known_fingerprints.h"

namespace tallowick {

struct RemovedAddons {
    std::vector<InstalledAddon> addons;  // those that can be brought back
    std::string problem;                 // a message that says why some add-ons were not removed
};

constexpr auto describe(Type<RemovedAddons>) {
    return record(field<&RemovedAddons::addons>, field<&RemovedAddons::problem>);
}

// The command that ends a clean install. Removes all add-ons that are not in `kept`, and returns them. Some
// stay: those that are in no catalogue, because they could not be downloaded again, and those that the
// remaining ones contain or need.
RemovedAddons remove_other_addons(AppStore& store, Catalogues& catalogues, KnownFingerprints& fingerprints,
    const WowClient& client, const std::vector<ExportedAddonEntry>& kept);

}  // namespace tallowick
