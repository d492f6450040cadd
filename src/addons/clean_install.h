#pragma once

#include <vector>

#include "addon_packs.h"
#include "catalogues.h"
#include "clients.h"
#include "installed_addon.h"
#include "known_fingerprints.h"

namespace tallowick {

struct RemovedAddons {
    std::vector<InstalledAddon> addons;
    std::string problem;  // why others stay that should have left, as a sentence
};

constexpr auto describe(Type<RemovedAddons>) {
    return record(field<&RemovedAddons::addons>, field<&RemovedAddons::problem>);
}

// The command that ends a clean install: removes the add-ons that are not among the `kept` ones, and gives
// them. What no catalogue has stays, since nobody could bring it back, and so does what the rest has or
// needs.
RemovedAddons remove_other_addons(AppStore& store, Catalogues& catalogues, KnownFingerprints& fingerprints,
    const WowClient& client, const std::vector<ExportedAddonEntry>& kept);

}  // namespace tallowick
