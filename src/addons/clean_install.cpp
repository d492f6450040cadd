#include "clean_install.h"

#include <algorithm>

#include "rollback.h"
#include "scan.h"
#include "text.h"

namespace tallowick {

void remove_other_addons(AppStore& store, Catalogues& catalogues, KnownFingerprints& fingerprints,
    const WowClient& client, const std::vector<ExportedAddonEntry>& kept) {
    const auto isKept = [&](const InstalledAddon& row) {
        return std::ranges::any_of(kept, [&](const ExportedAddonEntry& entry) {
            return entry.provider == row.provider && equal_ignoring_case(entry.externalId, *row.externalId);
        });
    };
    for (const auto& row : scan_installed_addons(store, catalogues, fingerprints, client, false)) {
        const bool stays = row.provider == Provider::local || !row.externalId || isKept(row);
        if (!stays) uninstall_addon(store, client, row.provider, row.externalId, row.folders);
    }
}

}  // namespace tallowick
