#include "catalogue_search.h"

#include <algorithm>
#include <functional>
#include <future>
#include <set>

#include "curated_addons.h"
#include "curseforge_search.h"
#include "failure.h"
#include "github.h"
#include "ranking.h"
#include "text.h"
#include "tukui.h"

namespace tallowick {
namespace {

using Hits = std::vector<AddonSearchResult>;

constexpr std::uint32_t firstCurseforgeCategory = 1000;  // WoWInterface's are below

Hits search_curseforge(Catalogues& catalogues, const AddonSearch& search) {
    return search_curseforge(configured_curseforge_key(catalogues), search);
}

Hits search_wowinterface(Catalogues& catalogues, const AddonSearch& search) {
    return search_wowinterface_catalog(
        *fetch_wowinterface_catalog(catalogues.http, catalogues.wowinterface), search);
}

// The listed add-ons, and when these are at most `few`, those that GitHub's own search finds.
Hits search_github(Catalogues& catalogues, const AddonSearch& search, std::size_t few) {
    auto hits = curated_github_search(search);
    if (hits.size() > few || !search.categoryIds.empty() || trim(search.query).empty()) return hits;
    try {
        const auto listed = hits.size();
        for (auto& hit : search_github_repositories(catalogues.http, search.query)) {
            const auto same = [&](const auto& other) {
                return equal_ignoring_case(other.externalId, hit.externalId);
            };
            if (std::none_of(hits.begin(), hits.begin() + listed, same)) hits.push_back(std::move(hit));
        }
    } catch (const Failure&) {
    }
    return hits;
}

// All catalogues at the same time. Those that cannot tell the wanted categories or pages are not asked.
Hits search_everywhere(Catalogues& catalogues, const AddonSearch& search) {
    AddonSearch curseforge = search, wowinterface = search;
    const auto others = [](std::uint32_t id) { return id < firstCurseforgeCategory; };
    std::erase_if(curseforge.categoryIds, others);
    std::erase_if(wowinterface.categoryIds, std::not_fn(others));
    const bool anyCategory = search.categoryIds.empty();
    const bool anyCatalogue = !parse_curseforge_slug_input(search.query);
    const bool firstPage = search.page == 0 && anyCatalogue;

    std::vector<std::future<Hits>> searches;
    const auto begin = [&](bool asked, auto body) {
        if (asked) searches.push_back(std::async(std::launch::async, body));
    };
    begin(anyCategory || !curseforge.categoryIds.empty(),
        [&] { return search_curseforge(catalogues, curseforge); });
    begin(anyCatalogue && (anyCategory || !wowinterface.categoryIds.empty()),
        [&] { return search_wowinterface(catalogues, wowinterface); });
    begin(firstPage && anyCategory, [&] { return tukui_catalog(catalogues.http, search); });
    begin(firstPage, [&] { return search_github(catalogues, search, 0); });

    Hits hits;
    for (auto& catalogue : searches) {
        try {
            auto found = catalogue.get();
            std::move(found.begin(), found.end(), std::back_inserter(hits));
        } catch (const Failure&) {
        }
    }
    return hits;
}

Hits search_one(Catalogues& catalogues, const AddonSearch& search, std::string_view provider) {
    if (provider == "tukui") return tukui_catalog(catalogues.http, search);
    if (provider == "github") return search_github(catalogues, search, 4);
    if (provider == "wowinterface") return search_wowinterface(catalogues, search);
    return search_curseforge(catalogues, search);
}

// A pasted repository address gives the latest release, if it has a build for the flavor.
Hits find_release(Catalogues& catalogues, const std::string& repository, Flavor flavor) {
    return {AddonSearchResult{
        github_addon(github_latest_release_asset(catalogues.http, catalogues.github, repository, flavor))}};
}

void mark_installed(Hits& hits, std::vector<TrackedAddon> addons) {
    std::set<std::pair<Provider, std::string>> tracked;
    for (auto& addon : addons) tracked.emplace(addon.provider, std::move(addon.externalId));
    for (auto& hit : hits) hit.installed = tracked.contains({hit.provider, hit.externalId});
}

// The repository whose address the query is. So is any other text of two words with a
// slash between them.
std::optional<std::string> pasted_repository(const std::string& query) {
    if (!contains(query, "/") || parse_curseforge_slug_input(query)) return std::nullopt;
    return parse_github_repo_url(query);
}

}  // namespace

std::vector<AddonSearchResult> search_addons(Catalogues& catalogues, const WowClient& client,
    const std::string& query, const std::string& provider, std::uint32_t sortField,
    const std::optional<std::vector<std::uint32_t>>& categoryIds, std::optional<std::uint32_t> page) {
    const AddonSearch search = {
        .query = query,
        .flavor = client.flavor,
        .channel = catalogues.store.read_config().defaultChannel,
        .categoryIds = categoryIds.value_or(std::vector<std::uint32_t>()),
        .sortField = sortField,
        .page = page.value_or(0),
    };
    const auto repository = pasted_repository(query);
    const bool everywhere = !repository && provider == "all";

    auto hits = repository   ? find_release(catalogues, *repository, client.flavor)
                : everywhere ? search_everywhere(catalogues, search)
                             : search_one(catalogues, search, provider);
    mark_installed(hits, catalogues.store.tracked_addons_for_client(client.addonsPath));
    return everywhere ? rank_search_matches(std::move(hits), query, sortField) : hits;
}

}  // namespace tallowick
