#include "catalogue_search.h"

#include <algorithm>
#include <condition_variable>
#include <functional>
#include <memory>
#include <set>
#include <thread>

#include "addon_names.h"
#include "app_config.h"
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

// Several catalogues' searches at the same time, each on a thread that ends when it likes: one that nobody
// waits for any more still brings the list that the next search needs.
class Searches {
public:
    void begin(std::function<Hits()> search) {
        const std::lock_guard guard(all_->lock);
        all_->hits.emplace_back();
        ++all_->underWay;
        std::thread([all = all_, place = all_->hits.size() - 1, search = std::move(search)] {
            Hits hits;
            try {
                hits = search();
            } catch (const std::exception&) {
            }
            const std::lock_guard guard(all->lock);
            all->hits[place] = std::move(hits);
            --all->underWay;
            all->changed.notify_one();
        }).detach();
    }

    // What all found, in the order of their beginning. While one of them is slow, `show` gets what the others
    // have, and in the end it is left out.
    Hits wait(const std::function<void(Hits)>& show) {
        constexpr std::chrono::milliseconds unnoticed{500}, patience{4000};
        const auto end = std::chrono::steady_clock::now() + patience;
        std::unique_lock guard(all_->lock);
        all_->changed.wait_for(guard, unnoticed, [&] { return all_->underWay == 0; });
        while (const auto left = all_->underWay) {
            show(joined());
            if (!all_->changed.wait_until(guard, end, [&] { return all_->underWay < left; })) break;
        }
        return joined();
    }

private:
    struct All {
        std::mutex lock;
        std::condition_variable changed;
        std::vector<Hits> hits;  // guarded by the lock, as the next
        std::size_t underWay = 0;
    };

    Hits joined() const {
        Hits joined;
        for (const auto& hits : all_->hits) joined.insert(joined.end(), hits.begin(), hits.end());
        return joined;
    }

    const std::shared_ptr<All> all_ = std::make_shared<All>();
};

// All catalogues at the same time. Those that cannot tell the wanted categories or pages are not asked.
Hits search_everywhere(
    Catalogues& catalogues, const AddonSearch& search, const std::function<void(Hits)>& show) {
    AddonSearch curseforge = search, wowinterface = search;
    const auto others = [](std::uint32_t id) { return id < firstCurseforgeCategory; };
    std::erase_if(curseforge.categoryIds, others);
    std::erase_if(wowinterface.categoryIds, std::not_fn(others));
    const bool anyCategory = search.categoryIds.empty();
    const bool anyCatalogue = !parse_curseforge_slug_input(search.query);
    const bool firstPage = search.page == 0 && anyCatalogue;

    Searches searches;
    if (anyCategory || !curseforge.categoryIds.empty())
        searches.begin([&catalogues, curseforge] { return search_curseforge(catalogues, curseforge); });
    if (anyCatalogue && (anyCategory || !wowinterface.categoryIds.empty()))
        searches.begin([&catalogues, wowinterface] { return search_wowinterface(catalogues, wowinterface); });
    if (firstPage && anyCategory)
        searches.begin([&catalogues, search] { return tukui_catalog(catalogues.http, search); });
    if (firstPage) searches.begin([&catalogues, search] { return search_github(catalogues, search, 0); });
    return searches.wait(show);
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

std::vector<AddonSearchResult> search_addons(Catalogues& catalogues, const Events& events,
    const WowClient& client, const std::string& query, const std::string& provider, std::uint32_t sortField,
    const std::optional<std::vector<std::uint32_t>>& categoryIds, std::optional<std::uint32_t> page,
    const std::optional<std::string>& progressKey) {
    const AddonSearch search = {
        .query = query,
        .flavor = client.flavor,
        .channel = catalogues.store.read_config().defaultChannel,
        .categoryIds = categoryIds.value_or(std::vector<std::uint32_t>()),
        .sortField = sortField,
        .page = page.value_or(0),
    };
    const auto repository = pasted_repository(query);
    const auto marked = [&](Hits hits) {
        mark_installed(hits, catalogues.store.tracked_addons_for_client(client.addonsPath));
        return hits;
    };
    if (repository) return marked(find_release(catalogues, *repository, client.flavor));
    if (provider != "all") return marked(search_one(catalogues, search, provider));

    const auto ranked = [&](Hits hits) {
        return rank_search_matches(marked(std::move(hits)), query, sortField);
    };
    return ranked(search_everywhere(catalogues, search, [&](Hits hits) {
        if (progressKey) events.emit(addonSearchProgress, {*progressKey, ranked(std::move(hits))});
    }));
}

}  // namespace tallowick
