/*
 * Turns the hits of several catalogues into one list. rank_search_matches first lets
 * fold_duplicates join hits for the same add-on, then has ranked work out the values for each
 * remaining hit, drops those without a match if there are enough others, and sorts. Folding must
 * come first, because it can change the download count, date and summary that the later steps
 * read. The functions share no state: hits are moved from step to step, and `closed` is passed
 * along because it affects both joining and sorting.
 */
#include "ranking.h"

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <set>
#include <tuple>

#include "addon_names.h"
#include "catalogue.h"
#include "curated_addons.h"
#include "github.h"
#include "letters.h"
#include "text.h"

namespace tallowick {
namespace {

// One more than the weakest level of a match, so noMatch - 1 covers all matches. A new level in
// search_match_level must stay below it.
constexpr int noMatch = 7;

using Tokens = std::vector<std::string>;

// If several catalogues have an add-on, the result with the lowest value is shown. Results that cannot be
// installed come last. Those that may only be for other games come after those that are made for the
// player's.
int source_priority(const AddonSearchResult& hit, std::optional<Provider> closed) {
    // The parts are added up. WoWInterface has rank 2, so a hit that is only perhaps for the game
    // gets 2 + 2 = 4, and 14 if that catalogue is closed.
    constexpr int unlisted = 2, doubtful = 2, useless = 10, foreign = 20;
    // May be null; such a provider gets 4 in place of a rank.
    const auto* catalogue = catalogue_of(hit.provider);
    const bool isUnlisted = hit.provider == Provider::git_hub && !curated_words(hit.externalId);
    return (catalogue ? catalogue->rank : 4) + (isUnlisted ? unlisted : 0) +
           (hit.provider == closed ? useless : 0) +
           (hit.hasBuild == BuildForGame::no       ? foreign
               : hit.hasBuild == BuildForGame::yes ? 0
                                                   : doubtful);
}

// Anybody can give a repository the name of a well-known add-on. It only counts as the same one if the
// catalogue's result names it.
bool is_unlisted_github_duplicate(const AddonSearchResult& repository, const AddonSearchResult& other) {
    if (repository.provider != Provider::git_hub || curated_words(repository.externalId)) return false;
    if (other.provider == Provider::git_hub || other.provider == Provider::local) return false;
    const auto source = parse_github_repo_url(other.sourceUrl.value_or(""));
    // A result that names no repository says nothing in favour of this one, so that also counts as
    // unlisted.
    return !source || !equal_ignoring_case(*source, repository.externalId);
}

// wowinterface_addon writes such a summary, which only repeats the version. Its wording must keep
// this beginning, or the text would no longer give way to a real summary.
bool is_placeholder(std::string_view summary) {
    return summary.empty() || summary.starts_with("WoWInterface addon");
}

// The winner keeps what it has; the loser only fills gaps. Of the two download counts the higher
// one is kept, not the sum.
void merge_duplicate_result(AddonSearchResult& winner, AddonSearchResult loser) {
    // A gap is a value equal to a newly constructed one. An optional that holds an empty text is
    // therefore not a gap.
    const auto take = [](auto& own, auto& other) {
        if (own == std::remove_reference_t<decltype(own)>()) own = std::move(other);
    };
    winner.downloadCount = std::max(winner.downloadCount, loser.downloadCount);
    take(winner.thumbnailUrl, loser.thumbnailUrl);
    take(winner.websiteUrl, loser.websiteUrl);
    take(winner.sourceUrl, loser.sourceUrl);
    take(winner.lastUpdated, loser.lastUpdated);
    take(winner.categories, loser.categories);
    take(winner.folders, loser.folders);
    if (winner.screenshots.empty()) winner.screenshots = std::move(loser.screenshots);
    if (is_placeholder(winner.summary) && !is_placeholder(loser.summary)) winner.summary = loser.summary;
}

// Whether a new result replaces an earlier one for the same add-on. The catalogue from which the player has
// it is preferred, unless only the other one can install it now.
bool wins_over(
    const AddonSearchResult& hit, const AddonSearchResult& stored, std::optional<Provider> closed) {
    const auto isUsable = [&](const AddonSearchResult& result) {
        return result.provider != closed && result.hasBuild != BuildForGame::no;
    };
    // Each test only decides if the ones before it are equal. If even the downloads are equal, the
    // result is false and the earlier hit stays.
    if (isUsable(hit) != isUsable(stored)) return isUsable(hit);
    if (hit.installed != stored.installed) return hit.installed;
    const int priority = source_priority(hit, closed), storedPriority = source_priority(stored, closed);
    if (priority != storedPriority) return priority < storedPriority;
    return hit.downloadCount > stored.downloadCount;
}

// A result with the values by which the same add-on is recognised in other catalogues.
struct FoldedHit {
    AddonSearchResult hit;
    // Keys for comparison, not for display. The repository is empty if none is known.
    std::string title, baseTitle, repository;
    // The catalogues of all hits joined so far, not only of the one that is shown.
    std::set<Provider> catalogues;
};

// For a hit from GitHub the identifier is itself the repository; for others it is taken from the
// source address, if there is one.
FoldedHit identified(AddonSearchResult hit) {
    const auto source = parse_github_repo_url(
        hit.provider == Provider::git_hub ? hit.externalId : hit.sourceUrl.value_or(""));
    auto title = addon_name_key(hit.name), baseTitle = strip_flavor_suffix(hit.name);
    // Without this, all names that leave no key would be equal and be joined.
    if (baseTitle.empty()) title = baseTitle = hit.name;
    // Copied now, because the list below is evaluated from left to right and moves the hit away
    // first.
    const auto provider = hit.provider;
    return {std::move(hit),
        std::move(title),
        std::move(baseTitle),
        source ? ascii_lower(present_repository(*source)) : "",
        {provider}};
}

// 0 if these are different add-ons. Two projects of one catalogue always are: "BigWigs Classic" has other
// bosses than "BigWigs Bossmods". Repositories with the same name are mostly copies, so one is enough.
int likeness(const FoldedHit& one, const FoldedHit& other) {
    // The order of the arguments matters: `one` is the stored hit with all its catalogues, `other`
    // a new one with a single provider. A higher number is stronger evidence: 3 for the same
    // title, 2 for the same repository, 1 if only the base titles agree.
    const auto provider = other.hit.provider;
    if (provider != Provider::git_hub && one.catalogues.contains(provider)) return 0;
    if (one.title == other.title) return 3;
    if (!one.repository.empty() && one.repository == other.repository) return 2;
    return one.baseTitle == other.baseTitle ? 1 : 0;
}

void fold_duplicate(FoldedHit& stored, FoldedHit other, std::optional<Provider> closed) {
    if (is_unlisted_github_duplicate(other.hit, stored.hit)) return;
    // Here the earlier hit is the doubtful repository. It is replaced as a whole and nothing of it
    // is merged, since its values may belong to a different project.
    const bool replaces = is_unlisted_github_duplicate(stored.hit, other.hit);
    // From here on `stored` is the winner and `other` the loser, whichever came first.
    if (replaces || wins_over(other.hit, stored.hit, closed)) std::swap(stored, other);
    if (replaces) return;
    // Lets later hits be recognised by a repository that only the loser named.
    if (stored.repository.empty()) stored.repository = other.repository;
    stored.catalogues.merge(other.catalogues);
    merge_duplicate_result(stored.hit, std::move(other.hit));
}

// Compares each hit with those kept so far. A joined hit stays at the place of the first one. Hits
// already kept are not compared with each other again, so the order of the input can matter.
std::vector<AddonSearchResult> fold_duplicates(
    std::vector<AddonSearchResult> hits, std::optional<Provider> closed) {
    std::vector<FoldedHit> folded;
    for (auto& hit : hits) {
        auto other = identified(std::move(hit));
        const auto same = std::ranges::max_element(
            folded, {}, [&](const FoldedHit& stored) { return likeness(stored, other); });
        // The first test must come first: for an empty list there is no element to look at.
        if (same == folded.end() || likeness(*same, other) == 0) {
            folded.push_back(std::move(other));
        } else {
            fold_duplicate(*same, std::move(other), closed);
        }
    }
    std::vector<AddonSearchResult> results;
    for (auto& one : folded) results.push_back(std::move(one.hit));
    return results;
}

// Short names that people use for an add-on: notes in brackets, such as "(DBM)", and its initials.
Tokens aliases_of(std::string_view title, const Tokens& baseTokens) {
    // In brackets these name a game, not the add-on, so a search for "classic" must not count as
    // the exact name of every add-on marked "(Classic)".
    constexpr std::string_view flavors[] = {
        "era", "mop", "tbc", "beta", "wotlk", "retail", "classic", "forever"};
    Tokens aliases;
    for (auto at = title.find_first_of("(["); at != title.npos; at = title.find_first_of("([", at + 1)) {
        const auto end = title.find(title[at] == '(' ? ')' : ']', at);
        // A bracket that is never closed is skipped, and the search goes on behind it.
        if (end == title.npos) continue;
        auto tag = addon_name_key(title.substr(at, end - at));
        const bool flavor = std::find(std::begin(flavors), std::end(flavors), tag) != std::end(flavors);
        if (tag.size() >= 2 && tag.size() <= 8 && !flavor) aliases.push_back(std::move(tag));
        at = end;
    }
    // "Deadly Boss Mods" gives "dbm". With fewer than three words the initials would be too short
    // to tell add-ons apart.
    if (baseTokens.size() >= 3 && baseTokens.size() <= 6) {
        std::string initials;
        for (const auto& token : baseTokens) initials += token.front();
        aliases.push_back(std::move(initials));
    }
    return aliases;
}

// The test gets the add-on's token first and the searched word second. No words at all must give
// false, because all_of would be true for them.
template <class Test>
bool each_in_some(const Tokens& wanted, const Tokens& tokens, Test test) {
    return !wanted.empty() && std::ranges::all_of(wanted, [&](const auto& word) {
        return std::ranges::any_of(tokens, [&](const auto& token) { return test(token, word); });
    });
}

// Also true for an empty text, so callers must rule that out if it matters.
bool only_digits(std::string_view text) { return text.find_first_not_of("0123456789") == text.npos; }

// The time in a catalogue's text: "ms:" and milliseconds, or a date with or without a time of day.
std::optional<std::int64_t> milliseconds_of(const std::string& text) {
    if (text.starts_with("ms:")) {
        // At least one and at most 15 digits, which always fit into the result of stoll.
        if (text.size() < 4 || text.size() > 18 || !only_digits(text.substr(3))) return std::nullopt;
        return std::stoll(text.substr(3));
    }
    int year = 0, month = 0, day = 0, hour = 0, minute = 0, second = 0;
    // The separator is read but not counted, so a date alone gives 3 and the time stays at
    // midnight.
    const int read = std::sscanf(
        text.c_str(), "%4d-%2d-%2d%*1[T ]%2d:%2d:%2d", &year, &month, &day, &hour, &minute, &second);
    const std::chrono::year_month_day date{
        std::chrono::year(year), std::chrono::month(month), std::chrono::day(day)};
    // Also rejects days that do not exist, such as 30 February.
    if (read < 3 || !date.ok()) return std::nullopt;
    const auto days = std::chrono::sys_days(date).time_since_epoch().count();
    // For 1970-01-02 01:00:00 there is 1 day, so 25 hours, 90000 seconds and 90000000
    // milliseconds.
    return (((days * 24LL + hour) * 60 + minute) * 60 + second) * 1000;
}

// A search result with all values that decide its place.
struct RankedHit {
    AddonSearchResult hit;
    int level;
    int dating;  // 0 for a time that can be read, 1 for any other text, 2 for none
    // 0 if there is no readable time; `dating` keeps that apart from a real 0.
    std::int64_t updated;
    int priority;
    std::string name;
};

// Works everything out once, before the hit is moved, so that sorting need not match the text
// again at each comparison.
RankedHit ranked(AddonSearchResult hit, std::string_view query, std::optional<Provider> closed) {
    const auto updated = hit.lastUpdated ? milliseconds_of(*hit.lastUpdated) : std::nullopt;
    const int dating = updated ? 0 : hit.lastUpdated ? 1 : 2;
    const int level = search_match_level(hit, query), priority = source_priority(hit, closed);
    auto name = folded(hit.name);
    return {std::move(hit), level, dating, updated.value_or(0), priority, std::move(name)};
}

// The level comes first in both orders, so a newer but worse match never passes a better one.
// Inverting the bits of a count or negating a time makes the higher value the smaller one, as the
// tuples compare upwards.
bool compare_search_hits(const RankedHit& one, const RankedHit& other, std::uint32_t sortField) {
    // The highest number comes first.
    const auto downloads = [](const RankedHit& ranked) { return ~ranked.hit.downloadCount; };
    if (sortField == recently_updated) {
        return std::tuple(one.level, one.dating, -one.updated, downloads(one)) <
               std::tuple(other.level, other.dating, -other.updated, downloads(other));
    }
    return std::tuple(one.level, downloads(one), one.priority, std::string_view(one.name)) <
           std::tuple(other.level, downloads(other), other.priority, std::string_view(other.name));
}

}  // namespace

// The tests go from strict to loose and the first that holds decides, so their order is part of
// the result. Each text is compared in two forms, folded and as a key.
int search_match_level(const AddonSearchResult& hit, std::string_view query) {
    auto wanted = folded(trim(query));
    if (auto slug = parse_curseforge_slug_input(wanted)) wanted = *std::move(slug);
    // Without a search text everything matches equally, and the other sort values decide.
    if (wanted.empty()) return 0;
    const auto key = addon_name_key(wanted);
    const auto tokens = search_tokens(wanted);

    const auto title = folded(trim(hit.name)), titleKey = addon_name_key(title);
    const auto base = folded(normalize_addon_title(hit.name)), baseKey = addon_name_key(base);
    const auto baseTokens = search_tokens(base);
    const auto aliases = aliases_of(hit.name, baseTokens);
    const bool known = std::ranges::find(aliases, key) != aliases.end();
    const auto begins = [](std::string_view token, std::string_view word) { return token.starts_with(word); };
    // An empty key would be contained in any text, so it must not match.
    const auto in_key = [&](std::string_view other) { return !key.empty() && contains(other, key); };

    if (title == wanted || base == wanted) return 0;
    if (!key.empty() && (titleKey == key || baseKey == key || known)) return 0;

    const bool first = !key.empty() && baseKey.starts_with(key);
    // For "atlas", "Atlas2" gets 1, but "AtlasLoot" written as one word gets 2. An empty rest
    // cannot occur, as equal keys have already returned.
    if (first && only_digits(std::string_view(baseKey).substr(key.size()))) return 1;
    // The comparison of sizes keeps std::equal from reading past the end of the shorter list.
    if (!tokens.empty() && baseTokens.size() >= tokens.size() &&
        std::equal(tokens.begin(), tokens.end(), baseTokens.begin())) {
        return 1;
    }
    if (first || base.starts_with(wanted) || each_in_some(tokens, baseTokens, begins)) return 2;
    if (contains(base, wanted) || in_key(baseKey)) return 3;
    // What is only found in the full title stands in a part that normalizing changed or removed,
    // so it counts less.
    if (contains(title, wanted) || in_key(titleKey)) return 4;
    if (each_in_some(tokens, search_tokens(title), contains)) return 4;

    const auto author = folded(hit.author), summary = folded(hit.summary);
    // A part of an author's name needs a key of at least three characters, since shorter ones
    // occur in too many names.
    if (author == wanted || (key.size() >= 3 && contains(author, wanted))) return 5;
    // The summary is passed as one single token, so each word may be anywhere in it.
    if (contains(summary, wanted) || each_in_some(tokens, {summary}, contains)) return 6;
    return noMatch;
}

std::vector<AddonSearchResult> rank_search_matches(std::vector<AddonSearchResult> hits,
    std::string_view query, std::uint32_t sortField, std::optional<Provider> closed) {
    std::vector<RankedHit> all;
    for (auto& hit : fold_duplicates(std::move(hits), closed))
        all.push_back(ranked(std::move(hit), query, closed));

    const auto up_to = [&](int level) {
        return std::ranges::count_if(all, [&](const auto& ranked) { return ranked.level <= level; });
    };
    // One hit at level 0 or 1, or three matches of any level, are enough. With fewer, the others
    // stay and are sorted to the end.
    if (up_to(1) >= 1 || up_to(noMatch - 1) >= 3) {
        std::erase_if(all, [](const auto& ranked) { return ranked.level == noMatch; });
    }
    // Hits with equal values keep the order of fold_duplicates.
    std::ranges::stable_sort(
        all, [&](const auto& one, const auto& other) { return compare_search_hits(one, other, sortField); });

    std::vector<AddonSearchResult> sorted;
    for (auto& ranked : all) sorted.push_back(std::move(ranked.hit));
    return sorted;
}

}  // namespace tallowick
