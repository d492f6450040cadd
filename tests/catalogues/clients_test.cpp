/*
 * Runs the catalogue clients against a local server that plays CurseForge, WoWInterface, Tukui,
 * GitHub and the program's own services. Each test hands `play` a set of answers keyed by the
 * start of the request, calls a client and then looks at the result, the error sentence and the
 * requests that arrived. The fixture holds the store, the HTTP client and the caches that the
 * calls share, so answers learnt early in a test can affect later steps. Time is moved through
 * replaceable clocks, or through `slept` for the system's own.
 */
#include <gmock/gmock.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <atomic>
#include <ctime>
#include <future>

#include "addon_details.h"
#include "app_config.h"
#include "catalogue_search.h"
#include "curseforge_search.h"
#include "failure_of.h"
#include "flavors.h"
#include "github.h"
#include "played_services.h"
#include "track_addon.h"
#include "tukui.h"

// The number of seconds for which the machine has slept. Only this one of the system's steady clocks counts
// them.
static std::atomic<std::time_t> slept = 0;
// Takes the place of the C library's function in this program. The reading comes from a direct
// system call, since calling the function by its name would end up here again. Only CLOCK_BOOTTIME
// is moved forward, so the other clocks go on as if no time had passed.
extern "C" int clock_gettime(clockid_t clock, timespec* time) noexcept {
    const auto result = static_cast<int>(::syscall(SYS_clock_gettime, clock, time));
    if (clock == CLOCK_BOOTTIME) time->tv_sec += slept;
    return result;
}

namespace tallowick {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::SizeIs;

std::string ok(std::string_view body) { return LoopbackServer::answer(200, body); }
// The body is a web page and not JSON, so a client that reads it before looking at the status
// would report the wrong failure.
std::string status(int status) { return LoopbackServer::answer(status, "<html>no</html>"); }
// Announces 999 bytes but sends ten, so both the transfer and the JSON end too early.
const std::string cut_off = "HTTP/1.1 200 OK\r\nContent-Length: 999\r\n\r\n{\"data\": [";

// The blanks belong to the test: the key must arrive at CurseForge as `borrowed`, without them.
const std::string key_answer = ok(R"({"token": " borrowed "})");
// Has the awkward parts of real answers: nulls for the summary and the authors, a whole number
// written as 1.5e7, and a beta beside a release for the same game version. The last file has no
// version type, so its game version has to show that it is for Retail.
const std::string mod =
    R"({"id": 7, "name": "Bartender4", "slug": "bartender4", "summary": null, "authors": null,
    "downloadCount": 1.5e7, "allowModDistribution": false, "latestFilesIndexes": [
    {"gameVersion": "1.15.7", "fileId": 70, "filename": "Old.zip", "releaseType": 1, "gameVersionTypeId": 67408},
    {"gameVersion": "12.1.0", "fileId": 71, "filename": "Beta.zip", "releaseType": 2, "gameVersionTypeId": 517},
    {"gameVersion": "12.1.0", "fileId": 72, "filename": "New.zip", "releaseType": 1, "gameVersionTypeId": null}]})";
const std::string wowi_list = R"([{"id": 7, "title": "Bartender4 Options", "version": "1", "downloads": null,
    "gameVersions": ["12.1.0"], "lastUpdate": 1500000000000}])";
// The wanted add-on is second, so it must be found by its id. Its version is 2 where the list says
// 1, which shows the source of a result.
const std::string wowi_page =
    R"([{"id": 1, "downloadUri": "x"}, {"id": 7, "downloadUri": "y", "version": "2"}])";

// The order of the members matters: the store lives in the folder, and the catalogues use the
// store and the HTTP client. They are destroyed in reverse, so the folder goes last. The played
// services are shared between tests, which is why each test starts by playing its own answers.
class Clients : public testing::Test {
protected:
    PlayedServices& services = PlayedServices::get();
    TemporaryFolder folder;
    AppStore store{folder.path()};
    HttpClient http{"test"};
    Catalogues catalogues{store, http};
    Events events{[](std::string_view, std::string) {}};
    WowClient client{.flavor = Flavor::retail, .addonsPath = "/game/AddOns"};

    void set_personal_key(const char* key) {
        store.update_config([&](AppConfig& config) { config.curseforgeApiKey = key; });
    }
    std::vector<AddonSearchResult> search(const std::string& query, const std::string& provider) {
        return search_addons(
            catalogues, events, client, {.query = query, .provider = provider, .sortField = 6});
    }
    // Collects the key of each CurseForge request in the order of arrival. The value begins 11
    // characters after the start of the header, the length of `x-api-key: `, and ends before the
    // carriage return.
    std::vector<std::string> keys_sent() {
        std::vector<std::string> keys;
        for (const auto& request : services.requests("GET /curseforge/")) {
            const auto begin = request.find("x-api-key: ") + 11;
            keys.push_back(request.substr(begin, request.find('\r', begin) - begin));
        }
        return keys;
    }
};

}  // namespace

TEST_F(Clients, BorrowOneKeyForAllRequests) {
    services.play({{"GET /curseforge_keys/api", key_answer},
        {"GET /curseforge/v1/mods/", ok("{\"data\":" + mod + "}")}});
    std::vector<std::future<CfMod>> requests;
    for (int i = 0; i != 10; ++i) {
        // Each call runs on its own thread, so several may find the key cache empty at once. They
        // still have to share a single request for the key.
        requests.push_back(std::async(std::launch::async,
            [&] { return fetch_curseforge_mod(configured_curseforge_key(catalogues), 7); }));
    }
    // `get` waits for each call and passes on its exception, so the requests are counted only
    // after all calls have ended.
    for (auto& request : requests) EXPECT_EQ(request.get().name, "Bartender4");
    EXPECT_THAT(services.requests("GET /curseforge_keys"), SizeIs(1));
    EXPECT_EQ(keys_sent(), std::vector<std::string>(10, "borrowed"));
}

