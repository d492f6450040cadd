#include "catalogue_search.h"

#include <algorithm>
#include <condition_variable>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <thread>

#include "addon_names.h"
#include "app_config.h"
#include "catalogue.h"
#include "curated_addons.h"
#include "failure.h"
#include "github.h"
#include "ranking.h"
#include "text.h"

namespace tallowick {
namespace {

using Hits = std::vector<AddonSearchResult>;

// The search in one catalogue.
struct Search {
    Provider provider;
    std::optional<Hits> hits = {};        // empty as long as the catalogue has not answered
    std::optional<Failure> offline = {};  // set if it could not be reached
};

Hits joined(const std::vector<Search>& searches) {
    Hits joined;
    for (const auto& [provider, hits, offline] : searches) {
        if (hits) joined.insert(joined.end(), hits->begin(), hits->end());
    }
    return joined;
}

// Searches several catalogues at the same time, each on its own thread. Even if nobody waits for a catalogue
// any more, its thread continues, because the next search needs the list that it is loading.
class Searches {
public:
    void begin(Provider provider, std::function<Hits()> search) {
        const std::lock_guard guard(all_->lock);
        all_->searches.push_back({provider});
        ++all_->underWay;
        std::thread([all = all_, index = all_->searches.size() - 1, search = std::move(search)] {
            std::optional<Hits> hits;
            std::optional<Failure> offline;
            try {
                hits = search();
            } catch (const Failure& caught) {
                if (caught.kind == Failure::Kind::offline) offline = caught;
            } catch (const std::exception&) {
            }
            const std::lock_guard guard(all->lock);
            all->searches[index].hits = std::move(hits);
            all->searches[index].offline = std::move(offline);
            --all->underWay;
            all->changed.notify_one();
        }).detach();
    }

    // Returns the searches in the order in which they were started. If a catalogue is slow, `show` gets the
    // results of the others, and in the end that catalogue counts as silent.
    std::vector<Search> wait(const std::function<void(Hits)>& show) {
        constexpr std::chrono::milliseconds unnoticed{500}, patience{4000};
        const auto end = std::chrono::steady_clock::now() + patience;
        std::unique_lock guard(all_->lock);
        all_->changed.wait_for(guard, unnoticed, [&] { return all_->underWay == 0; });
        while (const auto left = all_->underWay) {
            show(joined(all_->searches));
            if (!all_->changed.wait_until(guard, end, [&] { return all_->underWay < left; })) break;
        }
        return all_->searches;
    }

private:
    struct All {
        std::mutex lock;
        std::condition_variable changed;
        std::vector<Search> searches;  // guarded by the lock, like the next member
        std::size_t underWay = 0;
    };
    const std::shared_ptr<All> all_ = std::make_shared<All>();
};

// Searches all catalogues at the same time. Those that do not support the chosen categories or pages are left
// out.
std::vector<Search> search_everywhere(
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
        searches.begin(catalogue->provider,
            [&catalogues, catalogue, own] { return catalogue->search(catalogues, own); });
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

// Finds installed add-ons under whatever name their repository had when they were installed. They keep that
// name.
void mark_installed(Hits& hits, std::vector<TrackedAddon> addons) {
    const auto key_of = [](Provider provider, const std::string& id) {
        const bool isRepository = provider == Provider::git_hub;
        return std::pair(provider, isRepository ? ascii_lower(present_repository(id)) : id);
    };
    std::map<std::pair<Provider, std::string>, std::string> tracked;
    for (auto& addon : addons)
        tracked.emplace(key_of(addon.provider, addon.externalId), std::move(addon.externalId));
    for (auto& hit : hits) {
        const auto found = tracked.find(key_of(hit.provider, hit.externalId));
        hit.installed = found != tracked.end();
        if (hit.installed) hit.externalId = found->second;
    }
}

// Add-ons whose newest file was already downloaded and turned out to be for other games.
void mark_foreign(Hits& hits, const std::map<std::string, std::string>& releases, Flavor flavor) {
    for (auto& hit : hits) {
        const auto known = releases.find(foreign_release(flavor, hit.provider, hit.externalId));
        if (known != releases.end() && known->second == hit.latestFileId) hit.hasBuild = BuildForGame::no;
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
    const auto show = [&](Hits hits, std::vector<Provider> silent = {}) {
        if (wanted.progressKey)
            events.emit(addonSearchProgress, {*wanted.progressKey, std::move(hits), std::move(silent)});
    };
    const auto searches =
        search_everywhere(catalogues, search, [&](Hits hits) { show(ranked(std::move(hits))); });
    const auto found = ranked(joined(searches));
    std::vector<Provider> silent;
    for (const auto& [provider, hits, offline] : searches) {
        if (hits || provider == closed) continue;  // the page already says that CurseForge needs a key
        // GitHub answers ten searches a minute. Players who type slowly cause more, and mostly miss nothing.
        if (provider == Provider::git_hub && !found.empty()) continue;
        if (offline && found.empty()) throw *offline;
        silent.push_back(provider);
    }
    if (!silent.empty()) show(found, std::move(silent));
    return found;
}

}  // namespace tallowick
