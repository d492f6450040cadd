#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "catalogue_records.h"
#include "flavors.h"
#include "http.h"

// Tukui serves two complete user interfaces, ElvUI and Tukui.
namespace tallowick {

// Their identifiers; their folders have the same names, in other letter case.
inline constexpr std::string_view tukuiAddons[] = {"elvui", "tukui"};

struct TukuiEntry {
    std::string name;
    std::string version;
    std::string url;  // of the archive
    std::optional<std::string> author;
    std::optional<std::string> web_url;
    std::optional<std::string> small_desc;
    std::optional<std::string> desc;
    std::optional<std::string> changelog_url;
    std::optional<std::string> last_update;
    std::vector<std::string> patch;  // game versions
};

constexpr auto describe(Type<TukuiEntry>) {
    return record(field<&TukuiEntry::name>,
        field<&TukuiEntry::version>,
        field<&TukuiEntry::url>,
        field<&TukuiEntry::author>,
        field<&TukuiEntry::web_url>,
        field<&TukuiEntry::small_desc>,
        field<&TukuiEntry::desc>,
        field<&TukuiEntry::changelog_url>,
        field<&TukuiEntry::last_update>,
        field<&TukuiEntry::patch>(mayBeNull));
}

// Throws a Failure with the sentence for the player.
TukuiEntry fetch_tukui_addon(HttpClient& http, std::string_view slug);

// The notes of all its versions in Markdown, empty when there are none. Throws a Failure, too.
std::string fetch_tukui_changelog(HttpClient& http, std::string_view slug);

// The add-ons that fit the query and the flavor. What the service does not give is left out.
std::vector<AddonSearchResult> tukui_catalog(HttpClient& http, const AddonSearch& search);

CatalogueAddon tukui_addon(std::string_view slug, const TukuiEntry& entry);

}  // namespace tallowick