TEST_F(Clients, RenewTheKeyAfterTwelveHours) {
    services.play({{"GET /curseforge_keys/api", key_answer}});
    auto time = ProxiedKeyCache::Clock::now();
    ProxiedKeyCache keys{.now = [&] { return time; }};
    // The clock stands at 0, 11, 12 and 12 hours. The key is fetched at 0, kept at 11, fetched
    // again once twelve hours are full and then kept, which makes two requests.
    for (const int hours : {0, 11, 1, 0}) {
        time += std::chrono::hours(hours);
        EXPECT_EQ(proxied_curseforge_key(http, keys), "borrowed");
    }
    EXPECT_THAT(services.requests(), SizeIs(2));
}

TEST_F(Clients, FallBackToThePersonalKey) {
    set_personal_key(" mine ");
    const auto fetch = [&] { fetch_curseforge_mod(configured_curseforge_key(catalogues), 7); };

    // CurseForge refuses the borrowed key, so the key service is asked a second time. Sending the
    // same key again would be useless, so the personal key is next, without its blanks.
    services.play({{"GET /curseforge_keys/api", key_answer}, {"GET /curseforge/", status(403)}});
    EXPECT_EQ(failure_of(fetch), "Could not load addon details from CurseForge.");
    EXPECT_THAT(services.requests("GET /curseforge_keys"), SizeIs(2));
    EXPECT_THAT(keys_sent(), ElementsAre("borrowed", "mine"));  // the new key was the same as the old one

    // The key service is down, but the key kept from before still serves. A 404 says nothing
    // against the key, so the personal one is not tried.
    services.play({{"GET /curseforge_keys/api", status(503)}, {"GET /curseforge/", status(404)}});
    EXPECT_EQ(failure_of(fetch), "Could not load addon details from CurseForge.");
    EXPECT_THAT(keys_sent(), ElementsAre("borrowed"));  // the key is not too old
}

TEST_F(Clients, TellWhatWentWrongInTheirOwnWords) {
    const auto access = configured_curseforge_key(catalogues);
    // The order must match that of the sentences in each case below, since both are reached with
    // the same index.
    const std::function<void()> operations[] = {
        [&] { curseforge_get(access, {}); },
        [&] { fetch_curseforge_mod(access, 7); },
        [&] { fetch_curseforge_file(access, 7, 8); },
        [&] { get_addon_changelog(catalogues, client, Provider::curse_forge, "7", "8"); },
        [&] { search("x", "wowinterface"); },
        [&] { get_addon_details(catalogues, client, Provider::wow_interface, "7"); },
        [&] { get_addon_details(catalogues, client, Provider::tuk_ui, "elvui"); },
        [&] { search("https://github.com/a/b", "all"); },
    };
    struct {
        // An empty answer closes the connection without a response, which the clients report as
        // being unable to reach the service.
        std::string answer;
        std::vector<std::string> sentences;
    } const cases[] = {
        {"",
            {"Could not reach CurseForge. Please check your internet connection.",
                "Could not reach CurseForge right now.",
                "Could not reach CurseForge to fetch the addon release.",
                "Could not load changelog from CurseForge.",
                "Could not reach WoWInterface right now.",
                "Could not reach WoWInterface to load addon details.",
                "Could not reach Tukui right now.",
                "Could not reach GitHub right now."}},
        {status(429),
            {"CurseForge is temporarily unavailable (status 429).",
                "Could not load addon details from CurseForge.",
                "Could not find that addon version on CurseForge.",
                "Changelog is currently unavailable on CurseForge.",
                "WoWInterface is temporarily unavailable.",
                "Could not load addon details from WoWInterface.",
                "Tukui is temporarily unavailable.",
                "GitHub rate limit reached. Please wait a minute and try again."}},
        {status(404),
            {"CurseForge is temporarily unavailable (status 404).",
                "Could not load addon details from CurseForge.",
                "Could not find that addon version on CurseForge.",
                "Changelog is currently unavailable on CurseForge.",
                "WoWInterface is temporarily unavailable.",
                "Could not load addon details from WoWInterface.",
                "Tukui is temporarily unavailable.",
                "No published releases found on GitHub for 'a/b'."}},
        {cut_off,
            {"Received an unexpected response from CurseForge.",
                "Received invalid addon details from CurseForge.",
                "Received invalid release metadata from CurseForge.",
                "Could not read changelog from CurseForge.",
                "Received an unexpected catalog response from WoWInterface.",
                "Received invalid addon details from WoWInterface.",
                "Received an invalid addon response from Tukui.",
                "Received an invalid release response from GitHub."}},
    };
    for (const auto& [answer, sentences] : cases) {
        // GitHub answers are remembered, even a 404. Without this, the last operation would repeat
        // the result of the case before.
        catalogues.github.forget("a/b");
        for (std::size_t i = 0; i != sentences.size(); ++i) {
            // The key service keeps working in each case, so the failure comes from the catalogue
            // itself.
            services.play({{"GET /", answer}, {"GET /curseforge_keys/api", key_answer}});
            EXPECT_EQ(failure_of(operations[i]), sentences[i]);
            if (answer != cut_off) continue;
            // This answer arrives whole but has a wrong type and text after its end. It has to
            // lead to the same sentence as the one that was cut off.
            services.play(
                {{"GET /", ok("{\"data\": 1} nonsense")}, {"GET /curseforge_keys/api", key_answer}});
            EXPECT_EQ(failure_of(operations[i]), sentences[i]) << "nonsense";
        }
    }
}

