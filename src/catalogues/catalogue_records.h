#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "flavor.h"
#include "record.h"
#include "tracked_addons.h"

// The questions and answers that are the same for all catalogues, whatever form their services use.
namespace tallowick {

// The orders for search results. Any other number means "most downloaded first".
enum SortField : std::uint32_t { featured = 1, most_popular = 2, recently_updated = 3 };

// A player's search.
struct AddonSearch {
    std::string query;
    Flavor flavor = Flavor::unknown;
    ReleaseChannel channel = ReleaseChannel::release;
    std::vector<std::uint32_t> categoryIds = {};  // empty means any category
    std::uint32_t sortField = most_popular;
    std::uint32_t page = 0;
    bool isForOneCatalogue = false;
};

struct AddonScreenshot {
    std::string title;
    std::string thumbnailUrl;
    std::string url;
};

constexpr auto describe(Type<AddonScreenshot>) {
    return record(field<&AddonScreenshot::title>(mayBeNull),
        field<&AddonScreenshot::thumbnailUrl>(mayBeNull),
        field<&AddonScreenshot::url>(mayBeNull));
}

// Removes pictures without an address. If there is no small picture, the large one is used.
std::vector<AddonScreenshot> usable_screenshots(std::vector<AddonScreenshot> screenshots);

struct AddonFileEntry {
    std::string fileId;
    std::string displayName;
    std::string gameVersion;
    ReleaseChannel releaseType = ReleaseChannel::release;
};

constexpr auto describe(Type<AddonFileEntry>) {
    return record(field<&AddonFileEntry::fileId>,
        field<&AddonFileEntry::displayName>,
        field<&AddonFileEntry::gameVersion>,
        field<&AddonFileEntry::releaseType>);
}

// The text in the list if an add-on's newest release has nothing for the client's game.
std::string no_build_notice(Flavor flavor);
// The message if the player wants to install such an add-on.
std::string no_build(std::string_view addon, Flavor flavor);

// Sorts the versions of the player's game first, and the highest before the others, since the catalogues have
// no order. Keeps only as many as fit on a card.
inline constexpr std::size_t versionsShown = 4;
std::vector<std::string> versions_to_show(std::vector<std::string> versions, Flavor flavor);

// The fields that search results and details have in common.
struct CatalogueAddon {
    Provider provider = Provider::curse_forge;
    std::string externalId;
    std::string name;
    std::string author;
    std::string summary;
    std::uint64_t downloadCount = 0;
    std::optional<std::string> thumbnailUrl;
    std::optional<std::string> websiteUrl;
    std::optional<std::string> manualDownloadUrl;
    std::optional<std::string> sourceUrl;
    std::optional<std::string> latestVersion;
    std::optional<std::string> latestFileId;
    bool allowModDistribution = true;
    std::vector<std::string> categories;
    std::vector<std::string> gameVersions;
    // Either the catalogue's own text, or "ms:" and the milliseconds since 1970.
    std::optional<std::string> lastUpdated;
    std::vector<AddonScreenshot> screenshots;
};

// Whether a catalogue has a file for the client's game. `of_retail` means that it has Retail's, which WoW
// Forever loads as well. `perhaps` means that the add-on is made for several games, but there is only one
// file and the catalogue does not tell for which.
enum class BuildForGame { yes, of_retail, perhaps, no };

constexpr auto describe(Type<BuildForGame>) {
    return choices<BuildForGame>("yes", "of_retail", "perhaps", "no");
}

// A search result.
struct AddonSearchResult : CatalogueAddon {
    bool installed = false;  // set by the search, which knows the installed add-ons
    BuildForGame hasBuild = BuildForGame::yes;
    std::vector<std::string> folders;  // empty if the catalogue does not tell them
};

constexpr auto describe(Type<AddonSearchResult>) {
    return record(field<&AddonSearchResult::provider>,
        field<&AddonSearchResult::externalId>,
        field<&AddonSearchResult::name>,
        field<&AddonSearchResult::author>,
        field<&AddonSearchResult::summary>,
        field<&AddonSearchResult::downloadCount>,
        field<&AddonSearchResult::thumbnailUrl>,
        field<&AddonSearchResult::websiteUrl>,
        field<&AddonSearchResult::manualDownloadUrl>,
        field<&AddonSearchResult::sourceUrl>,
        field<&AddonSearchResult::latestVersion>,
        field<&AddonSearchResult::latestFileId>,
        field<&AddonSearchResult::allowModDistribution>,
        field<&AddonSearchResult::installed>,
        field<&AddonSearchResult::categories>,
        field<&AddonSearchResult::gameVersions>,
        field<&AddonSearchResult::lastUpdated>,
        field<&AddonSearchResult::screenshots>,
        field<&AddonSearchResult::hasBuild>,
        field<&AddonSearchResult::folders>);
}

struct AddonDetails : CatalogueAddon {
    std::string description;  // HTML or plain text; the page makes it safe before showing it
    std::vector<AddonFileEntry> files;
};

constexpr auto describe(Type<AddonDetails>) {
    return record(field<&AddonDetails::provider>,
        field<&AddonDetails::externalId>,
        field<&AddonDetails::name>,
        field<&AddonDetails::author>,
        field<&AddonDetails::summary>,
        field<&AddonDetails::description>,
        field<&AddonDetails::downloadCount>,
        field<&AddonDetails::thumbnailUrl>,
        field<&AddonDetails::websiteUrl>,
        field<&AddonDetails::manualDownloadUrl>,
        field<&AddonDetails::sourceUrl>,
        field<&AddonDetails::lastUpdated>,
        field<&AddonDetails::categories>,
        field<&AddonDetails::gameVersions>,
        field<&AddonDetails::screenshots>,
        field<&AddonDetails::allowModDistribution>,
        field<&AddonDetails::latestVersion>,
        field<&AddonDetails::latestFileId>,
        field<&AddonDetails::files>);
}

}  // namespace tallowick
