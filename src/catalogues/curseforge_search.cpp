/*
 * Turns a player's search into add-on results for one flavor. A plain text search by popularity
 * goes to a mirror with a short time limit; if nothing comes back, CurseForge is asked, with
 * parallel requests where several lists are needed. These lists are joined in order of priority,
 * because search_curseforge keeps only the first result with a given id and drops projects without
 * a file for the flavor. The search and is_offered both choose files with
 * pick_file_index_for_flavor, so they agree on what a channel offers.
 */
#include "curseforge_search.h"

#include <algorithm>
#include <functional>
#include <future>
#include <limits>
#include <set>

#include "addon_names.h"
#include "curseforge_mirror.h"
#include "failure.h"
#include "flavors.h"
#include "text.h"
#include "version.h"

namespace tallowick {
namespace {

constexpr std::uint32_t pageSize = 50;
constexpr std::uint32_t featuredPageSize = 25;
constexpr std::chrono::milliseconds mirrorTimeLimit{2500};
constexpr std::size_t categoriesShown = 3;

// The version type of a game also has the files for its old versions.
bool suits(const CfFileIndex& file, std::uint32_t versionType, Flavor flavor) {
    const bool isOfType =
        file.gameVersionTypeId == versionType && !flavor_refuses_version(flavor, file.gameVersion);
    // A file of another version type still counts if the flavor accepts its game version. For
    // Flavor::unknown this second way is closed, and only the version type can let a file in.
    return isOfType || (flavor != Flavor::unknown && flavor_accepts_version(flavor, file.gameVersion));
}

// Returns nothing if the project has no file for the flavor.
std::optional<AddonSearchResult> curseforge_search_result(
    CfMod mod, std::uint32_t versionType, Flavor flavor, ReleaseChannel channel) {
    // `file` points into the list in `mod`. It stays valid below because curseforge_addon moves
    // the texts out but leaves that list alone, and versions_of gets a copy of it.
    const auto* file = pick_file_index_for_flavor(mod.latestFilesIndexes, versionType, flavor, channel);
    if (file == nullptr) return std::nullopt;
    AddonSearchResult hit{curseforge_addon(mod, file)};
    // Without the test, resize() would fill up a shorter list with empty names.
    if (hit.categories.size() > categoriesShown) hit.categories.resize(categoriesShown);
    hit.gameVersions = versions_of(mod.latestFilesIndexes, versionType, flavor, versionsShown);
    return hit;
}

// CurseForge sends download counts as numbers with a decimal point.
std::uint64_t whole_count(double count) {
    // Written as a negation so that NaN gives 0 too, since each comparison with NaN is false. 0.5
    // also gives 0, and 12.0 gives 12.
    if (!(count >= 1)) return 0;
    // Converting a double that does not fit is undefined in C++, so 2^64 and above become the
    // largest number instead.
    return count < 0x1p64 ? static_cast<std::uint64_t>(count) : std::numeric_limits<std::uint64_t>::max();
}

AddonSearchResult mirror_search_result(CfCompatMod mod, Flavor flavor) {
    AddonSearchResult hit;
    hit.externalId = std::to_string(mod.id);
    hit.name = std::move(mod.name);
    if (!mod.authors.empty()) hit.author = std::move(mod.authors.front().name);
    hit.summary = std::move(mod.summary);
    // A negative count would wrap around to a huge number in the cast: -1 would become
    // 18446744073709551615.
    hit.downloadCount = static_cast<std::uint64_t>(std::max<std::int64_t>(mod.downloadCount, 0));
    if (mod.logo) hit.thumbnailUrl = std::move(mod.logo->thumbnailUrl);
    if (mod.links) hit.websiteUrl = std::move(mod.links->websiteUrl);
    for (auto& category : mod.categories) hit.categories.push_back(std::move(category.name));
    hit.lastUpdated = std::move(mod.dateModified);
    // The mirror's files are changed into CurseForge's type so that versions_of can sort them. It
    // reads only these two fields, so the others can keep their defaults.
    std::vector<CfFileIndex> files;
    for (auto& file : mod.latestFilesIndexes)
        files.push_back(
            {.gameVersion = std::move(file.gameVersion), .gameVersionTypeId = file.gameVersionTypeId});
    const auto versionType = traits_of(flavor).curseforge.builtInTypeId;
    hit.gameVersions = versions_of(std::move(files), versionType, flavor, versionsShown);
    // No file is chosen yet: the mirror has no release channels, so the installation chooses the file.
    return hit;
}

// Whether the game would load none of the files. The mirror only searches for the game, not for its version.
bool is_refused(const CfCompatMod& mod, Flavor flavor) {
    // all_of is true for an empty list. Without the first test, a project for which the mirror
    // lists no files would be dropped.
    const auto& files = mod.latestFilesIndexes;
    return !files.empty() && std::ranges::all_of(files, [&](const CfCompatFileIndex& file) {
        return flavor_refuses_version(flavor, file.gameVersion);
    });
}

// The mirror's results. Returns nothing if the mirror does not answer quickly; then CurseForge itself is
// asked.
std::vector<AddonSearchResult> search_mirror(HttpClient& http, const AddonSearch& search) {
    // An HTTP failure, a bad status, unreadable JSON and an answer with only refused projects can
    // all end in an empty list. The caller takes that as the sign to ask CurseForge.
    std::vector<AddonSearchResult> hits;
    try {
        const auto response = http.send({
            .url = build_mirror_search_url(curseforge_mirror_base_url(),
                search.query,
                traits_of(search.flavor).curseforge.mirrorCode,
                search.page * pageSize,
                pageSize),
            .headers = {{"Accept", "application/json"}},
            .timeLimit = mirrorTimeLimit,
        });
        if (!response.ok()) return hits;
        for (auto& mod : read_mirror_answer(response.body)) {
            // The test has to come before the move, which takes the game versions out of `mod`.
            if (!is_refused(mod, search.flavor))
                hits.push_back(mirror_search_result(std::move(mod), search.flavor));
        }
    } catch (const HttpFailure&) {
    } catch (const JsonError&) {
    }
    return hits;
}

// The parameter `pageSize` hides the constant of the same name, so size and offset always belong
// together. With 50, page 2 starts at index 100; the featured request passes 25.
QueryPairs build_curseforge_search_query(
    const AddonSearch& search, std::uint32_t versionType, std::uint32_t pageSize) {
    QueryPairs query = {
        {"gameId", "1"},
        {"classId", "1"},
        {"gameVersionTypeId", std::to_string(versionType)},
        {"searchFilter", std::string(trim(search.query))},
        {"sortField", std::to_string(search.sortField)},
        {"sortOrder", "desc"},
        {"pageSize", std::to_string(pageSize)},
        {"index", std::to_string(search.page * pageSize)},
    };
    // Only the first category is sent. search_categories has already split a search with several
    // into one search for each.
    if (!search.categoryIds.empty())
        query.emplace_back("categoryId", std::to_string(search.categoryIds.front()));
    return query;
}

// There is no version type in this query, so its answer may hold a project without a file for the
// flavor. curseforge_search_result filters that out later.
QueryPairs slug_query(const std::string& slug) { return {{"gameId", "1"}, {"classId", "1"}, {"slug", slug}}; }

// Runs at the same time as the main search. If it fails, the main search is enough.
std::future<std::vector<CfMod>> search_beside(const CurseForgeAccess& access, QueryPairs query) {
    // `access` is held by reference and must outlive the request. That holds even if the caller
    // throws, because the destructor of a future from std::async waits for its task.
    return std::async(std::launch::async, [&access, query = std::move(query)] {
        try {
            return curseforge_get(access, query);
        } catch (const Failure&) {
            return std::vector<CfMod>();
        }
    });
}

// On the first page of a text search, the add-on with exactly this name comes first, and featured add-ons
// come last. The three requests are sent at the same time.
std::vector<CfMod> search_first_page(
    const CurseForgeAccess& access, const AddonSearch& search, std::uint32_t versionType) {
    // A future without a request stays invalid, and valid() below tells the two cases apart.
    std::future<std::vector<CfMod>> exactRequest, featuredRequest;
    // With a category chosen, there is no exact request: the slug query has no category, so its
    // match could lie outside the chosen one.
    const auto slug = search.categoryIds.empty() ? slugify_query(search.query) : std::nullopt;
    if (slug) exactRequest = search_beside(access, slug_query(*slug));
    if (search.sortField != featured) {
        auto other = search;
        other.sortField = featured;
        featuredRequest =
            search_beside(access, build_curseforge_search_query(other, versionType, featuredPageSize));
    }
    // This request runs on the current thread, and unlike the two beside it, its failure reaches
    // the caller.
    auto found = curseforge_get(access, build_curseforge_search_query(search, versionType, pageSize));

    std::vector<CfMod> mods;
    // Repeated projects may stay in the joined list. search_curseforge keeps the first of them, so
    // the exact match stays on top.
    if (exactRequest.valid()) mods = exactRequest.get();
    std::move(found.begin(), found.end(), std::back_inserter(mods));
    if (!featuredRequest.valid()) return mods;
    auto more = featuredRequest.get();
    std::move(more.begin(), more.end(), std::back_inserter(mods));
    return mods;
}

std::vector<CfMod> search_one_category(
    const CurseForgeAccess& access, const AddonSearch& search, std::uint32_t versionType) {
    const bool isFirstOfText = search.page == 0 && !trim(search.query).empty();
    if (isFirstOfText) return search_first_page(access, search, versionType);
    return curseforge_get(access, build_curseforge_search_query(search, versionType, pageSize));
}

// If a search names several categories, CurseForge only returns the add-ons that are in all of them. But the
// player wants those of any category, so there is a search for each.
std::vector<CfMod> search_categories(
    const CurseForgeAccess& access, const AddonSearch& search, std::uint32_t versionType) {
    if (search.categoryIds.size() < 2) return search_one_category(access, search, versionType);
    std::vector<std::future<std::vector<CfMod>>> requests;
    for (const auto category : search.categoryIds) {
        auto own = search;
        own.categoryIds = {category};
        // std::async copies its arguments. `own` needs that, because it ends with this pass of the
        // loop; std::cref keeps `access` from being copied.
        requests.push_back(
            std::async(std::launch::async, search_one_category, std::cref(access), own, versionType));
    }
    std::vector<CfMod> mods;
    for (auto& request : requests) {
        // get() throws again what its search threw, so one failed category fails the whole search.
        auto found = request.get();
        std::move(found.begin(), found.end(), std::back_inserter(mods));
    }
    // Each list is sorted only in itself, so the joined one needs sorting again. Orders other than
    // recently_updated are merged by download count.
    if (search.sortField == recently_updated) {
        std::ranges::stable_sort(mods, std::greater(), &CfMod::dateModified);
    } else {
        std::ranges::stable_sort(mods, std::greater(), &CfMod::downloadCount);
    }
    return mods;
}

}  // namespace

const CfFileIndex* pick_file_index_for_flavor(
    const std::vector<CfFileIndex>& files, std::uint32_t versionType, Flavor flavor, ReleaseChannel channel) {
    // The highest releaseType that the channel lets in. This relies on the channels being numbered
    // release, beta, alpha from zero: beta then lets in types up to 2, which matches channel_of.
    const auto most = static_cast<std::uint32_t>(channel) + 1;
    // If a file is only for Classic's last expansion, it is used for another one only if that has no file of
    // its own.
    const auto isOwn = [&](const CfFileIndex& file) { return file.gameVersionTypeId == versionType; };
    const bool hasOwn = std::ranges::any_of(files, isOwn);
    const CfFileIndex *found = nullptr, *other = nullptr;
    for (const auto& file : files) {
        const bool isForAnother = hasOwn && file.gameVersionTypeId && !isOwn(file);
        if (isForAnother || !suits(file, versionType, flavor)) continue;
        // `found` is for files within the channel, `other` for less stable ones. The first
        // suitable file keeps its place, so the list must have newer files first. File 7 for
        // 11.0.2, file 7 for 11.1.0 and then file 5 for 11.2.0 give file 7 with 11.1.0.
        auto& newest = file.releaseType <= most ? found : other;
        // The same file is there once for each of its game versions, in no order.
        if (newest == nullptr ||
            (file.fileId == newest->fileId && is_newer_version(newest->gameVersion, file.gameVersion)))
            newest = &file;
    }
    return found != nullptr ? found : other;
}

std::vector<std::string> versions_of(
    std::vector<CfFileIndex> files, std::uint32_t versionType, Flavor flavor, std::size_t most) {
    // In descending order, true comes before false, so versions that suit the flavor lead and the
    // parsed version decides among them. The others are not removed, only placed behind.
    const auto rank = [&](const CfFileIndex& file) {
        return std::pair(suits(file, versionType, flavor), parse_version(file.gameVersion));
    };
    std::ranges::stable_sort(files, std::greater(), rank);
    std::vector<std::string> versions;
    for (auto& file : files) {
        if (!file.gameVersion.empty() && std::ranges::find(versions, file.gameVersion) == versions.end())
            versions.push_back(std::move(file.gameVersion));
    }
    // Cutting after the sort removes the least fitting versions first.
    if (versions.size() > most) versions.resize(most);
    return versions;
}

// Any number other than 2 or 3 counts as a release.
ReleaseChannel channel_of(std::uint32_t releaseType) {
    return releaseType == 2   ? ReleaseChannel::beta
           : releaseType == 3 ? ReleaseChannel::alpha
                              : ReleaseChannel::release;
}

bool is_offered(const CfMod& mod, std::uint32_t fileId, std::uint32_t versionType, Flavor flavor,
    ReleaseChannel channel) {
    const auto* offered = pick_file_index_for_flavor(mod.latestFilesIndexes, versionType, flavor, channel);
    return offered != nullptr && offered->fileId == fileId;
}

ReleaseChannel channel_with_file(const CfMod& mod, std::uint32_t fileId, std::uint32_t releaseType,
    std::uint32_t versionType, Flavor flavor, ReleaseChannel channel) {
    // The channel also stays if the file is offered only as a fallback, as in a project that has
    // nothing but beta files.
    if (is_offered(mod, fileId, versionType, flavor, channel)) return channel;
    // The larger value is the less stable channel, so the player's choice is never narrowed:
    // release with a beta file becomes beta, while alpha with a release file stays alpha.
    return std::max(channel, channel_of(releaseType));
}

std::string curseforge_download_page_url(std::string_view slug, std::uint32_t fileId) {
    return "https://www.curseforge.com/wow/addons/" + std::string(slug) + "/download/" +
           std::to_string(fileId);
}

CatalogueAddon curseforge_addon(CfMod& mod, const CfFileIndex* file) {
    CatalogueAddon addon;
    addon.externalId = std::to_string(mod.id);
    addon.name = std::move(mod.name);
    if (!mod.authors.empty()) addon.author = std::move(mod.authors.front().name);
    addon.summary = std::move(mod.summary);
    addon.downloadCount = whole_count(mod.downloadCount);
    if (mod.logo) addon.thumbnailUrl = std::move(mod.logo->thumbnailUrl);
    if (mod.links) addon.websiteUrl = std::move(mod.links->websiteUrl);
    if (mod.links) addon.sourceUrl = std::move(mod.links->sourceUrl);
    // If the project does not say, distribution counts as allowed.
    addon.allowModDistribution = mod.allowModDistribution.value_or(true);
    for (auto& category : mod.categories) addon.categories.push_back(std::move(category.name));
    addon.lastUpdated = std::move(mod.dateModified);
    addon.screenshots = usable_screenshots(std::move(mod.screenshots));
    // Without a file, the version, the file id and the manual download page stay unset.
    if (file == nullptr) return addon;

    addon.latestVersion = file->filename;
    addon.latestFileId = std::to_string(file->fileId);
    if (!addon.allowModDistribution)
        addon.manualDownloadUrl = curseforge_download_page_url(mod.slug, file->fileId);
    return addon;
}

std::vector<AddonSearchResult> search_curseforge(const CurseForgeAccess& access, const AddonSearch& search) {
    const auto pastedSlug = parse_curseforge_slug_input(search.query);
    const bool anyText = !pastedSlug && !trim(search.query).empty();
    // The mirror's address takes neither categories nor a sort order, so only searches that need
    // neither go there.
    if (anyText && search.categoryIds.empty() && search.sortField == most_popular) {
        auto hits = search_mirror(access.http, search);
        if (!hits.empty()) return hits;
    }

    const auto find = [&](std::uint32_t versionType) {
        return pastedSlug ? curseforge_get(access, slug_query(*pastedSlug))
                          : search_categories(access, search, versionType);
    };
    // The number of a flavor hardly ever changes. So the search starts with the known one, while the number
    // is being checked.
    const auto known = traits_of(search.flavor).curseforge.builtInTypeId;
    // If the check of the number throws, this future still waits for its task before `find` and
    // the values it refers to are gone.
    auto early = std::async(std::launch::async, find, known);
    const auto versionType = curseforge_version_type_id(access, search.flavor);
    // A slug query does not depend on the number, so its early answer is always good. Otherwise a
    // changed number means a second search, and the early result is ignored, even if it was a
    // failure.
    auto mods = pastedSlug || versionType == known ? early.get() : find(versionType);

    std::vector<AddonSearchResult> hits;
    std::set<std::uint32_t> taken;
    for (auto& mod : mods) {
        // The id is read before `mod` is moved from, and the first of several equal ids wins.
        if (!taken.insert(mod.id).second) continue;
        auto hit = curseforge_search_result(std::move(mod), versionType, search.flavor, search.channel);
        if (hit) hits.push_back(*std::move(hit));
    }
    return hits;
}

}  // namespace tallowick