TEST_F(Clients, NameThePersonalKeyWhenThereIsNone) {
    const auto advice = HasSubstr("add a personal API key in Settings");
    services.play({{"GET /curseforge_keys/api", status(503)}});
    EXPECT_THAT(failure_of([&] { search("x", "curseforge"); }), advice);
    EXPECT_THAT(
        failure_of([&] { get_addon_details(catalogues, client, Provider::curse_forge, "7"); }), advice);
    // A token of blanks counts as no token. The service did answer here, so the sentence speaks of
    // the service and does not give the advice.
    services.play({{"GET /curseforge_keys/api", ok("{\"token\": \" \"}")}});
    EXPECT_EQ(
        failure_of([&] { search("x", "curseforge"); }), "CurseForge key service is temporarily unavailable.");
}

TEST_F(Clients, KeepStrangersIdentifiersInTheirPlace) {
    // Question mark and blank are encoded within each part, while the slashes between the parts
    // stay. Left as it is, the question mark would begin the query and cut the path short.
    services.play(
        {{"GET /github_api/repos/a%3Fb/c%20d/e/releases/latest", ok(R"({"tag_name": "1", "html_url": "u",
        "assets": [{"name": "A.zip", "browser_download_url": "z"}]})")}});
    EXPECT_EQ(get_addon_details(catalogues, client, Provider::git_hub, "a?b/c d/e").name, "e");

    // Parts such as `..` would lead to another address of the same service, and encoding does not
    // change dots. These identifiers must fail before a request is sent, which the count of 0 at
    // the end confirms.
    services.play({});
    EXPECT_EQ(failure_of([&] { get_addon_details(catalogues, client, Provider::git_hub, "../user"); }),
        "No published releases found on GitHub for '../user'.");
    EXPECT_EQ(failure_of([&] { get_addon_details(catalogues, client, Provider::wow_interface, ".."); }),
        "Addon was not found on WoWInterface.");
    EXPECT_EQ(failure_of([&] { get_addon_details(catalogues, client, Provider::tuk_ui, "x/../y"); }),
        "Tukui is temporarily unavailable.");
    EXPECT_THAT(services.requests(), SizeIs(0));
}

TEST_F(Clients, SearchOnWhenACatalogueIsDown) {
    // Marks add-on 7 of CurseForge as installed, so its hit gets the asterisk below.
    track_addon(store, "/game/AddOns", {.provider = Provider::curse_forge, .externalId = "7"});
    const PlayedServices::Answers up = {
        {"GET /curseforge_keys/api", key_answer},
        {"GET /curseforge/v1/mods/search", ok("{\"data\":[" + mod + "]}")},
        {"GET /wowinterface/v4/game/WOW/filelist.json", ok(wowi_list)},
    };
    const auto found = [&](const PlayedServices::Answers& answers, const std::string& query = "bartender4") {
        services.play(answers);
        // New catalogues for each search keep an earlier good answer from hiding the broken one.
        Catalogues fresh{store, http};
        std::string last;
        const Events told([&](std::string_view, std::string payload) { last = std::move(payload); });
        const WantedAddons wanted{.query = query, .provider = "all", .sortField = 6, .progressKey = "7"};
        std::vector<std::string> names;
        for (const auto& hit : search_addons(fresh, told, client, wanted))
            names.push_back(hit.name + (hit.installed ? "*" : ""));
        // The end of the last event, from its last bracket on, lists the catalogues that failed.
        // No event means that there was nothing to tell.
        if (!last.empty()) names.push_back(last.substr(last.rfind('[')));
        return names;
    };
    // Add-on 7 on WoWInterface is another one than add-on 7 on CurseForge, which the client has.
    EXPECT_THAT(found(up), ElementsAre("Bartender4*", "Bartender4 Options"));
    // The four ways to fail are no response, an error status, a transfer cut short and JSON that
    // is incomplete.
    for (const auto& broken : {std::string(), status(500), cut_off, ok("[")}) {
        auto answers = up;
        answers["GET /curseforge/v1/mods/search"] = broken;
        EXPECT_THAT(
            // The GitHub add-on in the program's own list.
            found(answers),
            ElementsAre("Bartender4", "Bartender4 Options", R"(["curse_forge"]})"));
        // Now both catalogues fail. The search still gives what the built-in list has and names
        // both.
        answers["GET /wowinterface/v4/game/WOW/filelist.json"] = broken;
        EXPECT_THAT(found(answers), ElementsAre("Bartender4", R"(["curse_forge","wow_interface"]})"));
    }
    // GitHub is only asked for add-ons that are not in the program's own list.
    for (const auto& refusal : {status(403), cut_off}) {
        auto answers = up;
        answers["GET /github_api/search/repositories"] = refusal;
        // CurseForge found something, so the failure of GitHub is not mentioned.
        EXPECT_THAT(found(answers, "my frames"), ElementsAre("Bartender4*"));
        // With no hit left, the player has to learn that GitHub could not be asked, as the add-on
        // may be there.
        answers["GET /curseforge/v1/mods/search"] = ok("{\"data\":[]}");
        EXPECT_THAT(found(answers, "my frames"), ElementsAre(R"(["git_hub"]})"));
    }
}

TEST_F(Clients, ReadWhatCurseForgeSends) {
    // The slug is in mixed case and the description has no answer, so the details must cope with
    // both. The changelog is there for file 72 alone.
    services.play({
        {"GET /curseforge_keys/api", key_answer},
        {"GET /curseforge/v1/games/1/version-types",
            ok(R"({"data": [{"id": 5, "slug": "WoW-Retail", "name": ""}]})")},
        {"GET /curseforge/v1/mods/7", ok("{\"data\":" + mod + "}")},
        {"GET /curseforge/v1/mods/7/files/72/changelog", ok("{\"data\": \"<p>New</p>\"}")},
    });
    // The identifier is read as a number and written anew, so `+7` becomes `7`.
    const auto details = get_addon_details(catalogues, client, Provider::curse_forge, "+7");
    EXPECT_EQ(details.externalId, "7");
    EXPECT_EQ(details.downloadCount, 15'000'000u);
    // File 72 is the release for 12.1.0. The beta has the same game version, and file 70 is for
    // 1.15.7.
    EXPECT_EQ(details.latestVersion, "New.zip");
    // The author does not allow distribution by others, so the player gets a page for downloading
    // by hand.
    EXPECT_EQ(details.manualDownloadUrl, "https://www.curseforge.com/wow/addons/bartender4/download/72");
    // 12.1.0 belongs to two files but is listed once.
    EXPECT_THAT(details.gameVersions, ElementsAre("12.1.0", "1.15.7"));
    EXPECT_THAT(details.files, SizeIs(3));  // none has the type 5
    EXPECT_EQ(details.description, "");     // the request was refused, so the summary is used

    // There is no version called `none`, so the changelog of the suitable file, 72, is given.
    EXPECT_EQ(get_addon_changelog(catalogues, client, Provider::curse_forge, "7", "none"), "<p>New</p>");
    client.flavor = Flavor::forever;
    EXPECT_EQ(failure_of([&] { get_addon_changelog(catalogues, client, Provider::curse_forge, "7", {}); }),
        "No release notes found for this WoW version.");

    // Tells whether a text is accepted as an answer with one add-on. Only a JsonError counts as a
    // refusal.
    const auto reads = [](std::string text) {
        try {
            read_json<ApiResponse<CfMod>>(text);
            return true;
        } catch (const JsonError&) {
            return false;
        }
    };
    EXPECT_TRUE(reads(R"({"data": {"id": 1, "name": "", "slug": ""}, "more": 1} )"));
    // Wrong are a fraction as id, null or nothing as data, a missing slug and a repeated id.
    // Unknown fields and a blank at the end were accepted above.
    for (const char* wrong : {R"({"data": {"id": 12.0, "name": "", "slug": ""}})",
             R"({"data": null})",
             "{}",
             R"({"data": {"id": 1, "name": ""}})",
             R"({"data": {"id": 1, "id": 1, "name": "", "slug": ""}})"}) {
        EXPECT_FALSE(reads(wrong)) << wrong;
    }
}

TEST_F(Clients, SearchWithTheNumberThatCurseForgeHasForTheFlavor) {
    // The text ends just before the number, and the answers below add `&` after it, so that 5 and
    // 517 are told apart as whole numbers.
    const std::string asked = "GET /curseforge/v1/mods/search?gameId=1&classId=1&gameVersionTypeId=";
    services.play({{"GET /curseforge_keys/api", key_answer},
        {"GET /curseforge/v1/games/1/version-types",
            ok(R"({"data": [{"id": 5, "slug": "wow-retail", "name": ""}]})")},
        {asked + "517&", status(400)},
        {asked + "5&", ok("{\"data\":[" + mod + "]}")}});
    // A search with 517 gets status 400, so a hit proves that the number 5 from the service was
    // used.
    EXPECT_THAT(search("", "curseforge"), SizeIs(1));

    const auto builtIn = traits_of(Flavor::classic_anniversary).curseforge.builtInTypeId;
    services.play({{"GET /curseforge_keys/api", key_answer},
        {"GET /curseforge/v1/games/1/version-types",
            ok(R"({"data": [{"id": 67408, "slug": "wow-classic", "name": ""},
                {"id": )" +
                std::to_string(builtIn) + R"(, "slug": "renamed", "name": ""}]})")}});
    const auto access = configured_curseforge_key(catalogues);
    // The built-in number is still in the service's list and is kept, although its entry now has
    // another name.
    EXPECT_EQ(curseforge_version_type_id(access, Flavor::classic_anniversary), builtIn);
}

TEST_F(Clients, AskTheMirrorForPopularAddons) {
    const auto popular = [&] {
        return search_addons(catalogues, events, client, {.query = "weak auras", .sortField = 2});
    };
    // The blank after `retail` ends the address in the request line, so a further parameter would
    // not match. Records come as objects or as arrays: the object lacks fields and the last array
    // has nine elements instead of ten, so both are dropped while the good one between them stays.
    services.play(
        {{"GET /server/api/v1/cf/mods/search?gameId=1&index=0&pageSize=50&sortField=2&sortOrder=desc"
          "&searchFilter=weak%20auras&flavor=retail ",
            ok(R"({"data": [{"id": 1, "name": "Bad", "provider": null}, [2, "Good", "good", "", -5, [], [], null, null, null],
            [3, "Short", "short", "", 1, [], [], null, null]]})")}});
    const auto hits = popular();
    ASSERT_THAT(hits, SizeIs(1));
    EXPECT_EQ(hits[0].name, "Good");
    // The count of -5 does not fit an unsigned number and becomes 0 without costing the whole
    // record.
    EXPECT_EQ(hits[0].downloadCount, 0u);

    // The mirror has nothing, so CurseForge is asked. Its three searches give the same add-on,
    // which must be shown once.
    services.play({{"GET /curseforge_keys/api", key_answer},
        {"GET /server/", ok("{\"data\": []}")},
        {"GET /curseforge/v1/mods/search", ok("{\"data\":[" + mod + "]}")}});
    EXPECT_THAT(popular(), SizeIs(1));
    EXPECT_THAT(
        // The main search, featured add-ons, the exact name.
        services.requests("GET /curseforge/v1/mods/search"),
        SizeIs(3));
}

TEST_F(Clients, KeepTheWowInterfaceCatalogueUpToDate) {
    services.play({{"GET /wowinterface/v4/game/WOW/filelist.json", ok(wowi_list)},
        {"GET /wowinterface/v4/game/WOW/filedetails/7.json", ok(wowi_page)}});
    EXPECT_EQ(search("options", "wowinterface").at(0).latestVersion, "1");
    EXPECT_EQ(get_addon_details(catalogues, client, Provider::wow_interface, "7").latestVersion, "2");
    // Opening the details has also renewed the entry in the kept list, without loading the list
    // again.
    EXPECT_EQ(search("options", "wowinterface").at(0).latestVersion, "2");
    EXPECT_THAT(services.requests("GET /wowinterface/v4/game/WOW/filelist.json"), SizeIs(1));

    // The program may stay open for days. While the service cannot be reached, the old list is used.
    auto later = [&, time = WowInterfaceCatalogue::Clock::now()](int minutes) mutable {
        time += std::chrono::minutes(minutes);
        catalogues.wowinterface.now = [time] { return time; };
        return search("options", "wowinterface").at(0).latestVersion;
    };
    services.play({{"GET /wowinterface/v4/game/WOW/filelist.json", status(503)}});
    // The list lasts three hours. After 178 minutes nothing is asked; after 181 the service is
    // asked, fails and the old list stays.
    EXPECT_EQ(later(178), "2");
    EXPECT_THAT(services.requests(), IsEmpty());
    EXPECT_EQ(later(3), "2");
    EXPECT_THAT(services.requests(), SizeIs(1));
    services.play({{"GET /wowinterface/v4/game/WOW/filelist.json", ok(wowi_list)}});
    // A failed attempt is not repeated for five minutes. After four the old list still serves, and
    // after six the new one with version 1 is loaded.
    EXPECT_EQ(later(4), "2");
    EXPECT_EQ(later(2), "1");

    // A list that has lost half of its add-ons is not accepted. The program soon asks again.
    const auto options = wowi_list.substr(1, wowi_list.size() - 2);
    const auto listed = [&](int minutes, const std::string& entries) {
        services.play({{"GET /wowinterface/v4/game/WOW/filelist.json", ok("[" + entries + "]")}});
        later(minutes);
        return fetch_wowinterface_catalog(http, catalogues.wowinterface)->size();
    };
    // From three entries, an empty list and a list of one are refused. Two entries are more than
    // half and are accepted. A refusal shortens the wait to five minutes, so the later steps need
    // only 5 instead of 180.
    EXPECT_EQ(listed(180, options + R"(,{"id":8},{"id":9})"), 3u);
    EXPECT_EQ(listed(180, ""), 3u);
    EXPECT_EQ(listed(5, options), 3u);
    EXPECT_EQ(listed(5, options + R"(,{"id":8})"), 2u);

    // If one record is damaged, only that one is left out. Numbers may be written with or without quotes.
    services.play({{"GET /wowinterface/v4/game/WOW/filelist.json",
        ok(R"([{"id": null}, {"id": "8", "version": 1.50, "downloads": "12", "lastUpdate": "9"}, {"id": 9, "title": []}])")}});
    // Starts with no entries, so the check against an earlier size cannot refuse this short list.
    WowInterfaceCatalogue fresh;
    const auto entries = fetch_wowinterface_catalog(http, fresh);
    ASSERT_THAT(*entries, SizeIs(1));
    EXPECT_EQ(entries->front().id, 8u);
    // The version keeps the digits as they were sent. Read as a number, 1.50 would lose its last
    // zero.
    EXPECT_EQ(entries->front().version, "1.50");
    EXPECT_EQ(entries->front().downloads, 12u);

    // There is no older list to fall back on, so an empty one is an error and not a catalogue
    // without add-ons.
    services.play({{"GET /wowinterface/v4/game/WOW/filelist.json", ok("[]")}});
    WowInterfaceCatalogue unread;
    EXPECT_THROW(fetch_wowinterface_catalog(http, unread), Failure);
}

TEST_F(Clients, AskAnewAfterTheMachineHasSlept) {
    // Returns how many requests one search has caused, since `play` starts the record of requests
    // anew.
    const auto asked = [&] {
        services.play({{"GET /wowinterface/v4/game/WOW/filelist.json", ok(wowi_list)}});
        search("options", "wowinterface");
        return services.requests().size();
    };
    EXPECT_EQ(asked(), 1u);
    EXPECT_EQ(asked(), 0u);
    // Eight hours are more than the three for which the list lasts. A clock that stops during
    // sleep would give 0 requests here.
    slept += 8 * 3600;
    EXPECT_EQ(asked(), 1u);
}

TEST(WowInterface, RanksAndPagesItsCatalogue) {
    std::vector<WowiEntry> entries;
    const auto add = [&](std::uint64_t id, std::string title, std::string author = "") {
        WowiEntry entry;
        entry.id = id;
        entry.title = std::move(title);
        entry.author = std::move(author);
        // The id is also the number of downloads, which decides between equally good matches.
        entry.downloads = id;
        entry.gameVersions = {"1.15.4"};
        entries.push_back(std::move(entry));
    };
    add(9, "Other", "Boss Mods");
    add(8, "Mods of the Boss");
    add(7, "Big boss mods");
    add(6, "Boss Mods Extra");
    add(5, "BossMods!");
    add(4, "Mods", "The Boss");
    prepare_wowinterface_search(entries);
    const auto found = [&](std::string_view query, Flavor flavor, std::uint32_t page) {
        std::vector<std::string> ids;
        for (const auto& hit : search_wowinterface_catalog(
                 entries, {.query = std::string(query), .flavor = flavor, .page = page})) {
            ids.push_back(hit.externalId);
        }
        return ids;
    };
    // Add-on 5 is the query itself once blanks and signs are ignored, and 6 begins with it. 8 and
    // 7 have both words in the title, so downloads decide. 9 has the most downloads but comes
    // later, because it needs the author to match, as does 4.
    EXPECT_THAT(found(" BOSS mods ", Flavor::classic_era, 0), ElementsAre("5", "6", "8", "7", "9", "4"));
    EXPECT_THAT(found("boss", Flavor::retail, 0), ElementsAre());
    EXPECT_THAT(found("boss", Flavor::forever, 0), ElementsAre());
    entries[2].gameVersions.push_back("12.0.7");  // WoW Forever loads add-ons for Retail
    EXPECT_THAT(found("boss", Flavor::forever, 0), ElementsAre("7"));

    while (entries.size() != 30) add(1, "Filler");
    // Pages are counted from 0 and hold 24 entries, so 30 entries leave 6 for the second and none
    // for the third. The unknown flavor hides nothing.
    EXPECT_THAT(found("", Flavor::unknown, 0), SizeIs(24));
    EXPECT_THAT(found("", Flavor::unknown, 1), SizeIs(6));
    EXPECT_THAT(found("", Flavor::unknown, 2), SizeIs(0));
}

TEST_F(Clients, CallAGithubAddonAsThePlayerKnowsIt) {
    // This repository is in the program's own list, which supplies the name and the summary. For
    // others the name is the part after the slash.
    const auto listed = github_addon({.repo = "DeadlyBossMods/DBM-Retail", .version = "12.0.9"});
    EXPECT_EQ(listed.name, "Deadly Boss Mods (DBM)");
    EXPECT_EQ(listed.summary, "Raid and dungeon boss timers, alerts, and voice warnings.");
    const auto other = github_addon({.repo = "me/MyBars", .version = "12.0.9", .notes = "12.0.9"});
    EXPECT_EQ(other.name, "MyBars");
    EXPECT_EQ(other.summary, "");  // the search or the installed folder already has it
}

TEST_F(Clients, ChooseTheArchiveOfAGithubRelease) {
    // Plays a release with the given assets, separated by blanks, and returns the names of the
    // chosen archives in order, or the error sentence. An empty manifest means that release.json
    // cannot be loaded.
    const auto chosen = [&](Flavor flavor, std::string manifest, std::string assets) {
        std::string release = R"({"tag_name": "v1", "html_url": "u", "body": "First\r\nSecond", "assets": [)";
        for (const auto name : split(assets, ' ')) {
            const auto url = services.address("/files/" + std::string(name));
            release +=
                "{\"name\": \"" + std::string(name) + "\", \"browser_download_url\": \"" + url + "\"},";
        }
        // Each asset ends with a comma, and the last comma becomes the closing bracket. This needs
        // at least one asset, or the opening bracket would be overwritten.
        release.back() = ']';
        services.play({{"GET /github_api/repos/a/b/releases/latest", ok(release + "}")},
            {"GET /files/release.json", manifest.empty() ? status(404) : ok(manifest)}});
        std::string file;
        const auto failure = failure_of([&] {
            // Each call has its own store of answers. With a shared one, the release of the first
            // call would be remembered for the following ones.
            GithubAnswers answers(TemporaryFile(folder.path()).path());
            const auto asset = github_release_asset(http, answers, "a/b", flavor);
            EXPECT_EQ(asset.notes, "First\r\nSecond");
            std::vector<std::string> names;
            for (const auto& archive : asset.archives) names.push_back(fs::path(archive).filename());
            file = join(names, " ");
        });
        return file.empty() ? failure : file;
    };
    // N and R are both for Retail, but R comes with its libraries and is preferred. M has no
    // libraries either but is the only one for its flavor, so it is taken.
    const std::string flavors = R"({"releases": [
        {"filename": "C.zip", "nolib": null, "metadata": [{"flavor": "classic", "interface": 11507}]},
        {"filename": "N.zip", "nolib": true, "metadata": [{"flavor": "mainline"}]},
        {"filename": "R.zip", "nolib": false, "metadata": [{"flavor": "MAINLINE"}, {"flavor": "cata"}]},
        {"filename": "M.zip", "nolib": true, "metadata": [{"flavor": "mists"}]}]})";
    const std::string all = "C.zip N.zip R.zip M.zip release.json";
    // The interface number counts as well as the flavor: 110207 is too old for Retail, while 20504
    // suits the other entry.
    const std::string old = R"({"releases": [
        {"filename": "O.zip", "metadata": [{"flavor": "mainline", "interface": 110207}, {"flavor": "bcc", "interface": 20504}]}]})";
    EXPECT_EQ(chosen(Flavor::retail, old, "O.zip release.json"),
        "'a/b' does not include a build for Retail in its latest release.");
    EXPECT_EQ(chosen(Flavor::classic_anniversary, old, "O.zip release.json"), "O.zip");
    EXPECT_EQ(chosen(Flavor::retail, flavors, all), "R.zip");
    EXPECT_EQ(chosen(Flavor::classic_era, flavors, all), "C.zip");
    EXPECT_EQ(chosen(Flavor::classic, flavors, all), "M.zip");
    EXPECT_EQ(chosen(Flavor::classic_anniversary, flavors, all),
        "'a/b' does not include a build for " + std::string(traits_of(Flavor::classic_anniversary).label) +
            " in its latest release.");
    EXPECT_EQ(chosen(Flavor::forever, flavors, all),
        "'a/b' does not include a build for WoW Forever in its latest release.");
    // The manifest does not mention X.zip, the release's one archive, so it cannot rule it out.
    EXPECT_EQ(chosen(Flavor::retail, flavors, "X.zip release.json"), "X.zip");
    // Without metadata, nothing speaks against the archive, so it is accepted even for WoW
    // Forever.
    EXPECT_EQ(
        chosen(Flavor::forever, R"({"releases": [{"filename": "R.zip", "metadata": null}]})", all), "R.zip");
    // With no manifest, all zip archives are candidates in their order, and those without
    // libraries move to the end. The ending may be in capitals.
    EXPECT_EQ(chosen(Flavor::retail, "", "A-nolib.zip A.ZIP B.zip release.json"), "A.ZIP B.zip A-nolib.zip");
    EXPECT_EQ(chosen(Flavor::retail, "", "A-NoLib.zip"), "A-NoLib.zip");
    EXPECT_EQ(chosen(Flavor::retail, "", "A.7z notes.txt"),
        "No downloadable addon .zip was found in the latest release of 'a/b'.");
}

