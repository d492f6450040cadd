#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "catalogue_records.h"
#include "clock.h"
#include "flavors.h"
#include "http.h"
#include "shared_fetch.h"

// WoWInterface publishes its whole catalogue as one list, which is read now and then and searched here.
namespace tallowick {

// What the catalogue and an add-on's own page both tell.
struct WowiAddon {
    std::uint64_t id = 0;
    std::string title;
    std::string author;
    std::string version;
    std::optional<std::uint64_t> lastUpdate;  // milliseconds since 1970
};

struct WowiEntry : WowiAddon {
    std::uint32_t categoryId = 0;
    std::string fileInfoUri;
    std::uint64_t downloads = 0;
    std::vector<std::string> gameVersions;

    // Not sent: what searches compare with, made once when the catalogue is read.
    std::string foldedTitle;
    std::string titleKey;
    std::string foldedAuthor;
};

constexpr auto describe(Type<WowiEntry>) {
    return record(field<&WowiEntry::id>,
        field<&WowiEntry::categoryId>(mayBeNull),
        field<&WowiEntry::title>(mayBeNull),
        field<&WowiEntry::author>(mayBeNull),
        field<&WowiEntry::version>(mayBeNull),
        field<&WowiEntry::lastUpdate>,
        field<&WowiEntry::fileInfoUri>(mayBeNull),
        field<&WowiEntry::downloads>(mayBeNull),
        field<&WowiEntry::gameVersions>(mayBeNull));
}

struct WowiImage {
    std::string thumbUrl;
    std::string imageUrl;
    std::string description;
};

constexpr auto describe(Type<WowiImage>) {
    return record(field<&WowiImage::thumbUrl>(mayBeNull),
        field<&WowiImage::imageUrl>(mayBeNull),
        field<&WowiImage::description>(mayBeNull));
}

struct WowiFileDetail : WowiAddon {
    std::string downloadUri;
    std::string description;  // BBCode, as the next
    std::string changeLog;
    std::vector<WowiImage> images;
};

constexpr auto describe(Type<WowiFileDetail>) {
    return record(field<&WowiFileDetail::id>,
        field<&WowiFileDetail::title>(mayBeNull),
        field<&WowiFileDetail::author>(mayBeNull),
        field<&WowiFileDetail::version>(mayBeNull),
        field<&WowiFileDetail::downloadUri>,
        field<&WowiFileDetail::description>(mayBeNull),
        field<&WowiFileDetail::changeLog>(mayBeNull),
        field<&WowiFileDetail::lastUpdate>,
        field<&WowiFileDetail::images>(mayBeNull));
}

// The catalogue, kept for three hours. Every reader shares the same list.
using WowiEntries = std::shared_ptr<const std::vector<WowiEntry>>;
struct WowInterfaceCatalogue {
    using Clock = SleeplessClock;
    struct List {
        WowiEntries entries;
        Clock::time_point readAgainAt;
    };
    SharedFetch<List> list{};
    std::function<Clock::time_point()> now = Clock::now;
};

// Both throw a Failure with the sentence for the player.
WowiEntries fetch_wowinterface_catalog(HttpClient& http, WowInterfaceCatalogue& catalogue);
WowiFileDetail fetch_wowinterface_file_details(
    HttpClient& http, WowInterfaceCatalogue& catalogue, std::string_view id);

// Fills in what searches compare with.
void prepare_wowinterface_search(std::vector<WowiEntry>& catalogue);

// One page of 24 hits, the best matches first.
std::vector<AddonSearchResult> search_wowinterface_catalog(
    const std::vector<WowiEntry>& catalogue, const AddonSearch& search);

CatalogueAddon wowinterface_addon(const WowiAddon& addon);
std::string wowinterface_page(std::uint64_t id);
std::vector<AddonScreenshot> wowinterface_screenshots(const std::vector<WowiImage>& images);

}  // namespace tallowick
