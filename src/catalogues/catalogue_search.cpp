#include "catalogue_search.h"

#include <algorithm>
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
using CategoryIds = std::vector<std::uint32_t>;

constexpr std::uint32_t first_curseforge_category = 1000;  // WoWInterface's are below

struct Search {
    Catalogues& catalogues;
    const WowClient& client;
    const std::string& query;
    std::uint32_t sortField;
    const CategoryIds& categoryIds;
    std::uint32_t page;
};

Hits search_curseforge(const Search& search, const CategoryIds& categoryIds) {
    const auto channel = search.catalogues.store.read_config().defaultChannel;
    return search_curseforge(configured_curseforge_key(search.catalogues),
        search.query,
        categoryIds,
        search.sortField,
        search.page,
        search.client.flavor,
        channel);
}

Hits search_wowinterface(const Search& search, const CategoryIds& categoryIds) {
    const auto entries = fetch_wowinterface_catalog(search.catalogues.http, search.catalogues.wowinterface);
    return search_wowinterface_catalog(
        *entries, search.query, search.client.flavor, categoryIds, search.sortField, search.page);
}

// The listed add-ons, and when these are at most `few`, those that GitHub's own search finds.
Hits search_github(const Search& search, std::size_t few) {
    auto hits = curated_github_search(search.query, search.client.flavor, search.categoryIds);
    if (hits.size() > few || !search.categoryIds.empty() || trim(search.query).empty()) return hits;
    try {
        const auto listed = hits.size();
        for (auto& hit : search_github_repositories(search.catalogues.http, search.query)) {
            const auto same = [&](const auto& other) {
                return equal_ignoring_case(other.externalId, hit.externalId);
            };
            if (std::none_of(hits.begin(), hits.begin() + listed, same)) hits.push_back(std::move(hit));
        }
    } catch (const Failure&) {
    }
    return hits;
}

// A pasted repository address gives the latest release, if it has a build for the flavor.
AddonSearchResult github_address_hit(const Search& search, const std::string& repository) {
    return {
        github_addon(github_latest_release_asset(search.catalogues.http, repository, search.client.flavor))};
}

// All catalogues at the same time. Those that cannot tell the wanted categories or pages are not asked.
Hits search_everywhere(const Search& search) {
    CategoryIds curseforgeIds, wowinterfaceIds;
    for (const auto id : search.categoryIds) {
        (id >= first_curseforge_category ? curseforgeIds : wowinterfaceIds).push_back(id);
    }
    const bool anyCategory = search.categoryIds.empty();
    const bool elsewhere = !parse_curseforge_slug_input(search.query);
    const bool unpaged = search.page == 0 && elsewhere;

    std::vector<std::future<Hits>> searches;
    const auto begin = [&](bool asked, auto body) {
        if (asked) searches.push_back(std::async(std::launch::async, body));
    };
    begin(anyCategory || !curseforgeIds.empty(), [&] { return search_curseforge(search, curseforgeIds); });
    begin(elsewhere && (anyCategory || !wowinterfaceIds.empty()),
        [&] { return search_wowinterface(search, wowinterfaceIds); });
    begin(unpaged && anyCategory,
        [&] { return tukui_catalog(search.catalogues.http, search.query, search.client.flavor); });
    begin(unpaged, [&] { return search_github(search, 0); });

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

Hits search_one(const Search& search, const std::string& provider) {
    if (provider == "tukui") {
        return tukui_catalog(search.catalogues.http, search.query, search.client.flavor);
    }
    if (provider == "github") return search_github(search, 4);
    if (provider == "wowinterface") return search_wowinterface(search, search.categoryIds);
    return search_curseforge(search, search.categoryIds);
}

void mark_installed(Hits& hits, const Search& search) {
    std::set<std::pair<Provider, std::string>> tracked;
    for (auto& addon : search.catalogues.store.tracked_addons_for_client(search.client.addonsPath)) {
        tracked.emplace(addon.provider, std::move(addon.externalId));
    }
    for (auto& hit : hits) hit.installed = tracked.contains({hit.provider, hit.externalId});
}

// The repository whose address the query is. Any other two words with a slash between them are taken for one,
// too.
std::optional<std::string> pasted_repository(const std::string& query) {
    if (!contains(query, "/") || parse_curseforge_slug_input(query)) return std::nullopt;
    return parse_github_repo_url(query);
}

}  // namespace

std::vector<AddonSearchResult> search_addons(Catalogues& catalogues, const WowClient& client,
    const std::string& query, const std::string& provider, std::uint32_t sortField,
    const std::optional<std::vector<std::uint32_t>>& categoryIds, std::optional<std::uint32_t> page) {
    const auto ids = categoryIds.value_or(CategoryIds());
    const Search search = {catalogues, client, query, sortField, ids, page.value_or(0)};
    const auto repository = pasted_repository(query);
    const bool everywhere = !repository && provider == "all";

    auto hits = repository   ? Hits{github_address_hit(search, *repository)}
                : everywhere ? search_everywhere(search)
                             : search_one(search, provider);
    mark_installed(hits, search);
    return everywhere ? rank_search_matches(std::move(hits), query, sortField) : hits;
}

}  // namespace tallowick