TEST_F(Clients, SpendFewOfTheRequestsThatGithubAllows) {
    const auto release = [&](const char* version) {
        return ok(R"({"tag_name": ")" + std::string(version) +
                  R"(", "html_url": "u", "assets": [{"name": "A.zip", "browser_download_url": "z"}]})");
    };
    std::uint64_t time = unix_time_secs();
    const auto version = [&](const char* file = "answers.json") {  // a new session each time
        // The answers are read from the file anew, so a result that is remembered here was kept on
        // disk.
        GithubAnswers answers(folder.path() / file, [&] { return time; });
        return github_release_asset(http, answers, "a/b", Flavor::retail).version;
    };
    const auto play = [&](const std::string& answer) {
        services.play({{"GET /github_api/repos/a/", answer}});
    };
    play(release("1"));
    EXPECT_EQ(version(), "1");
    play(release("2"));
    // After 59 minutes the kept answer is used, and after 60 GitHub is asked again. Together this
    // makes one request since the last `play`.
    time += 59 * 60;
    EXPECT_EQ(version(), "1");
    time += 60;
    EXPECT_EQ(version(), "2");
    EXPECT_THAT(services.requests(), SizeIs(1));

    time += 2 * 3600;
    // Asks with a store that has no answers, so the refusal itself becomes visible. The reset time
    // is built from the real clock and not from `time`.
    const auto refuse = [&](const std::string& headers) {
        const auto reset = std::to_string(std::time(nullptr) + 1790);
        play(LoopbackServer::answer(403, "{}", "x-ratelimit-reset: " + reset + "\r\n" + headers));
        return failure_of([&] { version("none.json"); });
    };
    const auto wait = [](const std::string& time) {
        return "GitHub rate limit reached. Please wait " + time + " and try again.";
    };
    // 1790 seconds are just under 30 minutes and are rounded up. With 17 requests remaining, the
    // reset time is not the reason for the refusal, so a minute is advised unless `retry-after`
    // gives a time: 120 seconds are 2 minutes.
    EXPECT_EQ(refuse("x-ratelimit-remaining: 0\r\n"), wait("30 minutes"));
    EXPECT_EQ(refuse("x-ratelimit-remaining: 17\r\n"), wait("a minute"));
    EXPECT_EQ(refuse("x-ratelimit-remaining: 17\r\nretry-after: 120\r\n"), wait("2 minutes"));
    EXPECT_EQ(version(), "2");  // better than no answer
    // But without a connection, the player must not be told that it is the newest one.
    play("");
    EXPECT_EQ(failure_of([&] { version(); }), "Could not reach GitHub right now.");
    // The kept answer is now more than a day old and no longer stands in for a refused one.
    time += 24 * 3600;
    EXPECT_EQ(refuse("x-ratelimit-remaining: 17\r\n"), wait("a minute"));
    EXPECT_EQ(failure_of([&] { version(); }), wait("a minute"));

    play(status(404));
    EXPECT_EQ(failure_of([&] { version(); }), "No published releases found on GitHub for 'a/b'.");
    // That there is no release is remembered too, so the second call sends no request.
    EXPECT_EQ(failure_of([&] { version(); }), "No published releases found on GitHub for 'a/b'.");
    EXPECT_THAT(services.requests(), SizeIs(1));
}

