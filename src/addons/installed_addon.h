#pragma once

#include <optional>
#include <string>
#include <vector>

#include "record.h"
#include "tracked_addons.h"

namespace tallowick {

enum class AddonStatus { up_to_date, update_available, pinned, manual_download_required, unknown };

constexpr auto describe(Type<AddonStatus>) {
    return choices<AddonStatus>(
        "up_to_date", "update_available", "pinned", "manual_download_required", "unknown");
}

// One row of the list of a client's installed add-ons.
struct InstalledAddon {
    std::string id;
    Provider provider = Provider::local;
    std::optional<std::string> externalId;
    std::string name;
    std::string author;
    std::string summary;
    std::string installedVersion;
    std::optional<std::string> installedFileId;  // the catalogue's file, if it is certain which one it is
    std::optional<std::string> latestVersion;
    std::optional<std::string> latestFileId;
    AddonStatus status = AddonStatus::unknown;
    std::vector<std::string> folders;  // the main one comes first
    std::optional<std::string> websiteUrl;
    // The page from which the player must download the new release.
    std::optional<std::string> manualDownloadUrl;
    std::optional<std::string> thumbnailUrl;
    std::optional<std::string> gameVersion;
    bool pinned = false;
    bool hasRollback = false;
    bool isFirstVersion = false;        // a rollback removes the add-on
    std::optional<std::string> notice;  // a short text that says why there will be no update
    std::optional<std::string> fault;   // a short text that says why the game does not load it
};

constexpr auto describe(Type<InstalledAddon>) {
    return record(field<&InstalledAddon::id>,
        field<&InstalledAddon::provider>,
        field<&InstalledAddon::externalId>,
        field<&InstalledAddon::name>,
        field<&InstalledAddon::author>,
        field<&InstalledAddon::summary>,
        field<&InstalledAddon::installedVersion>,
        field<&InstalledAddon::installedFileId>,
        field<&InstalledAddon::latestVersion>,
        field<&InstalledAddon::latestFileId>,
        field<&InstalledAddon::status>,
        field<&InstalledAddon::folders>,
        field<&InstalledAddon::websiteUrl>,
        field<&InstalledAddon::manualDownloadUrl>,
        field<&InstalledAddon::thumbnailUrl>,
        field<&InstalledAddon::gameVersion>,
        field<&InstalledAddon::pinned>,
        field<&InstalledAddon::hasRollback>,
        field<&InstalledAddon::isFirstVersion>,
        field<&InstalledAddon::notice>,
        field<&InstalledAddon::fault>);
}

// The row of a tracked add-on, with the data from its record.
InstalledAddon row_of(const TrackedAddon& addon);

// Sorted by status, with updates first, then by name.
void sort_installed(std::vector<InstalledAddon>& rows);

}  // namespace tallowick
