#include "clean_install.h"

#include <algorithm>

#include "rollback.h"
#include "scan.h"
#include "text.h"

namespace tallowick {
namespace {

using Rows = std::vector<InstalledAddon>;

// Moves the rows that have one of these folders from the others to those that stay.
void keep_owners(const std::vector<std::string>& folders, Rows& staying, Rows& others) {
    const auto isOwner = [&](const InstalledAddon& row) {
        return std::ranges::any_of(
            row.folders, [&](const std::string& folder) { return has_ignoring_case(folders, folder); });
    };
    const auto owners = std::ranges::stable_partition(others, [&](const auto& row) { return !isOwner(row); });
    staying.insert(staying.end(), owners.begin(), owners.end());
    others.erase(owners.begin(), owners.end());
}

}  // namespace

void remove_other_addons(AppStore& store, Catalogues& catalogues, KnownFingerprints& fingerprints,
    const WowClient& client, const std::vector<ExportedAddonEntry>& kept) {
    const auto stays = [&](const InstalledAddon& row) {
        return row.provider == Provider::local || !row.externalId || row.notice ||
               std::ranges::any_of(kept, [&](const ExportedAddonEntry& entry) {
                   return entry.provider == row.provider &&
                          equal_ignoring_case(entry.externalId, *row.externalId);
               });
    };
    Rows staying, others;
    for (auto& row : scan_installed_addons(store, catalogues, fingerprints, client, true))
        (stays(row) ? staying : others).push_back(std::move(row));

    const auto folders = read_folders(store, client);
    for (std::size_t i = 0; i != staying.size(); ++i) {  // grows by what each one needs
        for (const auto& folder : folders) {
            if (has_ignoring_case(staying[i].folders, folder.folder))
                keep_owners(folder.needs, staying, others);
        }
    }
    for (const auto& row : others) uninstall_addon(store, client, row.provider, row.externalId, row.folders);
}

}  // namespace tallowick
