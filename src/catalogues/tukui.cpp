/*
 * Reads Tukui's add-ons one by one from its service and turns each entry into the records that all
 * catalogues share. Searches, details, updates and downloads go through fetch_tukui_addon, which
 * sends a new request at each call, as nothing is stored here. tukui_addon then fills the common
 * fields, and each caller adds its own. A request that fails reaches the caller as a Failure with
 * one of the sentences below, except that a search puts up with it while another add-on was found.
 */
#include "tukui.h"

#include <algorithm>
#include <future>

#include "addon_names.h"
#include "catalogue.h"
#include "catalogue_answer.h"
#include "flavors.h"
#include "services.h"
#include "text.h"

namespace tallowick {
namespace {

const ServiceWording sentences = {
    .unreachable = "Could not reach Tukui right now.",
    .refused = "Tukui is temporarily unavailable.",
    .invalid = "Received an invalid addon response from Tukui.",
};

// An entry without versions suits every flavor, since the service may send null for them.
// Otherwise one accepted version is enough.
bool suits(const TukuiEntry& entry, Flavor flavor) {
    const auto fits = [&](const std::string& version) { return flavor_accepts_version(flavor, version); };
    return entry.patch.empty() || std::ranges::any_of(entry.patch, fits);
}

AddonSearchResult tukui_search_result(std::string_view slug, const TukuiEntry& entry, Flavor flavor) {
    AddonSearchResult hit{tukui_addon(slug, entry)};
    // Only a search result gets this substitute; tukui_addon leaves the summary empty.
    hit.summary = entry.small_desc.value_or("Official UI replacement from Tukui");
    hit.gameVersions = versions_to_show(std::move(hit.gameVersions), flavor);
    return hit;
}

}  // namespace

TukuiEntry fetch_tukui_addon(HttpClient& http, std::string_view slug) {
    const auto path = path_of_identifier(slug);
    // The identifier becomes part of the address, so without a usable path no request is sent.
    if (!path) throw Failure(sentences.refused);
    return read_answer<TukuiEntry>(sentences, [&] {
        return http.send(catalogue_request(
            service_address(Service::tukui) + "/v1/addon/" + *path, {{"User-Agent", "Tallowick/0.1"}}));
    });
}

// Needs two requests, because only the entry knows the address of the changelog.
std::string fetch_tukui_changelog(HttpClient& http, std::string_view slug) {
    const auto address = fetch_tukui_addon(http, slug).changelog_url;
    if (!address) return "";
    return take_granted_answer(sentences, [&] {
        return http.send(catalogue_request(*address, {{"User-Agent", "Tallowick/0.1"}}));
    }).body;
}

std::vector<AddonSearchResult> tukui_catalog(HttpClient& http, const AddonSearch& search) {
    const auto key = addon_name_key(search.query);
    const std::string_view wanted = key.empty() ? trim(search.query) : key;
    std::vector<std::pair<std::string_view, std::future<TukuiEntry>>> requests;
    for (const auto slug : tukuiAddons) {
        // Looks in both directions: "elv" is part of "elvui", and "elvui" is part of a longer
        // search such as "elvui classic". An empty search finds both add-ons.
        if (!contains(slug, wanted) && !contains(wanted, slug)) continue;
        // Each request runs on its own thread, so they wait side by side. The futures wait for
        // their threads when destroyed, so `http` stays valid for them even if an exception leaves
        // this function.
        requests.emplace_back(
            slug, std::async(std::launch::async, [&http, slug] { return fetch_tukui_addon(http, slug); }));
    }

    std::vector<AddonSearchResult> hits;
    std::optional<Failure> failure;
    for (auto& [slug, request] : requests) {
        try {
            // Throws here what was thrown on the thread. The results keep the order of
            // tukuiAddons, whichever answer comes first.
            const auto entry = request.get();
            if (suits(entry, search.flavor)) hits.push_back(tukui_search_result(slug, entry, search.flavor));
        } catch (const Failure& caught) {
            failure = caught;
        }
    }
    // Also throws if one request failed and the other add-on does not suit the flavor. If nothing
    // was requested, there is no failure and the list is empty.
    if (failure && hits.empty()) throw *failure;
    return hits;
}

CatalogueAddon tukui_addon(std::string_view slug, const TukuiEntry& entry) {
    CatalogueAddon addon;
    addon.provider = Provider::tuk_ui;
    addon.externalId = slug;
    addon.name = entry.name;
    addon.author = entry.author.value_or("Tukui");
    addon.summary = entry.small_desc.value_or("");
    // Uses the identifier set above, so it must come after it.
    addon.websiteUrl = entry.web_url.value_or("https://tukui.org/" + addon.externalId);
    addon.latestVersion = entry.version;
    // The entry has no identifier for its file, so the version serves as one; tukui_details uses
    // the same for its only file.
    addon.latestFileId = entry.version;
    addon.categories = {"UI Suite"};
    addon.gameVersions = entry.patch;
    addon.lastUpdated = entry.last_update;
    return addon;
}

namespace {

AddonDetails tukui_details(Catalogues& catalogues, const WowClient&, const std::string& externalId) {
    const auto entry = fetch_tukui_addon(catalogues.http, externalId);
    AddonDetails details{tukui_addon(externalId, entry)};
    // Falls back from the long text to the short one, then to none.
    details.description = entry.desc.value_or(entry.small_desc.value_or(""));
    details.files = only_file(entry.version, "v" + entry.version);
    return details;
}

// Tukui's add-ons are recognised by the names of their folders.
std::optional<std::string> tukui_identifier(const TocInfo& folder) {
    const bool isTheirs = has_ignoring_case(tukuiAddons, folder.folder);
    // The lowered folder name is the identifier: "ElvUI" becomes "elvui".
    return isTheirs ? std::optional(ascii_lower(folder.folder)) : std::nullopt;
}

}  // namespace

// Rank 0 adds nothing in source_priority. The changelog ignores the requested file, because one
// text covers all versions.
const Catalogue tukuiCatalogue = {
    .provider = Provider::tuk_ui,
    .name = "tukui",
    .rowPrefix = "tukui:",
    .rank = 0,
    .categories = {},
    .hasPages = false,
    .search = [](Catalogues& catalogues,
                  const AddonSearch& search) { return tukui_catalog(catalogues.http, search); },
    .details = tukui_details,
    .changelog =
        [](Catalogues& catalogues, const WowClient&, const std::string& externalId,
            const std::optional<std::string>&) { return fetch_tukui_changelog(catalogues.http, externalId); },
    .identifier = tukui_identifier,
    .newest =
        [](Catalogues& catalogues, Flavor flavor, const std::string& externalId) {
            // An entry that does not suit the flavor is no failure here: its version is still
            // returned, with a notice.
            const auto entry = fetch_tukui_addon(catalogues.http, externalId);
            return NewestRelease{.version = entry.version,
                .name = entry.name,
                .page = tukui_addon(externalId, entry).websiteUrl.value_or(""),
                .notice = suits(entry, flavor) ? "" : no_build_notice(flavor)};
        },
    .release =
        [](Catalogues& catalogues, Flavor flavor, const std::string& externalId, const std::string&) {
            const auto entry = fetch_tukui_addon(catalogues.http, externalId);
            // Unlike in `newest`, an unsuitable entry must stop here, before its archive is
            // offered for download.
            if (!suits(entry, flavor)) throw Failure(no_build(entry.name, flavor), Failure::Kind::missing);
            return DownloadableRelease{tukui_addon(externalId, entry), entry.name, {entry.url}};
        },
};

}  // namespace tallowick
