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

// WoWInterface publishes all of its add-ons as one list. The program downloads it from time to time and
// searches it here.
namespace tallowick {

// The fields that both the list and an add-on's own page have.
struct WowiAddon {
    std::uint64_t id = 0;
    std::string title;
    std::string author;
    std::string version;
    std::optional<std::uint64_t> lastUpdate;  // milliseconds since 1970
};

// One of the folders in an add-on's file.
struct WowiFolder {
    std::string path;
};

constexpr auto describe(Type<WowiFolder>) { return record(field<&WowiFolder::path>(mayBeNull)); }

struct WowiEntry : WowiAddon {
    std::uint32_t categoryId = 0;
    std::string fileInfoUri;
    std::uint64_t downloads = 0;
    std::vector<std::string> gameVersions;
    std::vector<WowiFolder> addons;

    // These fields are not in the service's answer. They are made once when the list is read, and used by
    // searches.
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
        field<&WowiEntry::gameVersions>(mayBeNull),
        field<&WowiEntry::addons>(mayBeNull));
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
    std::string description;  // BBCode, like the next one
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

// The list of all add-ons. It is kept for three hours, and all callers share the same object.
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

// The functions for WoWInterface's list and for the details of a file. Both throw a Failure with a message
// for the player.
WowiEntries fetch_wowinterface_catalog(HttpClient& http, WowInterfaceCatalogue& catalogue);
WowiFileDetail fetch_wowinterface_file_details(
    HttpClient& http, WowInterfaceCatalogue& catalogue, std::string_view id);

// Whether the add-on's file may be for the flavor.
bool is_made_for(const WowiEntry& entry, Flavor flavor);

// Makes the fields that searches use.
void prepare_wowinterface_search(std::vector<WowiEntry>& catalogue);

// One page with 24 results, the best matches first.
std::vector<AddonSearchResult> search_wowinterface_catalog(
    const std::vector<WowiEntry>& catalogue, const AddonSearch& search);

CatalogueAddon wowinterface_addon(const WowiAddon& addon);
std::string wowinterface_page(std::uint64_t id);
std::vector<AddonScreenshot> wowinterface_screenshots(const std::vector<WowiImage>& images);

}  // namespace tallowick
