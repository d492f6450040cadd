/*
 * Looks up GitHub add-ons in one table, which is read in two ways: split by game for searches and
 * name matching, and as one flat list for an add-on's words, whatever its game. Both are static
 * and set up on first use. Names are compared by their keys, repositories without regard to case.
 * Where a single row is wanted, the first match wins, so the order of the table matters.
 */
#include "curated_addons.h"

#include <algorithm>
#include <functional>

#include "addon_names.h"
#include "flavors.h"
#include "github.h"
#include "table_by_game.h"
#include "text.h"

namespace tallowick {
namespace {

struct CuratedGithubAddon {
    std::string_view repo, name, author, folder, category, description;
    std::uint32_t wowi_category_id, curseforge_category_id;
};

CuratedGithubAddon read_curated_addon(const TableLine& line) {
    const auto number = [&](std::string_view column) {
        return parse_whole<std::uint32_t>(line[column]).value_or(0);
    };
    return {line["repository"],
        line["name"],
        line["author"],
        line["folder"],
        line["category"],
        line["description"],
        number("wowInterface"),
        number("curseForge")};
}

std::span<const CuratedGithubAddon> curated_addons(Game game) {
    static const TableByGame<CuratedGithubAddon> table("github-addons.tsv", read_curated_addon);
    return table.of(game);
}

// A client of an unknown kind is treated like the newest game.
Game game_of(Flavor flavor) { return traits_of(flavor).game.value_or(Game::retail); }

std::span<const CuratedGithubAddon> curated_addons(Flavor flavor) { return curated_addons(game_of(flavor)); }

// One shared number is enough: with the ids 5 and 12, a row whose numbers are 12 and 40 belongs.
// An empty list admits every row.
bool in_category(const CuratedGithubAddon& addon, const std::vector<std::uint32_t>& ids) {
    return ids.empty() || std::ranges::any_of(ids, [&](std::uint32_t id) {
        return id == addon.wowi_category_id || id == addon.curseforge_category_id;
    });
}

// The query must already be in lower case, because only the row's texts are lowered here.
bool mentions(const CuratedGithubAddon& addon, std::string_view loweredQuery) {
    const std::string_view texts[] = {addon.name, addon.repo, addon.folder, addon.author, addon.description};
    std::string haystack;
    for (const auto text : texts) haystack += ascii_lower(text) + ' ';
    haystack.pop_back();

    // An empty key would be found in every name, so it must not count.
    const auto key = addon_name_key(loweredQuery);
    if (contains(haystack, loweredQuery) || (!key.empty() && contains(addon_name_key(addon.name), key)))
        return true;
    // The words may be in any order and in different texts: "timer boss" finds a row with boss in
    // its name and timer in its description.
    const auto wanted = split_words(loweredQuery);
    return std::ranges::all_of(wanted, [&](auto word) { return contains(haystack, word); });
}

// The table has no version or file, so those fields stay unset, and hasBuild keeps its default of
// yes.
AddonSearchResult curated_search_result(const CuratedGithubAddon& addon) {
    AddonSearchResult hit;
    hit.provider = Provider::git_hub;
    hit.externalId = addon.repo;
    hit.name = addon.name;
    hit.author = addon.author;
    hit.summary = addon.description;
    hit.websiteUrl = github_page(addon.repo);
    hit.sourceUrl = hit.websiteUrl;
    hit.categories = {std::string(addon.category)};
    return hit;
}

std::optional<CuratedWords> words_of(const std::function<bool(const CuratedGithubAddon&)>& isWanted) {
    // Those that are made for no game any more are still installed.
    static const auto addons = [] {
        std::vector<CuratedGithubAddon> all;
        read_table(
            "github-addons.tsv", [&](const TableLine& line) { all.push_back(read_curated_addon(line)); });
        return all;
    }();
    const auto found = std::ranges::find_if(addons, isWanted);
    if (found == addons.end()) return std::nullopt;
    return {{found->name, found->description}};
}

}  // namespace

std::vector<AddonSearchResult> curated_github_search(const AddonSearch& search) {
    const std::string lowered = ascii_lower(trim(search.query));
    std::vector<AddonSearchResult> hits;
    for (const auto& addon : curated_addons(search.flavor)) {
        if (in_category(addon, search.categoryIds) && mentions(addon, lowered))
            hits.push_back(curated_search_result(addon));
    }
    return hits;
}

// Returns the argument itself if nothing moved, so the result must not outlive the caller's text.
std::string_view present_repository(std::string_view repository) {
    struct {
        std::string_view former, present;
    } constexpr moved[] = {{"DeadlyBossMods/DBM-Retail", "DeadlyBossMods/DeadlyBossMods"},
        {"sylvanaar/prat-3-0", "Legacy-of-Sylvanaar/prat-3-0"}};
    for (const auto& [former, present] : moved) {
        if (equal_ignoring_case(former, repository)) return present;
    }
    return repository;
}

std::optional<CuratedWords> curated_words(std::string_view repository) {
    // Must come before the comparison, so that DeadlyBossMods/DBM-Retail is looked up as
    // DeadlyBossMods/DeadlyBossMods.
    repository = present_repository(repository);
    return words_of([&](const auto& addon) { return equal_ignoring_case(addon.repo, repository); });
}

std::optional<CuratedWords> curated_words_of_folder(std::string_view folder) {
    const auto key = addon_name_key(folder);
    if (key.empty()) return std::nullopt;
    return words_of([&](const auto& addon) {
        // Every repository in the table needs a slash: without one, find gives npos and substr
        // throws.
        const auto repository = addon.repo.substr(addon.repo.find('/'));
        const std::string_view names[] = {addon.folder, repository, addon.name};
        return std::ranges::find(names, key, addon_name_key) != std::end(names);
    });
}

// A repository that is nowhere in the table gives false: only a listed one can be for other games.
// Former names are not translated here.
bool is_for_other_games(std::string_view repository, Flavor flavor) {
    const auto isIt = [&](const auto& addon) { return equal_ignoring_case(addon.repo, repository); };
    return words_of(isIt) && std::ranges::none_of(curated_addons(flavor), isIt);
}

std::optional<std::string> curated_github_entry(std::string_view addonName, Flavor flavor) {
    const auto key = addon_name_key(addonName);
    if (key.empty()) return std::nullopt;
    for (const auto& addon : curated_addons(flavor)) {
        const auto name = addon_name_key(addon.name);
        const auto repository = addon_name_key(addon.repo.substr(addon.repo.find('/')));
        // Many modules of these add-ons have longer titles that begin with this.
        const bool module = (contains(key, "deadlybossmods") && contains(name, "deadlybossmods")) ||
                            (key.starts_with("mythicdung") && name.starts_with("mythicdung"));
        // For the key deadlybossmodsraids and the name key deadlybossmods, both equalities fail
        // but module is true. Such a row wins even if a later one has the exact name.
        if (key == name || key == repository || module) return std::string(addon.repo);
    }
    return std::nullopt;
}

bool is_curated_github_addon(std::string_view addonName, Flavor flavor) {
    // The suffix is taken off both titles before they are compared, but the repository is compared
    // by its full key.
    const auto key = strip_flavor_suffix(addonName);
    return std::ranges::any_of(curated_addons(flavor), [&](const CuratedGithubAddon& addon) {
        return key == strip_flavor_suffix(addon.name) ||
               key == addon_name_key(addon.repo.substr(addon.repo.find('/')));
    });
}

}  // namespace tallowick
