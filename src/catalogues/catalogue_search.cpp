#include "catalogue_search.h"

#include <algorithm>
#include <condition_variable>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <thread>

#include "addon_names.h"
#include "app_config.h"
#include "catalogue.h"
#include "failure.h"
#include "github.h"
#include "ranking.h"
#include "text.h"

namespace tallowick {
namespace {

using Hits = std::vector<AddonSearchResult>;

// Searches several catalogues at the same time, each on its own thread. Even if nobody waits for a catalogue
// any more, its thread continues, because the next search needs the list that it is loading.
class Searches {
public:
    void begin(std::function<Hits()> search) {
        const std::lock_guard guard(all_->lock);
        all_->hits.emplace_back();
        ++all_->underWay;
        std::thread([all = all_, place = all_->hits.size() - 1, search = std::move(search)] {
            Hits hits;
            std::optional<Failure> failure;
            try {
                hits = search();
            } catch (const Failure& caught) {
                if (caught.kind == Failure::Kind::offline) failure = caught;
            } catch (const std::exception&) {
            }
            const std::lock_guard guard(all->lock);
            if (failure) all->unreached.emplace(place, *failure);
            all->hits[place] = std::move(hits);
            --all->underWay;
            all->changed.notify_one();
        }).detach();
    }

    // Returns all results, in the order in which the searches were started. If a catalogue is slow, `show`
    // gets the results of the others, and in the end that catalogue is left out. "Nothing found" is only
    // returned if all catalogues have answered.
    Hits wait(const std::function<void(Hits)>& show) {
        constexpr std::chrono::milliseconds unnoticed{500}, patience{4000};
        const auto end = std::chrono::steady_clock::now() + patience;
        std::unique_lock guard(all_->lock);
        all_->changed.wait_for(guard, unnoticed, [&] { return all_->underWay == 0; });
        while (const auto left = all_->underWay) {
            show(joined());
            if (!all_->changed.wait_until(guard, end, [&] { return all_->underWay < left; })) break;
        }
        auto found = joined();
        if (found.empty() && !all_->unreached.empty()) throw all_->unreached.begin()->second;
        return found;
    }

private:
    struct All {
        std::mutex lock;
        std::condition_variable changed;
        std::vector<Hits> hits;  // guarded by the lock, like the next two members
        std::map<std::size_t, Failure> unreached;
        std::size_t underWay = 0;
    };

    Hits joined() const {
        Hits joined;
        for (const auto& hits : all_->hits) joined.insert(joined.end(), hits.begin(), hits.end());
        return joined;
    }

    const std::shared_ptr<All> all_ = std::make_shared<All>();
};

// Searches all catalogues at the same time. Those that do not support the chosen categories or pages are left
// out.
Hits search_everywhere(
    Catalogues& catalogues, const AddonSearch& search, const std::function<void(Hits)>& show) {
    const bool isPage = parse_curseforge_slug_input(search.query).has_value();
    Searches searches;
    for (const auto* catalogue : all_catalogues()) {
        const auto& [first, last] = catalogue->categories;
        auto own = search;
        std::erase_if(own.categoryIds, [&](std::uint32_t id) { return id < first || id > last; });
        const bool isEmpty = own.categoryIds.empty() && !search.categoryIds.empty();
        const bool isElsewhere = isPage && catalogue != &curseforgeCatalogue;
        if (isEmpty || isElsewhere || (search.page > 0 && !catalogue->hasPages)) continue;
        searches.begin([&catalogues, catalogue, own] { return catalogue->search(catalogues, own); });
    }
    return searches.wait(show);
}

Hits search_one(Catalogues& catalogues, AddonSearch search, std::string_view name) {
    search.isForOneCatalogue = true;
    const auto& all = all_catalogues();
    const auto found = std::ranges::find(all, name, &Catalogue::name);
    return (found == all.end() ? curseforgeCatalogue : **found).search(catalogues, search);
}

// If the text is the address of a repository, returns its latest release, if that has a file for the flavor.
Hits find_release(Catalogues& catalogues, const std::string& repository, Flavor flavor) {
    return {AddonSearchResult{
        github_addon(github_release_asset(catalogues.http, catalogues.github, repository, flavor))}};
}

void mark_installed(Hits& hits, std::vector<TrackedAddon> addons) {
    std::set<std::pair<Provider, std::string>> tracked;
    for (auto& addon : addons) tracked.emplace(addon.provider, std::move(addon.externalId));
    for (auto& hit : hits) hit.installed = tracked.contains({hit.provider, hit.externalId});
}

// Add-ons whose newest file was already downloaded and turned out to be for other games.
void mark_foreign(Hits& hits, const std::map<std::string, std::string>& releases, Flavor flavor) {
    for (auto& hit : hits) {
        const auto known = releases.find(foreign_release(flavor, hit.provider, hit.externalId));
        if (known != releases.end() && known->second == hit.latestVersion) hit.hasBuild = BuildForGame::no;
    }
}

// The repository whose address was searched. Any text of two words with a slash between them counts as one.
std::optional<std::string> pasted_repository(const std::string& query) {
    if (!contains(query, "/") || parse_curseforge_slug_input(query)) return std::nullopt;
    return parse_github_repo_url(query);
}

}  // namespace

std::vector<AddonSearchResult> search_addons(
    Catalogues& catalogues, const Events& events, const WowClient& client, const WantedAddons& wanted) {
    const AddonSearch search = {
        .query = wanted.query,
        .flavor = client.flavor,
        .channel = catalogues.store.read_config().defaultChannel,
        .categoryIds = wanted.categoryIds,
        .sortField = wanted.sortField,
        .page = wanted.page,
    };
    const auto repository = pasted_repository(wanted.query);
    const auto marked = [&](Hits hits) {
        mark_installed(hits, catalogues.store.tracked_addons_for_client(client.addonsPath));
        mark_foreign(hits, catalogues.store.read_state().foreignReleases, client.flavor);
        return hits;
    };
    if (repository) return marked(find_release(catalogues, *repository, client.flavor));
    if (wanted.provider != "all") return marked(search_one(catalogues, search, wanted.provider));

    const auto closed = has_curseforge_key(catalogues) ? std::nullopt : std::optional(Provider::curse_forge);
    const auto ranked = [&](Hits hits) {
        return rank_search_matches(marked(std::move(hits)), wanted.query, wanted.sortField, closed);
    };
    const auto show = [&](Hits hits) {
        if (wanted.progressKey)
            events.emit(addonSearchProgress, {*wanted.progressKey, ranked(std::move(hits))});
    };
    try {
        return ranked(search_everywhere(catalogues, search, show));
    } catch (const Failure&) {
        if (closed) return {};  // the page already says that CurseForge needs a key
        throw;
    }
}

}  // namespace tallowick
