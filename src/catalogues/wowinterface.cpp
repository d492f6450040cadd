/*
 * Searches WoWInterface in a full list of its add-ons, which is downloaded once and then kept in a
 * WowInterfaceCatalogue for some hours. fetch_wowinterface_catalog reads and prepares the list;
 * search_wowinterface_catalog filters, ranks and pages it without a request. Details, changelogs
 * and downloads read the add-on's own page instead, and correct_version then carries its version
 * back into the list. A list in use is not changed but replaced by a new one, so whoever holds the
 * old one can go on reading.
 */
#include "wowinterface.h"

#include <algorithm>

#include "addon_names.h"
#include "bbcode.h"
#include "catalogue.h"
#include "catalogue_answer.h"
#include "flavors.h"
#include "letters.h"
#include "services.h"
#include "text.h"

namespace tallowick {
namespace {

constexpr std::size_t pageSize = 24;

HttpRequest wowinterface_request(std::string_view path) {
    return catalogue_request(service_address(Service::wowinterface) + "/v4/game/WOW/" + std::string(path),
        {{"User-Agent", "Tallowick/0.1"}, {"Accept", "application/json"}});
}

// Empty for an unknown number; the search result then gets no category. The names are literals, so
// the views stay valid.
std::string_view wowinterface_category_name(std::uint32_t id) {
    struct {
        std::uint32_t id;
        std::string_view name;
    } constexpr categories[] = {
        {17, "UI"},
        {18, "Quests"},
        {19, "Action Bars"},
        {20, "Bags & Inventory"},
        {21, "Unit Frames"},
        {22, "Buffs & Debuffs"},
        {24, "Map & Minimap"},
        {25, "Combat"},
        {26, "Data"},  // for other add-ons, such as boss mods
        {27, "UI"},
        {40, "Professions"},
        {45, "Boss Encounters"},
        {55, "Chat"},
        {94, "Auction & Economy"},
        {96, "PvP"},
        {98, "Tooltips"},
        {112, "Casting Bars"},
        {146, "Mounts & Pets"},
        {160, "Classic"},
        {161, "Burning Crusade"},
        {162, "Wrath"},
    };
    for (const auto& category : categories) {
        if (category.id == id) return category.name;
    }
    return {};
}

// A search in the form in which entries are compared with it. It does not own everything it refers
// to, so it must not outlive the search it was made from.
struct WowiQuery {
    std::string text;
    std::string key;
    // Views into the text that was split, which is not the copy in `text`.
    std::vector<std::string_view> words;
    Flavor flavor;
    // Empty if all categories are wanted.
    const std::vector<std::uint32_t>& categoryIds;
};

// Decided by the newest interface number of Retail: if the flavor accepts it, Retail's main file
// can be used as it is.
bool loads_retail_addons(Flavor flavor) {
    const auto newest = traits_of(Flavor::retail).interfaces.last;
    return flavor_accepts_interface(flavor, std::to_string(newest));
}

// An unknown flavor accepts every entry. For a known one, an entry without versions does not fit.
bool has_version_for(const WowiEntry& entry, Flavor flavor) {
    const auto fits = [&](const std::string& version) { return flavor_accepts_version(flavor, version); };
    return flavor == Flavor::unknown || std::ranges::any_of(entry.gameVersions, fits);
}

bool has_version_for_retail(const WowiEntry& entry) {
    return std::ranges::any_of(entry.gameVersions, is_version_of_retail);
}

bool passes_filters(const WowiEntry& entry, const WowiQuery& query) {
    if (!is_made_for(entry, query.flavor)) return false;
    const auto& ids = query.categoryIds;
    return ids.empty() || std::ranges::find(ids, entry.categoryId) != ids.end();
}

// 0 if the title matches, up to 3 if only the author does. Returns nothing if the entry does not match.
std::optional<int> rank_wowinterface_entry(const WowiEntry& entry, const WowiQuery& query) {
    // Comes before the text, so that an empty search also respects flavor and categories.
    if (!passes_filters(entry, query)) return std::nullopt;
    // All entries then share one rank, and only date or downloads order them.
    if (query.text.empty()) return 0;

    const auto at = entry.foldedTitle.find(query.text);
    // Searching for an empty key would find it at 0 and make every title a match.
    const auto keyAt = query.key.empty() ? std::string::npos : entry.titleKey.find(query.key);
    if (at == 0 || keyAt == 0) {
        // For "atlas", the title "Atlas" gets 0, "AtlasLoot" 1 and "My Atlas" 2. Text or key may
        // be the one that fits.
        const bool whole = (at == 0 && entry.foldedTitle.size() == query.text.size()) ||
                           (keyAt == 0 && entry.titleKey.size() == query.key.size());
        return whole ? 0 : 1;
    }
    if (at != std::string::npos || keyAt != std::string::npos) return 2;

    const auto every_word = [&](auto matches) { return std::ranges::all_of(query.words, matches); };
    const auto in_title = [&](std::string_view word) { return contains(entry.foldedTitle, word); };
    const auto in_author = [&](std::string_view word) { return contains(entry.foldedAuthor, word); };
    // Here the words may stand in any order and apart from each other.
    if (every_word(in_title)) return 2;
    if (in_author(query.text)) return 3;
    // The words may be spread over both, such as one from the title and one from the author's
    // name.
    if (every_word([&](std::string_view word) { return in_title(word) || in_author(word); })) return 3;
    return std::nullopt;
}

// If an add-on has a file for each game, only the main one can be downloaded. Usually that is the one for
// Retail.
BuildForGame has_build(const WowiEntry& entry, Flavor flavor) {
    // Expects an entry that has passed is_made_for. Only then does a missing version for the
    // flavor mean that Retail's let it through.
    if (!has_version_for(entry, flavor)) return BuildForGame::of_retail;
    // An entry for Classic alone is certain for Classic. If it also names Retail, the main file
    // may be Retail's, so a flavor that cannot load that gets `perhaps`.
    const bool isCertain = loads_retail_addons(flavor) || !has_version_for_retail(entry);
    return isCertain ? BuildForGame::yes : BuildForGame::perhaps;
}

AddonSearchResult wowinterface_search_result(const WowiEntry& entry, Flavor flavor) {
    AddonSearchResult hit{wowinterface_addon(entry)};
    hit.downloadCount = entry.downloads;
    // Otherwise the address stays unset, and a result from another catalogue can fill it when they
    // are joined.
    if (!entry.fileInfoUri.empty()) hit.websiteUrl = entry.fileInfoUri;
    const auto category = wowinterface_category_name(entry.categoryId);
    if (!category.empty()) hit.categories.emplace_back(category);
    hit.gameVersions = versions_to_show(entry.gameVersions, flavor);
    hit.hasBuild = has_build(entry, flavor);
    for (const auto& folder : entry.addons) hit.folders.push_back(folder.path);
    return hit;
}

// Names are sent as they would be written in HTML.
template <class Addon>
std::vector<Addon> with_plain_names(std::vector<Addon> addons) {
    // Must run before prepare_wowinterface_search, or the search texts would be made from the
    // coded names.
    for (auto& addon : addons) {
        addon.title = unescape_html(addon.title);
        addon.author = unescape_html(addon.author);
    }
    return addons;
}

// An add-on's own page may already have a newer version than the stored list. Without this, the add-on would
// still seem to be out of date after its update.
void correct_version(WowInterfaceCatalogue& catalogue, const WowiFileDetail& addon) {
    catalogue.list.replace([&](WowInterfaceCatalogue::List list) {
        const auto& entries = *list.entries;
        const auto listed = std::ranges::find(entries, addon.id, &WowiEntry::id);
        // If there is nothing to correct, the same list is returned, which saves copying all
        // entries.
        if (listed == entries.end() || listed->version == addon.version) return list;
        // A copy, because a search on another thread may still be reading the shared entries.
        auto corrected = std::make_shared<std::vector<WowiEntry>>(entries);
        (*corrected)[listed - entries.begin()].version = addon.version;
        // The time for the next reading stays as it was, so a correction does not make the rest of
        // the list seem fresh.
        list.entries = std::move(corrected);
        return list;
    });
}

}  // namespace

WowiEntries fetch_wowinterface_catalog(HttpClient& http, WowInterfaceCatalogue& catalogue) {
    const ServiceWording sentences = {
        .unreachable = "Could not reach WoWInterface right now.",
        .refused = "WoWInterface is temporarily unavailable.",
        .invalid = "Received an unexpected catalog response from WoWInterface.",
    };
    using List = WowInterfaceCatalogue::List;
    // Set by isYoung and used by `read`, which needs it to judge the new list and to fall back on.
    // It stays null if no list was stored yet.
    WowiEntries before;
    const auto isYoung = [&](const List& list) {
        before = list.entries;
        return catalogue.now() < list.readAgainAt;
    };
    const auto read = [&] {
        try {
            auto entries = with_plain_names<WowiEntry>(read_answer<LooseList<WowiEntry>>(
                sentences, [&] { return http.send(wowinterface_request("filelist.json")); }));
            // If an add-on is not in the list, it counts as given up. So a list that has lost half of its
            // add-ons is not accepted.
            if (entries.size() <= (before ? before->size() / 2 : 0)) throw Failure(sentences.refused);
            // Must happen while the entries can still be changed; afterwards they are shared as
            // const. With 8000 entries before, a list of 4000 has already been refused and one of
            // 4001 gets here. Without an earlier list, only an empty one is refused.
            prepare_wowinterface_search(entries);
            before = std::make_shared<const std::vector<WowiEntry>>(std::move(entries));
            return List{before, catalogue.now() + std::chrono::hours(3)};
        } catch (const Failure&) {
            // Without an earlier list there is nothing to show, so the caller gets the Failure.
            if (!before) throw;
            // The old list is used for five more minutes, so that a failing service is not asked
            // again at every call. This also covers a list refused for its size.
            return List{before, catalogue.now() + std::chrono::minutes(5)};
        }
    };
    // The caller shares ownership, so its entries stay valid even if the stored list is replaced
    // meanwhile.
    return catalogue.list.get(isYoung, read).entries;
}

WowiFileDetail fetch_wowinterface_file_details(
    HttpClient& http, WowInterfaceCatalogue& catalogue, std::string_view id) {
    const auto notFound = "Addon was not found on WoWInterface.";
    const auto path = path_of_identifier(id);
    // An identifier that cannot be part of an address is treated like an add-on that does not
    // exist, without a request.
    if (!path) throw Failure(notFound);

    const ServiceWording sentences = {
        .unreachable = "Could not reach WoWInterface to load addon details.",
        .refused = "Could not load addon details from WoWInterface.",
        .invalid = "Received invalid addon details from WoWInterface.",
    };
    auto details = with_plain_names<WowiFileDetail>(read_answer<LooseList<WowiFileDetail>>(
        sentences, [&] { return http.send(wowinterface_request("filedetails/" + *path + ".json")); }));
    // An empty answer means that there is no such add-on. The calls of back() below rely on this
    // check.
    if (details.empty()) throw Failure(notFound);
    // Must come before the return, which moves the details away.
    correct_version(catalogue, details.back());
    return std::move(details.back());
}

// Hardly any entry names WoW Forever, because the authors' tools do not know it.
bool is_made_for(const WowiEntry& entry, Flavor flavor) {
    // The second case lets in entries that only name Retail if the flavor loads its add-ons.
    // has_build marks these as of_retail.
    return has_version_for(entry, flavor) ||
           (traits_of(flavor).loadsRetailAddons && has_version_for_retail(entry));
}

// Must run once before a search. Ranking reads only these three fields for the text, so without
// them just an empty search would find anything.
void prepare_wowinterface_search(std::vector<WowiEntry>& catalogue) {
    for (auto& entry : catalogue) {
        entry.foldedTitle = folded(entry.title);
        entry.titleKey = addon_name_key(entry.title);
        entry.foldedAuthor = folded(entry.author);
    }
}

std::vector<AddonSearchResult> search_wowinterface_catalog(
    const std::vector<WowiEntry>& catalogue, const AddonSearch& search) {
    // Folded like the titles and authors, so that both sides can be compared byte by byte. It must
    // outlive `query`, whose words point into it.
    const std::string text = folded(trim(search.query));
    const WowiQuery query = {
        text, addon_name_key(text), split_words(text), search.flavor, search.categoryIds};

    struct Match {
        int rank;
        // The date or the downloads, depending on the order wanted; the higher one comes first.
        std::uint64_t weight;
        // Points into the catalogue, so entries need not be copied for sorting.
        const WowiEntry* entry;
    };
    std::vector<Match> matches;
    for (const auto& entry : catalogue) {
        const auto rank = rank_wowinterface_entry(entry, query);
        if (!rank) continue;
        // If there is no date, the entry comes after one with the date 0.
        const auto date = entry.lastUpdate ? *entry.lastUpdate + 1 : 0;
        matches.push_back({*rank, search.sortField == recently_updated ? date : entry.downloads, &entry});
    }
    // A better rank wins even over a newer date. Entries with equal values keep the order of the
    // list.
    std::ranges::stable_sort(matches, [](const Match& one, const Match& other) {
        return one.rank != other.rank ? one.rank < other.rank : one.weight > other.weight;
    });

    std::vector<AddonSearchResult> hits;
    // Page 0 starts at match 0 and page 2 at 48. A page past the end is empty, and only the
    // entries of this page are converted.
    for (std::size_t i = search.page * pageSize; i < matches.size() && hits.size() != pageSize; ++i) {
        hits.push_back(wowinterface_search_result(*matches[i].entry, search.flavor));
    }
    return hits;
}

// Takes the part that list entries and details have in common, so both give the same fields.
CatalogueAddon wowinterface_addon(const WowiAddon& addon) {
    CatalogueAddon result;
    result.provider = Provider::wow_interface;
    result.externalId = std::to_string(addon.id);
    result.name = addon.title;
    result.author = addon.author;
    // The list has no description, so the version stands in: "1.2" is shown as "v1.2", and "v1.2"
    // gets no second "v". is_placeholder in the ranking recognises the beginning.
    result.summary =
        (addon.version.starts_with('v') ? "WoWInterface addon — " : "WoWInterface addon — v") + addon.version;
    result.latestVersion = addon.version;
    result.latestFileId = addon.version;
    // The ranking reads milliseconds only with this prefix. Without a date the field stays unset,
    // which sorts last there.
    if (addon.lastUpdate) result.lastUpdated = "ms:" + std::to_string(*addon.lastUpdate);
    return result;
}

std::string wowinterface_page(std::uint64_t id) {
    return "https://www.wowinterface.com/downloads/info" + std::to_string(id) + ".html";
}

std::vector<AddonScreenshot> wowinterface_screenshots(const std::vector<WowiImage>& images) {
    std::vector<AddonScreenshot> screenshots;
    for (const auto& image : images)
        screenshots.push_back({image.description, image.thumbUrl, image.imageUrl});
    return usable_screenshots(std::move(screenshots));
}

namespace {

// The temporary pointer to the list lives until the search has returned, and the hits are copies,
// so they do not depend on the list afterwards.
std::vector<AddonSearchResult> wowinterface_hits(Catalogues& catalogues, const AddonSearch& search) {
    return search_wowinterface_catalog(
        *fetch_wowinterface_catalog(catalogues.http, catalogues.wowinterface), search);
}

AddonDetails wowinterface_details(Catalogues& catalogues, const WowClient&, const std::string& externalId) {
    const auto addon = fetch_wowinterface_file_details(catalogues.http, catalogues.wowinterface, externalId);
    AddonDetails details{wowinterface_addon(addon)};
    details.description = bbcode_to_html(addon.description);
    // wowinterface_addon sets no address, so it is made from the number.
    details.websiteUrl = wowinterface_page(addon.id);
    details.screenshots = wowinterface_screenshots(addon.images);
    details.files = only_file(addon.version, "v" + addon.version);
    return details;
}

// The changelog is part of the details, so this reads the whole page again. The requested file is
// ignored, as there is only one text.
std::string wowinterface_changelog(Catalogues& catalogues, const WowClient&, const std::string& externalId,
    const std::optional<std::string>&) {
    return bbcode_to_html(
        fetch_wowinterface_file_details(catalogues.http, catalogues.wowinterface, externalId).changeLog);
}

// Answers from the stored list, so checking many add-ons needs no request for each. The version
// can be as old as that list, unless correct_version has updated it.
NewestRelease newest_on_wowinterface(Catalogues& catalogues, Flavor, const std::string& externalId) {
    const auto entries = fetch_wowinterface_catalog(catalogues.http, catalogues.wowinterface);
    const auto id = parse_whole<std::uint64_t>(externalId);
    // An identifier that is not a number ends like one that is not in the list: with a notice
    // instead of a Failure.
    const auto entry = id ? std::ranges::find(*entries, *id, &WowiEntry::id) : entries->end();
    if (entry == entries->end()) return {.notice = "No longer at WoWInterface"};
    return {entry->version, entry->title, entry->fileInfoUri};
}

DownloadableRelease release_on_wowinterface(
    Catalogues& catalogues, Flavor, const std::string& externalId, const std::string&) {
    // Reads the add-on's own page for the address of the archive. This also updates the version in
    // the list, so that newest_on_wowinterface agrees with what is installed.
    const auto found = fetch_wowinterface_file_details(catalogues.http, catalogues.wowinterface, externalId);
    DownloadableRelease release{wowinterface_addon(found), found.title, {found.downloadUri}};
    release.addon.websiteUrl = wowinterface_page(found.id);
    return release;
}

}  // namespace

// Rank 2 puts a result behind one from Tukui, which has 0, if all else is equal. An installed
// folder is recognised by the number in its own description, not by its name.
const Catalogue wowinterfaceCatalogue = {
    .provider = Provider::wow_interface,
    .name = "wowinterface",
    .rowPrefix = "wowi:",
    .rank = 2,
    .categories = {1, 999},
    .hasPages = true,
    .search = wowinterface_hits,
    .details = wowinterface_details,
    .changelog = wowinterface_changelog,
    .identifier = [](const TocInfo& folder) { return folder.wowiId; },
    .newest = newest_on_wowinterface,
    .release = release_on_wowinterface,
    .isOneList = true,
};

}  // namespace tallowick
