#pragma once

#include "catalogue_records.h"
#include "catalogues.h"
#include "clients.h"
#include "toc.h"

// The functions that every catalogue of add-ons has. To add a catalogue, add a provider, a file that ends
// with the catalogue's row, and the name of that row in the list of all catalogues.
namespace tallowick {

// The newest release, for comparing it with the installed add-on.
struct NewestRelease {
    std::string version;
    std::string name, page;                  // empty if the catalogue does not tell them
    std::string notice;                      // the reason, if there is nothing to install
    std::optional<std::string> fileId = {};  // if the catalogue calls the release otherwise than its version

    const std::string& id() const { return fileId ? *fileId : version; }
};

// A release that can be downloaded.
struct DownloadableRelease {
    CatalogueAddon addon;
    std::string title;  // the name in messages
    // The archive for the client's game; or several, if they must be opened to find the right one.
    std::vector<std::string> archives;
    std::string summary;
};

struct Catalogue {
    Provider provider;
    std::string_view name;       // the catalogue's name in calls from the page
    std::string_view rowPrefix;  // with this, the row of an installed add-on begins that is not tracked yet
    // If several catalogues have an add-on, the result from the one with the lowest number is shown.
    int rank;

    // Which filters of a search in all catalogues it supports.
    struct {
        std::uint32_t first, last;
    } categories;
    bool hasPages;

    std::vector<AddonSearchResult> (*search)(Catalogues& catalogues, const AddonSearch& search);
    AddonDetails (*details)(Catalogues& catalogues, const WowClient& client, const std::string& externalId);
    // The same as for get_addon_changelog().
    std::string (*changelog)(Catalogues& catalogues, const WowClient& client, const std::string& externalId,
        const std::optional<std::string>& fileId);

    // The catalogue's identifier for an installed folder, if the folder contains it.
    std::optional<std::string> (*identifier)(const TocInfo& folder);

    // The newest release of an add-on, once for comparing and once for installing. With a version, an earlier
    // release is returned, but not every catalogue keeps these. CurseForge has neither function: it answers
    // for all add-ons at once and has several files to choose from. The code in src/addons handles that.
    NewestRelease (*newest)(Catalogues& catalogues, Flavor flavor, const std::string& externalId) = nullptr;
    DownloadableRelease (*release)(Catalogues& catalogues, Flavor flavor, const std::string& externalId,
        const std::string& version) = nullptr;
    bool isOneList = false;  // loads the data once, so that not every add-on needs its own request
};

extern const Catalogue curseforgeCatalogue, wowinterfaceCatalogue, tukuiCatalogue, githubCatalogue;

// All catalogues, in the order of their providers.
const std::vector<const Catalogue*>& all_catalogues();

// Returns nothing for `local`.
const Catalogue* catalogue_of(Provider provider);

// The list of files for an add-on that only has one file. Its name is the version.
std::vector<AddonFileEntry> only_file(
    const std::string& version, std::string displayName, std::string_view gameVersion = {});

}  // namespace tallowick
