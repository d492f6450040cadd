#pragma once

#include "catalogue_records.h"
#include "catalogues.h"
#include "clients.h"
#include "toc.h"

// What every catalogue of add-ons does, each in its own way. A new one is a provider, a file that ends with
// its row, and the row's name in the list of all.
namespace tallowick {

// What an installed add-on is compared with.
struct NewestRelease {
    std::string version;
    std::string name, page;  // where the catalogue tells them
    std::string notice;      // why there is nothing to install
};

// What there is to download.
struct DownloadableRelease {
    CatalogueAddon addon;
    std::string title;                  // as messages call it
    std::vector<std::string> archives;  // the one for the client's game; or all, to be looked into
    std::string summary;
};

struct Catalogue {
    Provider provider;
    std::string_view name;       // in the calls of the page
    std::string_view rowPrefix;  // of an installed add-on that it knows and nobody tracks yet
    int rank;                    // whose hit stands for an add-on that several have: the lowest

    // How much of a search among all catalogues it understands.
    struct {
        std::uint32_t first, last;
    } categories;
    bool hasPages;

    std::vector<AddonSearchResult> (*search)(Catalogues& catalogues, const AddonSearch& search);
    AddonDetails (*details)(Catalogues& catalogues, const WowClient& client, const std::string& externalId);
    // As get_addon_changelog tells it.
    std::string (*changelog)(Catalogues& catalogues, const WowClient& client, const std::string& externalId,
        const std::optional<std::string>& fileId);

    // By which identifier the catalogue knows an installed folder, if the folder tells.
    std::optional<std::string> (*identifier)(const TocInfo& folder);

    // The newest release of one add-on: to compare with, and to install. A version asks for an earlier one,
    // which not every catalogue keeps. CurseForge has neither function: it tells of all add-ons at once and
    // has files to choose from, which the rooms above know how to do.
    NewestRelease (*newest)(Catalogues& catalogues, Flavor flavor, const std::string& externalId) = nullptr;
    DownloadableRelease (*release)(Catalogues& catalogues, Flavor flavor, const std::string& externalId,
        const std::string& version) = nullptr;
    bool isOneList = false;  // so that asking for each add-on costs one request
};

extern const Catalogue curseforgeCatalogue, wowinterfaceCatalogue, tukuiCatalogue, githubCatalogue;

// All of them, in the order of their providers.
const std::vector<const Catalogue*>& all_catalogues();

// Nothing for `local`.
const Catalogue* catalogue_of(Provider provider);

// The one file of what has no others, called by its version.
std::vector<AddonFileEntry> only_file(
    const std::string& version, std::string displayName, std::string_view gameVersion = {});

}  // namespace tallowick