TEST_F(Clients, FindTheArchiveOfAReleaseThatWasJustBeingPublished) {
    GithubAnswers answers(folder.path() / "answers.json");
    const auto play = [&](const std::string& assets) {
        services.play({{"GET /github_api/repos/a/b/",
            ok(R"({"tag_name": "1", "html_url": "u", "assets": [)" + assets + "]}")}});
    };
    const auto ask = [&] { return github_release_asset(http, answers, "a/b", Flavor::retail).version; };
    // A release without an archive must not be remembered, or the archive added a moment later
    // would stay hidden for an hour.
    play("");
    EXPECT_EQ(
        failure_of([&] { ask(); }), "No downloadable addon .zip was found in the latest release of 'a/b'.");
    play(R"({"name": "A.zip", "browser_download_url": "z"})");
    EXPECT_EQ(ask(), "1");
}

TEST_F(Clients, ForgetAllThatGithubToldOfARepository) {
    GithubAnswers answers(folder.path() / "answers.json");
    // Two repositories with two tags each, the empty one and `1`, make four requests if nothing is
    // known.
    const auto ask = [&] {
        services.play({{"GET /github_api/repos/", ok(R"({"tag_name": "1", "html_url": "u"})")}});
        for (const auto repository : {"a/b", "a/bc"}) {
            for (const auto tag : {"", "1"}) answers.get(http, repository, tag);
        }
        return services.requests().size();
    };
    EXPECT_EQ(ask(), 4);
    EXPECT_EQ(ask(), 0);
    // The case of letters is ignored and both tags go. `a/bc` only begins alike and must stay, so
    // two requests are needed and not four.
    answers.forget("A/b");
    EXPECT_EQ(ask(), 2);
}

