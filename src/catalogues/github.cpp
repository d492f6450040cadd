/*
 * Finds add-ons that are published as GitHub releases and offers them to the program as a
 * catalogue. Details, changelogs, update checks and downloads go through github_release_asset,
 * which gets a release from GithubAnswers and chooses its archive by the packager's manifest, or
 * else by the file names. GithubAnswers keeps answers by repository and tag in memory and in a
 * file, guarded by a lock, so that fewer requests are made. A search goes another way: the curated
 * list comes first, and GitHub's own search is added if that list gives too little.
 */
#include "github.h"

#include <algorithm>

#include "catalogue.h"
#include "catalogue_answer.h"
#include "clock.h"
#include "curated_addons.h"
#include "services.h"
#include "text.h"

namespace tallowick {
namespace {

// Data about a release's archives. The packager, which most authors use, adds them to the release.
struct PackagerMetadata {
    std::string flavor;
    std::optional<std::uint32_t> interface;

    // The flavor's name alone is not enough: an interface number that the game refuses rules the
    // archive out. A missing number is passed on as an empty text.
    bool is_for(Flavor game, std::string_view gameName) const {
        const auto number = interface ? std::to_string(*interface) : "";
        return equal_ignoring_case(flavor, gameName) && !flavor_refuses_interface(game, number);
    }
};

constexpr auto describe(Type<PackagerMetadata>) {
    return record(field<&PackagerMetadata::flavor>, field<&PackagerMetadata::interface>);
}

struct PackagerReleaseEntry {
    std::string filename;
    bool nolib = false;  // does not contain the libraries that other add-ons may also have
    std::vector<PackagerMetadata> metadata;
};

constexpr auto describe(Type<PackagerReleaseEntry>) {
    return record(field<&PackagerReleaseEntry::filename>,
        field<&PackagerReleaseEntry::nolib>(mayBeNull),
        field<&PackagerReleaseEntry::metadata>(mayBeNull));
}

struct PackagerReleaseJson {
    std::vector<PackagerReleaseEntry> releases;
};

constexpr auto describe(Type<PackagerReleaseJson>) {
    return record(field<&PackagerReleaseJson::releases>(or_default));
}

// find_asset compares names exactly, so an asset with another spelling does not count as the
// manifest.
constexpr std::string_view manifestName = "release.json";

// In seconds.
constexpr std::uint64_t answerLifetime = 3600, lifetimeWhileRefused = 24 * 3600;

// `path` is joined directly to the service's address, so it must begin with a slash.
HttpRequest github_request(const std::string& path, const std::string& userAgent) {
    return catalogue_request(service_address(Service::github_api) + path,
        {{"User-Agent", userAgent}, {"Accept", "application/vnd.github+json"}});
}

// The pointer leads into `release.assets`, so it is valid only while that release exists
// unchanged.
const GhAsset* find_asset(const GhRelease& release, std::string_view name) {
    const auto named = [&](const GhAsset& asset) { return asset.name == name; };
    const auto found = std::ranges::find_if(release.assets, named);
    return found == release.assets.end() ? nullptr : &*found;
}

// The release's list of archives as it was sent; empty if there is none.
std::string fetch_manifest(HttpClient& http, const GhRelease& release) {
    const auto* asset = find_asset(release, manifestName);
    if (asset == nullptr) return {};
    try {
        return http.send(catalogue_request(asset->browser_download_url, {{"User-Agent", "Tallowick/0.1"}}))
            .body;
    } catch (const HttpFailure&) {
        // A manifest that could not be fetched is treated like one that does not exist. The choice
        // then falls back on the names of the archives.
        return {};
    }
}

// The first element that passes the test. Archives with libraries are preferred.
template <class List, class Nolib, class Test>
auto first_with_libraries(const List& list, Nolib nolib, Test test) {
    // The list is searched twice: first for an element that passes and has libraries, then for any
    // that passes. If A without libraries stands before B with them and both pass, B is chosen; if
    // only A passes, A is. The result is the list's end if nothing passes.
    const auto whole = [&](const auto& element) { return test(element) && !nolib(element); };
    const auto found = std::ranges::find_if(list, whole);
    return found != list.end() ? found : std::ranges::find_if(list, test);
}

// All archives. Those without libraries come last.
std::vector<std::string> archives_by_name(const GhRelease& release) {
    std::vector<std::string> archives, nolib;
    for (const auto& [name, address] : release.assets) {
        const auto lowered = ascii_lower(name);
        // The lowered name is only for the tests, so "Addon.ZIP" counts as well, and
        // "Addon-nolib.zip" goes to the second list. The address is kept as it was sent.
        if (lowered.ends_with(".zip")) (contains(lowered, "nolib") ? nolib : archives).push_back(address);
    }
    archives.insert(archives.end(), nolib.begin(), nolib.end());
    return archives;
}

// The archive for the flavor, as the list says. Returns nothing if the list names none at all. Throws a
// Failure if it only has archives for other flavors.
std::optional<std::string> choose_by_manifest(
    const PackagerReleaseJson& manifest, const std::string& repository, Flavor flavor) {
    const auto& entries = manifest.releases;
    const auto nolib = [](const PackagerReleaseEntry& entry) { return entry.nolib; };
    const auto hasMetadata = [](const PackagerReleaseEntry& entry) { return !entry.metadata.empty(); };
    // Without any metadata the manifest cannot tell flavors apart, so its first archive is taken,
    // if possible one with libraries. An empty manifest also comes here and gives nothing.
    if (std::ranges::none_of(entries, hasMetadata)) {
        const auto any = first_with_libraries(entries, nolib, [](const auto&) { return true; });
        return any == entries.end() ? std::nullopt : std::optional(any->filename);
    }
    // The order of the flavor's names decides before the order of the archives: an archive for the
    // first name wins even if one for the second name is listed earlier.
    for (const auto keyword : traits_of(flavor).packagerNames) {
        const auto found = first_with_libraries(entries, nolib, [&](const PackagerReleaseEntry& entry) {
            return std::ranges::any_of(entry.metadata,
                [&](const PackagerMetadata& metadata) { return metadata.is_for(flavor, keyword); });
        });
        if (found != entries.end()) return found->filename;
    }
    const std::string label(traits_of(flavor).label);
    // Here the manifest does describe its archives, and none is for this flavor. Going on by file
    // name could pick a build for another game. The failure has the full sentence for the player,
    // and the notice is what newest_on_github passes on.
    throw NoGithubRelease(
        Failure("'" + repository + "' does not include a build for " + label + " in its latest release.",
            Failure::Kind::missing),
        no_build_notice(flavor));
}

struct GhRepoOwner {
    std::string login;
    std::optional<std::string> avatar_url;
};

constexpr auto describe(Type<GhRepoOwner>) {
    return record(field<&GhRepoOwner::login>, field<&GhRepoOwner::avatar_url>);
}

struct GhRepoItem {
    std::string full_name;
    std::string name;
    std::optional<std::string> description;
    std::string html_url;
    std::uint64_t stargazers_count = 0;
    std::optional<std::string> pushed_at;
    GhRepoOwner owner;
};

constexpr auto describe(Type<GhRepoItem>) {
    return record(field<&GhRepoItem::full_name>,
        field<&GhRepoItem::name>,
        field<&GhRepoItem::description>,
        field<&GhRepoItem::html_url>,
        field<&GhRepoItem::stargazers_count>(or_default),
        field<&GhRepoItem::pushed_at>,
        field<&GhRepoItem::owner>);
}

struct GhRepoSearchResponse {
    std::vector<GhRepoItem> items;
};

constexpr auto describe(Type<GhRepoSearchResponse>) {
    return record(field<&GhRepoSearchResponse::items>(or_default));
}

AddonSearchResult repository_search_result(GhRepoItem item) {
    AddonSearchResult hit;
    hit.provider = Provider::git_hub;
    // The full name has the form "owner/name". It serves as the identifier with which the release
    // is requested later.
    hit.externalId = std::move(item.full_name);
    hit.name = std::move(item.name);
    hit.author = std::move(item.owner.login);
    hit.summary = item.description.value_or("GitHub World of Warcraft addon repository");
    // GitHub has no count of downloads, so the number of stars is used.
    hit.downloadCount = item.stargazers_count;
    hit.thumbnailUrl = std::move(item.owner.avatar_url);
    // The address is copied here and moved only on the next line. In the other order, the website
    // would be empty.
    hit.websiteUrl = item.html_url;
    hit.sourceUrl = std::move(item.html_url);
    hit.categories = {"GitHub"};
    hit.lastUpdated = std::move(item.pushed_at);
    return hit;
}

std::string no_release(const std::string& repository) {
    return "No published releases found on GitHub for '" + repository + "'.";
}

// GitHub also refuses programs that ask too fast. Then some of the hour's requests are left, and waiting for
// a minute is enough.
Failure rate_limit_reached(const HttpResponse& refusal) {
    const auto number = [&](const char* header) {
        return parse_whole<std::uint32_t>(refusal.header(header).value_or(""));
    };
    const std::int64_t now = unix_time_secs();
    // If the header is missing, there is no number to equal zero, so the hour does not count as
    // spent.
    const bool isHourSpent = number("X-RateLimit-Remaining") == 0u;
    // The header gives a moment in Unix seconds, so subtracting the present time leaves the
    // seconds to wait. If it is missing or already past, the result is zero or less and the
    // message says "a minute".
    const std::int64_t reset = isHourSpent ? number("X-RateLimit-Reset").value_or(0) - now : 0;
    // A wait that GitHub names itself goes before the one worked out from the reset time.
    const std::int64_t wait = number("Retry-After").value_or(reset);
    // Rounds up to whole minutes and stops at an hour: 61 seconds give (61 + 59) / 60 = 2 minutes,
    // 30 seconds give 1, and 7200 seconds give 60.
    const auto minutes = std::min<std::int64_t>((wait + 59) / 60, 60);
    return Failure("GitHub rate limit reached. Please wait " +
                   (minutes > 1 ? std::to_string(minutes) + " minutes" : "a minute") + " and try again.");
}

GithubAnswer fetch_answer(HttpClient& http, const std::string& repository, const std::string& tag) {
    const ServiceWording sentences = {
        .unreachable = "Could not reach GitHub right now.",
        .refused = no_release(repository),
        .invalid = "Received an invalid release response from GitHub.",
    };
    GithubAnswer answer{fetch_release(http, repository, tag, sentences, "Tallowick/0.1")};
    // The manifest is kept as text beside the release, so a kept answer can serve every flavor
    // without another request.
    if (answer.release) answer.manifest = fetch_manifest(http, *answer.release);
    return answer;
}

}  // namespace

std::optional<GhRelease> fetch_release(HttpClient& http, std::string_view repository, std::string_view tag,
    const ServiceWording& sentences, const std::string& userAgent) {
    const auto path = path_of_identifier(repository);
    // A name that cannot be made into a path counts as having no release, and no request is sent.
    if (!path) return std::nullopt;
    // An empty tag asks for the latest release. Other tags are encoded, since they may hold
    // characters such as a slash that mean something else in a path.
    const auto which = tag.empty() ? "latest" : "tags/" + percent_encode(tag);
    return read_answer<std::optional<GhRelease>>(sentences, [&] {
        auto response = http.send(github_request("/repos/" + *path + "/releases/" + which, userAgent));
        if (response.status == 403 || response.status == 429) throw rate_limit_reached(response);
        // A 404 is replaced by a successful answer with the JSON value null, which is read as an
        // empty optional. So "no release" is a result that GithubAnswers can keep, not a failure.
        return response.status == 404 ? HttpResponse{200, {}, "null"} : response;
    });
}

// Reads the file at the first use; a missing or unreadable file gives an empty list. This method
// does not lock, so its callers must hold `lock_` for as long as they use the reference.
GithubAnswers::ByRepository& GithubAnswers::answers() {
    if (!answers_)
        answers_ = try_read_json<ByRepository>(read_file(file_).value_or("")).value_or(ByRepository());
    return *answers_;
}

void GithubAnswers::change(const std::function<void(ByRepository&)>& change) {
    const std::lock_guard guard(lock_);
    // The callback runs while the lock is held, so it should do no more than change the list.
    change(answers());
    // Answers older than an hour stay, because get() may still need them when GitHub refuses.
    // After a day they are of no use there: one received at second 1000 is removed once the time
    // is past 87400.
    std::erase_if(answers(),
        [&](const auto& entry) { return entry.second.receivedAt + lifetimeWhileRefused < now_(); });
    replace_file(file_, write_json(answers()));  // if saving fails, the next session asks again
}

void GithubAnswers::forget(const std::string& repository) {
    const auto key = ascii_lower(present_repository(repository));
    // Answers for single tags are removed too. Thanks to the "@", forgetting "owner/addon" also
    // removes "owner/addon@v1" but not "owner/addon2".
    change([&](ByRepository& answers) {
        std::erase_if(answers,
            [&](const auto& entry) { return entry.first == key || entry.first.starts_with(key + "@"); });
    });
}

GithubAnswer GithubAnswers::get(HttpClient& http, const std::string& named, const std::string& tag) {
    const std::string repository(present_repository(named));
    // The repository is lowered but the tag is not: "Owner/Addon" with the tag "V1" gives
    // "owner/addon@V1". forget() builds the first part in the same way, and the two must stay
    // alike.
    const auto key = ascii_lower(repository) + (tag.empty() ? "" : "@" + tag);
    std::optional<GithubAnswer> kept;
    {
        // The answer is copied out so that the lock is free during the request. Two threads may
        // therefore ask for the same repository at once; the later answer then replaces the
        // earlier one.
        const std::lock_guard guard(lock_);
        const auto found = answers().find(key);
        if (found != answers().end()) kept = found->second;
    }
    // An answer that is 1800 seconds old is returned without a request. At 5000 seconds GitHub is
    // asked again, and the old answer is used only if that fails for a reason other than a missing
    // connection. At 90000 seconds it is no longer used at all.
    const auto holds = [&](std::uint64_t lifetime) { return kept && now_() - kept->receivedAt < lifetime; };
    if (holds(answerLifetime)) return *std::move(kept);
    try {
        auto answer = fetch_answer(http, repository, tag);
        answer.receivedAt = now_();
        // An answer without a release is kept as well, so a repository that has none is not asked
        // about each time.
        change([&](ByRepository& answers) { answers[key] = answer; });
        return answer;
    } catch (const Failure& failure) {
        // Without a connection, nobody knows what is new. The player must be told that.
        if (failure.kind != Failure::Kind::offline && holds(lifetimeWhileRefused)) return *std::move(kept);
        throw;
    }
}

GithubReleaseAsset github_release_asset(HttpClient& http, GithubAnswers& answers,
    const std::string& repository, Flavor flavor, const std::string& tag) {
    const auto answer = answers.get(http, repository, tag);
    // This type of exception lets newest_on_github show a notice instead of failing.
    if (!answer.release) throw NoGithubRelease(Failure(no_release(repository)), "No longer at GitHub");
    const auto& release = *answer.release;
    const auto manifest = try_read_json<PackagerReleaseJson>(answer.manifest);
    // An unreadable manifest is replaced by an empty one, for which nothing is chosen and nothing
    // is thrown.
    const auto named = choose_by_manifest(manifest.value_or(PackagerReleaseJson()), repository, flavor);
    // The manifest may name an archive that is not among the release's assets. The pointer is then
    // null, and all archives are offered as if there were no manifest.
    const auto* listed = named ? find_asset(release, *named) : nullptr;

    auto archives = listed ? std::vector{listed->browser_download_url} : archives_by_name(release);
    if (archives.empty()) {
        // Otherwise the kept answer would repeat this failure for up to an hour.
        answers.forget(repository);  // the files may still be uploading
        throw Failure("No downloadable addon .zip was found in the latest release of '" + repository + "'.");
    }

    return {repository, release.tag_name, std::move(archives), release.html_url, release.body.value_or("")};
}

std::string_view version_in_tag(std::string_view tag) {
    // Without a slash, rfind() gives npos, and npos + 1 wraps to 0, so the whole tag is kept.
    // "retail/1.4.2+7" becomes "1.4.2+7" here and "1.4.2" on the next line.
    const auto version = tag.substr(tag.rfind('/') + 1);
    // The search starts at the second character, so a plus sign at the very start does not leave
    // an empty version.
    return version.substr(0, version.find('+', 1));
}

CatalogueAddon github_addon(const GithubReleaseAsset& release) {
    CatalogueAddon addon;
    addon.provider = Provider::git_hub;
    addon.externalId = release.repo;
    // Other add-ons are identified by their repositories. Their descriptions come from the search or from
    // their own `.toc` files.
    const auto listed = curated_words(release.repo);
    addon.name = listed ? listed->name : release.repo.substr(release.repo.rfind('/') + 1);
    addon.author = release.repo.substr(0, release.repo.find('/'));
    if (listed) addon.summary = listed->description;
    addon.websiteUrl = release.release_url;
    addon.sourceUrl = github_page(release.repo);
    addon.latestVersion = version_in_tag(release.version);
    // The whole tag is kept here, unlike in latestVersion, because GitHub finds a release only by
    // its full tag.
    addon.latestFileId = release.version;
    addon.categories = {"GitHub"};
    return addon;
}

std::vector<AddonSearchResult> search_github_repositories(HttpClient& http, std::string_view query) {
    auto request = github_request("/search/repositories", "Tallowick/0.2");
    // The topic keeps out repositories that are not marked as being for the game. Only the 20 with
    // the most stars are requested.
    request.query = {
        {"q", std::string(trim(query)) + " topic:world-of-warcraft"}, {"sort", "stars"}, {"per_page", "20"}};
    const ServiceWording wording = {
        .unreachable = "GitHub search failed: {}",
        .refused = "GitHub search failed: {}",  // usually because of too many requests
        .invalid = "Failed parsing GitHub search response: {}",
    };
    std::vector<AddonSearchResult> hits;
    for (auto& item : read_answer<GhRepoSearchResponse>(wording, [&] { return http.send(request); }).items)
        hits.push_back(repository_search_result(std::move(item)));
    return hits;
}

std::optional<std::string> parse_github_repo_url(std::string_view text) {
    text = trim(text);
    while (text.ends_with('/')) text.remove_suffix(1);
    while (text.ends_with(".git")) text.remove_suffix(4);
    for (const std::string_view prefix : {"https://github.com/", "http://github.com/", "github.com/"}) {
        if (!text.starts_with(prefix)) continue;
        text.remove_prefix(prefix.size());
        break;
    }
    const auto pieces = split(text, '/');
    const auto is_name = [](std::string_view piece) {
        return !piece.empty() && std::ranges::all_of(piece, [](char c) {
            return is_ascii_letter_or_digit(c) || c == '-' || c == '.' || c == '_';
        });
    };
    // Exactly two parts are allowed, so a link to a page inside a repository, such as
    // "owner/addon/releases", gives nothing.
    if (pieces.size() != 2 || !is_name(pieces[0]) || !is_name(pieces[1])) return std::nullopt;
    return std::string(text);
}

std::string github_page(std::string_view repository) {
    return "https://github.com/" + std::string(repository);
}

namespace {

// The add-ons of the program's own list. If there are only a few, GitHub's search is used as well.
std::vector<AddonSearchResult> github_hits(Catalogues& catalogues, const AddonSearch& search) {
    // When all catalogues are searched, GitHub is asked only if the curated list has no hit. When
    // this one is searched alone, up to four curated hits still lead to a request.
    const std::size_t few = search.isForOneCatalogue ? 4 : 0;
    auto hits = curated_github_search(search);
    if (hits.size() > few || !search.categoryIds.empty() || trim(search.query).empty()) return hits;
    try {
        // The count is taken before anything is added, so new results are compared only with the
        // curated ones. It is a number and not an iterator because push_back() may move the
        // elements.
        const auto listed = hits.size();
        for (auto& hit : search_github_repositories(catalogues.http, search.query)) {
            const auto same = [&](const auto& other) {
                return equal_ignoring_case(other.externalId, hit.externalId);
            };
            if (std::any_of(hits.begin(), hits.begin() + listed, same)) continue;
            // A repository for other games is marked but stays in the results.
            if (is_for_other_games(hit.externalId, search.flavor)) hit.hasBuild = BuildForGame::no;
            hits.push_back(std::move(hit));
        }
    } catch (const Failure& failure) {
        // Here this is not `offline`: with a connection, the search has the results of the other catalogues.
        if (!search.isForOneCatalogue) throw Failure(failure.what());
    }
    // After a failed GitHub search, this is reached only if the catalogue was searched alone. The
    // curated hits are then still returned.
    return hits;
}

AddonDetails github_details(Catalogues& catalogues, const WowClient& client, const std::string& externalId) {
    const auto release = github_release_asset(catalogues.http, catalogues.github, externalId, client.flavor);
    AddonDetails details{github_addon(release)};
    details.description = details.summary;
    // latestVersion can be read without a test, since github_addon always sets it.
    details.files = only_file(release.version, *details.latestVersion, traits_of(client.flavor).label);
    return details;
}

std::string github_changelog(Catalogues& catalogues, const WowClient& client, const std::string& externalId,
    const std::optional<std::string>&) {
    return github_release_asset(catalogues.http, catalogues.github, externalId, client.flavor).notes;
}

NewestRelease newest_on_github(Catalogues& catalogues, Flavor flavor, const std::string& externalId) {
    try {
        const auto found =
            github_addon(github_release_asset(catalogues.http, catalogues.github, externalId, flavor));
        return {.version = *found.latestVersion, .name = found.name, .fileId = found.latestFileId};
    } catch (const NoGithubRelease& none) {
        // Only a missing release or build becomes a notice. Other failures, such as a lost
        // connection, go on to the caller.
        return {.notice = none.notice};
    }
}

DownloadableRelease release_on_github(
    Catalogues& catalogues, Flavor flavor, const std::string& externalId, const std::string& version) {
    // `version` is used as the tag, so it must be the full one and not the shortened text from
    // version_in_tag.
    const auto found = github_release_asset(catalogues.http, catalogues.github, externalId, flavor, version);
    const auto addon = github_addon(found);
    return {addon, externalId, found.archives, addon.summary};
}

}  // namespace

// The table through which the rest of the program reaches the functions above. There are no pages
// because the search only asks for one list, and `identifier` returns nothing whatever the `.toc`
// file says.
const Catalogue githubCatalogue = {
    .provider = Provider::git_hub,
    .name = "github",
    .rowPrefix = "github:",
    .rank = 3,
    .categories = {1, 9999},
    .hasPages = false,
    .search = github_hits,
    .details = github_details,
    .changelog = github_changelog,
    .identifier = [](const TocInfo&) { return std::optional<std::string>(); },
    .newest = newest_on_github,
    .release = release_on_github,
};

}  // namespace tallowick
