/*
 * Checks how search hits of several catalogues become one ranked list, and what the curated list
 * of GitHub add-ons finds. The ranking tests build hits in memory with hit(), pass them to
 * rank_search_matches and mostly compare the order of the remaining ids. One test grades single
 * titles with search_match_level, where a lower number is a better match. The last two tests ask
 * the curated list directly, so their expected values depend on its entries.
 */
#include "ranking.h"

#include <gmock/gmock.h>

#include "curated_addons.h"

namespace tallowick {
namespace {

using testing::ElementsAre;

// Fields not set here keep their defaults. Tests that need an author, a date or a source address
// set it on the returned copy.
AddonSearchResult hit(Provider provider, std::string id, std::string name, std::uint64_t downloads = 0) {
    AddonSearchResult hit;
    hit.provider = provider;
    hit.externalId = std::move(id);
    hit.name = std::move(name);
    hit.downloadCount = downloads;
    return hit;
}

// Keeps the order of the hits, so that ElementsAre checks the ranking as well as the selection.
std::vector<std::string> ids(const std::vector<AddonSearchResult>& hits) {
    std::vector<std::string> ids;
    for (const auto& hit : hits) ids.push_back(hit.externalId);
    return ids;
}

}  // namespace

// Level 0 is the title proper, its initials, its slug or a blank query. Level 1 is whole words at
// the start of the title, 2 the beginnings of its words in any order, 3 a part inside a word, and
// 4 text outside the title proper. So "action" gets 4 for "Bartender4 - Action Bars", because it
// comes after the dash. Brackets count as a short name for "(DBM)", but not for "(Classic)".
TEST(Ranking, KnowsTheAddonMeant) {
    struct {
        std::string_view query, title;
        int level;
    } cases[] = {
        {"dbm", "Deadly Boss Mods (DBM)", 0},
        {"dbm", "Deadly Boss Mods", 0},
        {"mdt", "Mythic Dungeon Tools [MDT]", 0},
        {"classic", "Some Bars (Classic)", 4},
        {"bartender4", "Bartender4 - Action Bars", 0},
        {"weakauras", "WeakAuras 2", 1},
        {"weakauras", "WeakAuras Companion", 1},
        {"weak", "WeakAuras Companion", 2},
        {"comp weak", "WeakAuras Companion", 2},
        {"auras", "WeakAuras", 3},
        {"action", "Bartender4 - Action Bars", 4},
        {"https://www.curseforge.com/wow/addons/weakauras-2/files", "WeakAuras 2", 0},
        {"емкость", "Ёмкость сумок", 1},
        {"한국", "한국어 애드온", 2},
        {" ", "Anything", 0},
        {"nothing", "Anything", 7},
    };
    for (const auto& [query, title, level] : cases) {
        EXPECT_EQ(search_match_level(hit(Provider::curse_forge, "1", std::string(title)), query), level)
            << query << " in " << title;
    }

    auto byAuthor = hit(Provider::curse_forge, "1", "Bars");
    byAuthor.author = "Tuller";
    EXPECT_EQ(search_match_level(byAuthor, "tul"), 5);
    // Two letters are too few to match an author, although "Tuller" begins with them.
    EXPECT_EQ(search_match_level(byAuthor, "tu"), 7);
    // The summary is the last resort before 7, and its words may come in another order than in the
    // query.
    byAuthor.summary = "Tracks tuna";
    EXPECT_EQ(search_match_level(byAuthor, "tuna tracks"), 6);
}

// The hits are changed step by step, so each check depends on the assignments above it. One hit
// gives the folded row its id, and the others can still improve its fields: here the row is
// WoWInterface's, but it takes the 900 downloads, the logo and the real summary from CurseForge.
TEST(Ranking, FoldsTheSameAddonOfSeveralCatalogues) {
    auto curse = hit(Provider::curse_forge, "7", "Details! Damage Meter", 900);
    curse.thumbnailUrl = "logo";
    curse.summary = "Real summary";
    auto wowi = hit(Provider::wow_interface, "9", "Details", 5);
    wowi.summary = "WoWInterface addon — v1";
    wowi.installed = true;

    const auto folded = rank_search_matches({curse, wowi}, "", 2);
    ASSERT_EQ(folded.size(), 1u);
    EXPECT_EQ(folded[0].externalId, "9");  // the installed add-on
    EXPECT_EQ(folded[0].downloadCount, 900u);
    EXPECT_EQ(folded[0].thumbnailUrl, "logo");
    EXPECT_EQ(folded[0].summary, "Real summary");

    const auto tukui = hit(Provider::tuk_ui, "t", "Details");
    EXPECT_THAT(ids(rank_search_matches({curse, tukui}, "", 2)), ElementsAre("t"));

    wowi.installed = false;
    EXPECT_THAT(ids(rank_search_matches({curse, wowi}, "", 2)), ElementsAre("7"));
    // The fourth argument puts a catalogue behind the others without removing it: CurseForge loses
    // to WoWInterface, but its hit stays when it is alone.
    const auto withoutKey = Provider::curse_forge;
    EXPECT_THAT(ids(rank_search_matches({curse, wowi}, "", 2, withoutKey)), ElementsAre("9"));
    EXPECT_THAT(ids(rank_search_matches({curse}, "", 2, withoutKey)), ElementsAre("7"));
    // Being installed does not make up for the missing key, so "9" still wins in the next check.
    curse.installed = true;
    EXPECT_THAT(ids(rank_search_matches({curse, wowi}, "", 2, withoutKey)), ElementsAre("9"));
    EXPECT_THAT(ids(rank_search_matches({curse, wowi, tukui}, "", 2, withoutKey)), ElementsAre("t"));
    EXPECT_THAT(ids(rank_search_matches({curse, wowi}, "", 2)), ElementsAre("7"));

    // Unlike someone/Details in a later test, this repository is folded by its name alone, without
    // a sourceUrl that confirms it.
    const auto listed = hit(Provider::git_hub, "tullamods/OmniCC", "Details");
    EXPECT_THAT(ids(rank_search_matches({listed, wowi}, "", 2)), ElementsAre("9"));
    // Both values put WoWInterface behind the repository, although it won just before, when
    // hasBuild had not been set.
    for (const auto build : {BuildForGame::perhaps, BuildForGame::of_retail}) {
        wowi.hasBuild = build;
        EXPECT_THAT(ids(rank_search_matches({listed, wowi}, "", 2)), ElementsAre("tullamods/OmniCC"));
    }
    wowi.hasBuild = BuildForGame::no;  // ranked below one that needs a key
    EXPECT_THAT(ids(rank_search_matches({curse, wowi}, "", 2, withoutKey)), ElementsAre("7"));
}

// Two projects of one catalogue remain two rows, even if their names are close. The WoWInterface
// hit joins the main project by its name, and the repository joins the classic one through
// sourceUrl, as its own name differs.
TEST(Ranking, KeepsTheProjectsOfOneCatalogueApart) {
    const auto main = hit(Provider::curse_forge, "2382", "BigWigs Bossmods", 900);
    auto classic = hit(Provider::curse_forge, "28806", "BigWigs Classic", 5);
    classic.installed = true;
    classic.sourceUrl = "https://github.com/BigWigsMods/BigWigs_Classic";
    const std::vector hits{classic,
        main,
        hit(Provider::wow_interface, "5086", "BigWigs Bossmods", 7),
        hit(Provider::git_hub, "BigWigsMods/BigWigs_Classic", "BigWigs Classic Raids")};
    EXPECT_THAT(ids(rank_search_matches(hits, "bigwigs", 2)), ElementsAre("2382", "28806"));
}

// Hits 2 and 4 have the same name and become one row, while 1 and 2 share nothing but "UI". The
// star has no letters to compare, yet it must keep its own row. The order is left open.
TEST(Ranking, TellsAddonsApartInEveryScript) {
    const std::vector hits{hit(Provider::curse_forge, "1", "界面增强 UI"),
        hit(Provider::curse_forge, "2", "汉化补丁 UI"),
        hit(Provider::curse_forge, "3", "★"),
        hit(Provider::wow_interface, "4", "汉化补丁 UI")};
    EXPECT_THAT(ids(rank_search_matches(hits, "", 2)), testing::UnorderedElementsAre("1", "2", "3"));
}

TEST(Ranking, LetsNoStrangersRepositoryPassForAnAddon) {
    auto curse = hit(Provider::curse_forge, "7", "Details");
    auto repository = hit(Provider::git_hub, "someone/Details", "Details", 50);
    repository.installed = true;
    // The stranger's repository is dropped in either order, and its installed mark must not pass
    // to the CurseForge row.
    EXPECT_THAT(ids(rank_search_matches({curse, repository}, "", 2)), ElementsAre("7"));
    EXPECT_THAT(ids(rank_search_matches({repository, curse}, "", 2)), ElementsAre("7"));
    EXPECT_FALSE(rank_search_matches({repository, curse}, "", 2)[0].installed);

    // Now the project itself names the repository, so the two belong together and the installed
    // one gives the id. Owner and name are compared without regard to case.
    curse.sourceUrl = "https://github.com/Someone/details";
    EXPECT_THAT(ids(rank_search_matches({curse, repository}, "", 2)), ElementsAre("someone/Details"));
}

// Two partial matches are too few to drop "Stray", three are enough. A single exact title,
// "Auras", also suffices. The hits share one id and still count separately, so folding does not go
// by id.
TEST(Ranking, DropsStrayHitsOnlyWhenEnoughMatch) {
    const auto search = [](std::vector<std::string> titles) {
        std::vector<AddonSearchResult> hits;
        for (auto& title : titles) hits.push_back(hit(Provider::curse_forge, "1", title));
        return rank_search_matches(std::move(hits), "auras", 2).size();
    };
    EXPECT_EQ(search({"WeakAuras", "OneAuras", "Stray"}), 3u);
    EXPECT_EQ(search({"WeakAuras", "OneAuras", "TwoAuras", "Stray"}), 3u);
    EXPECT_EQ(search({"Auras", "Stray", "Other"}), 1u);
}

// Numbers after "ms:" are milliseconds since 1970: 1500000000000 lies in 2017 and 1770000000000 in
// 2026. Comparing the texts instead would put both on the same side of the ISO dates. An
// unreadable date still comes before none.
TEST(Ranking, ComparesDatesOfAllCatalogues) {
    std::vector<AddonSearchResult> hits;
    const auto add = [&](const char* name, std::optional<std::string> updated) {
        hits.push_back(hit(Provider::curse_forge, name, name));
        hits.back().lastUpdated = std::move(updated);
    };
    add("undated", std::nullopt);
    add("unreadable", "yesterday");
    add("wowi2017", "ms:1500000000000");
    add("curse2024", "2024-05-01T10:00:00.123Z");
    add("tukui2025", "2025-01-01");
    add("wowi2026", "ms:1770000000000");
    EXPECT_THAT(ids(rank_search_matches(hits, "", 3)),
        ElementsAre("wowi2026", "tukui2025", "curse2024", "wowi2017", "unreadable", "undated"));
}

// The counts follow the curated list and have to be adjusted when an entry is added, removed or
// given other flavors or categories. A blank query finds all that fits the flavor, and an unknown
// flavor finds as much as retail.
TEST(CuratedAddons, FitFlavorCategoryAndText) {
    struct {
        const char* query;
        Flavor flavor;
        std::vector<std::uint32_t> categories;
        std::size_t count;
    } cases[] = {
        {" ", Flavor::retail, {}, 23},
        {"", Flavor::unknown, {}, 23},
        {"", Flavor::classic_era, {}, 19},
        {"", Flavor::forever, {}, 14},
        {"bug sack", Flavor::retail, {}, 1},
        {"Bugsack!!", Flavor::retail, {}, 1},
        {"lua minimap", Flavor::retail, {}, 1},
        {"dbm", Flavor::retail, {}, 5},
        {"mdt", Flavor::retail, {}, 0},
        {"dungeon", Flavor::classic_era, {}, 3},
        {"", Flavor::retail, {45}, 11},
        {"", Flavor::classic_anniversary, {45}, 8},
        {"", Flavor::retail, {1001}, 2},
        {"", Flavor::retail, {9999}, 0},
    };
    for (const auto& [query, flavor, categories, count] : cases) {
        EXPECT_EQ(curated_github_search({.query = query, .flavor = flavor, .categoryIds = categories}).size(),
            count)
            << query;
    }
}

// A longer name may find an entry by its beginning, but only if the entry fits the flavor: the
// same text gives a repository for retail and nothing for classic.
TEST(CuratedAddons, AreFoundByTheNamesOfTheirModules) {
    EXPECT_EQ(
        curated_github_entry("Deadly Boss Mods Dungeons", Flavor::forever), "DeadlyBossMods/DeadlyBossMods");
    EXPECT_EQ(curated_github_entry("MythicDungeonToolsXYZ", Flavor::retail), "Nnoggie/MythicDungeonTools");
    EXPECT_EQ(curated_github_entry("MythicDungeonToolsXYZ", Flavor::classic), std::nullopt);
    EXPECT_EQ(curated_github_entry("BigWigs", Flavor::retail), "BigWigsMods/BigWigs");
    EXPECT_EQ(curated_github_entry("DBM-Core", Flavor::retail), std::nullopt);
    EXPECT_TRUE(curated_words("DEADLYBOSSMODS/DBM-RETAIL"));
    EXPECT_EQ(curated_words("sylvanaar/prat-3-0")->name, "Prat 3.0");
    EXPECT_EQ(curated_words("Hekili/hekili")->name, "Hekili Priority Helper");  // made for no game any more
    // Repository names ignore case but must otherwise fit whole, so the slash at the end prevents
    // a match.
    EXPECT_FALSE(curated_words("BigWigsMods/BigWigs/"));
    // Without letters or digits there is nothing to compare, and an empty text must not pass as
    // the beginning of every entry.
    EXPECT_FALSE(curated_words_of_folder("!!!"));
}

}  // namespace tallowick