TEST(CurseForgeFiles, SuitFlavorAndChannel) {
    const std::vector<CfFileIndex> files = {
        {"12.0.5", 1, "alpha", 3, std::nullopt},
        {"12.0.1", 2, "beta", 2, 517},
        {"11.2.7", 5, "for an older version", 1, 517},
        {"12.0.0", 3, "release", 1, std::nullopt},
        {"1.15.7", 4, "old", 3, std::nullopt},
    };
    // Gives 0 if no file suits, which is not the id of a file in this list.
    const auto pick = [&](Flavor flavor, ReleaseChannel channel) {
        const auto* file = pick_file_index_for_flavor(files, 517, flavor, channel);
        return file ? file->fileId : 0;
    };
    // The release for 12.0.0 wins over the beta and the alpha for later versions, and over the
    // release for 11.2.7. A wider channel lets the beta and then the alpha come first.
    EXPECT_EQ(pick(Flavor::retail, ReleaseChannel::release), 3u);
    EXPECT_EQ(pick(Flavor::retail, ReleaseChannel::beta), 2u);
    EXPECT_EQ(pick(Flavor::retail, ReleaseChannel::alpha), 1u);
    EXPECT_EQ(pick(Flavor::unknown, ReleaseChannel::release), 5u);
    const std::vector<CfFileIndex> beta = {{"12.0.0", 2, "", 2, 517}, {"11.0.2", 1, "", 1, 517}};
    // A beta for the current game is better than a release for an older one, even if only releases
    // were wanted.
    EXPECT_EQ(pick_file_index_for_flavor(beta, 517, Flavor::retail, ReleaseChannel::release)->fileId, 2u);
    // The one file for this flavor is an alpha, and it is taken rather than nothing.
    EXPECT_EQ(pick_file_index_for_flavor(files, 0, Flavor::classic_era, ReleaseChannel::release)->fileId, 4u);
    EXPECT_EQ(pick_file_index_for_flavor(files, 0, Flavor::forever, ReleaseChannel::alpha), nullptr);
    const std::vector<CfFileIndex> old = {{"5.5.0", 3, "", 1, 79434},
        {"1.15.7", 2, "", 1, 67408},
        {"10.2.7", 1, "", 1, 517},
        {"1.15.7", 0, "", 1, 67408}};
    // Versions are listed from new to old by their numbers, and 1.15.7 appears once although two
    // files have it.
    EXPECT_THAT(versions_of(old, 517, Flavor::retail), ElementsAre("10.2.7", "5.5.0", "1.15.7"));

    const std::vector<CfFileIndex> unsorted = {{"4.4.2", 9, "", 1, 77522},
        {"12.0.7", 9, "", 1, 517},
        {"12.1.5", 9, "", 1, 517},
        {"11.2.7", 9, "", 1, 517},
        {"12.1.7", 8, "", 1, 517}};
    const auto* newest = pick_file_index_for_flavor(unsorted, 517, Flavor::retail, ReleaseChannel::release);
    // File 8 has the newer game version, yet file 9 is picked, together with the highest of its
    // own versions. The list of versions covers all files and ends after three.
    EXPECT_EQ(std::pair(newest->fileId, newest->gameVersion), std::pair(9u, std::string("12.1.5")));
    EXPECT_THAT(versions_of(unsorted, 517, Flavor::retail, 3), ElementsAre("12.1.7", "12.1.5", "12.0.7"));

    std::vector<CfFileIndex> classic = {{"4.4.2", 6, "cata", 1, 77522}, {"5.5.4", 5, "mists", 1, 79434}};
    const auto pickClassic = [&] {
        return pick_file_index_for_flavor(classic, 79434, Flavor::classic, ReleaseChannel::release)->fileId;
    };
    // The file for the present Classic version is preferred although the other has a higher id.
    // Once it is removed, the older one is accepted.
    EXPECT_EQ(pickClassic(), 5u);
    classic.pop_back();
    EXPECT_EQ(pickClassic(), 6u);
}

}  // namespace tallowick
