#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "catalogue_records.h"
#include "flavors.h"
#include "http.h"

// Tukui offers two add-ons that replace the whole user interface: ElvUI and Tukui.
namespace tallowick {

// The identifiers. The add-ons' folders have the same names, but with other letter case.
inline constexpr std::string_view tukuiAddons[] = {"elvui", "tukui"};

struct TukuiEntry {
    std::string name;
    std::string version;
    std::string url;  // the address of the archive
    std::optional<std::string> author;
    std::optional<std::string> web_url;
    std::optional<std::string> small_desc;
    std::optional<std::string> desc;
    std::optional<std::string> changelog_url;
    std::optional<std::string> last_update;
    std::vector<std::string> patch;  // the game versions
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

// Throws a Failure with a message for the player.
TukuiEntry fetch_tukui_addon(HttpClient& http, std::string_view slug);

// The changelogs of all versions in Markdown; empty if there are none. Also throws a Failure.
std::string fetch_tukui_changelog(HttpClient& http, std::string_view slug);

// The add-ons that match the search and the flavor. If the service does not answer for one, it is left out.
// If there is then none, throws the Failure.
std::vector<AddonSearchResult> tukui_catalog(HttpClient& http, const AddonSearch& search);

CatalogueAddon tukui_addon(std::string_view slug, const TukuiEntry& entry);

}  // namespace tallowick
