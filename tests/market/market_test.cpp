/*
 * Follows prices from the add-on's saved file to what is shown, searched, drawn as candles and
 * uploaded, with a server inside the test. The fixture writes scans into a temporary game folder,
 * answers requests from a map and records what arrives. Market keeps its knowledge in memory and
 * in the store's folder, so a second Market on the same store plays a restart of the program. File
 * times are set by hand, because the time at which a price was seen is worked out from them. The
 * tests without the fixture hand items straight to candles, search, catalogue and profits.
 */
#include <gmock/gmock.h>

#include <map>

#include "app_config.h"
#include "clock.h"
#include "failure_of.h"
#include "gzip.h"
#include "item_candles.h"
#include "loopback_server.h"
#include "market_catalogue.h"
#include "market_search.h"
#include "market_snapshot.h"
#include "market_upload.h"
#include "time_zone.h"
#include "write_file.h"

namespace tallowick {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::SizeIs;

// A test fills the answers and writes its scans before it calls the market. Nobody is signed in
// until sign_in(), and a request without a matching answer gets status 404.
class MarketTest : public testing::Test {
protected:
    MarketTest() {
        client.id = client.path = folder.path() / "game";
        client.addonsPath = folder.path() / "game/Interface/AddOns";
        client.flavor = Flavor::classic_era;
        use_server(server.address());
    }

    void use_server(const std::string& address) {
        // The address gets a blank on both sides and two slashes at its end, so the requests of
        // these tests arrive only if these are stripped.
        store.update_config([&](AppConfig& config) { config.marketServerUrl = " " + address + "// "; });
    }

    void sign_in() {
        store.update_config(
            [&](AppConfig& config) { config.authSession = {"t", {1, "sub", "Player#1", 0}, 5}; });
    }

    // Realms with prices by item, seen on a day of the world.
    void scan(const std::map<std::string, std::map<int, int>>& realms,
        std::uint32_t day = market_day(unix_time_secs())) {
        // Each price is written twice, as the current one and as that of the given day. The day
        // decides how old the price is, together with the file's time.
        std::string text = "AUCTIONATOR_PRICE_DATABASE = {\n";
        for (const auto& [realm, items] : realms) {
            text += "[\"" + realm + "\"] = {";
            for (const auto& [item, price] : items) {
                const auto copper = std::to_string(price);
                text += "[\"" + std::to_string(item) + "\"] = {m = " + copper + ", h = {[\"" +
                        std::to_string(day) + "\"] = " + copper + "}},";
            }
            text += "},\n";
        }
        // The file is replaced as a whole, so items of an earlier scan are gone from it. Each scan
        // gets a time one second later than the last, because a file of equal size and time would
        // count as unchanged. The 1000 seconds keep these times in the past.
        write_file(scanned(), text + "}");
        set_time_of_scan(unix_time_secs() - 1000 + ++scans);
    }
    void set_time_of_scan(std::uint64_t time) const {
        fs::last_write_time(scanned(),
            std::chrono::file_clock::from_sys(std::chrono::sys_seconds(std::chrono::seconds(time))));
    }
    fs::path scanned() const { return folder.path() / "game/WTF/Account/ONE/SavedVariables/Auctionator.lua"; }

    std::string serve(const std::string& request) {
        // The server calls this while the test may be reading the same lists, so both this and
        // count() take the lock.
        const std::lock_guard guard(lock);
        const auto line = request.substr(0, request.find(" HTTP/"));
        // The query is cut off for count(), but the answers below are compared with the whole
        // line.
        requests.push_back(line.substr(0, line.find('?')));
        // std::greater puts a longer beginning before the shorter one that it extends. The first
        // match decides, so an answer for one realm's market goes before the answer for all
        // markets.
        for (const auto& [beginning, body] : answers) {
            if (!line.starts_with(beginning)) continue;
            // A refused upload is not recorded. With a limit of 2, the third gets status 503, and
            // clearing the list makes room again.
            if (line.starts_with("POST") && uploads.size() == mostUploads)
                return LoopbackServer::answer(503, "");
            if (line.starts_with("POST"))
                uploads.push_back(
                    from_gzip(request.substr(request.find("\r\n\r\n") + 4), 1 << 20).value_or("?"));
            // An empty body stands for a server that fails, with status 500. An upload that ends
            // this way has already been recorded above.
            return LoopbackServer::answer(body.empty() ? 500 : 200, body);
        }
        return LoopbackServer::answer(404, "");
    }

    int count(std::string_view line) {
        const std::lock_guard guard(lock);
        // Requests are compared whole, so the line must be the method and the path without a
        // query.
        return std::ranges::count(requests, line);
    }

    TemporaryFolder folder;
    AppStore store{folder.path()};
    HttpClient http{"Tallowick/0.1.0"};
    WowClient client;
    int scans = 0;
    std::mutex lock;
    std::map<std::string, std::string, std::greater<>> answers;  // by the beginning of a request
    std::vector<std::string> requests, uploads;
    std::size_t mostUploads = 1000;  // more are refused
    // The callback uses the lock, the answers and the lists, so the server has to stand below
    // them: members are destroyed from the last to the first, and it must stop before they go.
    LoopbackServer server{[this](const std::string& request) { return serve(request); }};
    Market market{store, http};
};

TEST_F(MarketTest, ShowsNothingWhereNothingIsKnown) {
    // WoW Forever has a number where other clients have the realm's name.
    write_file(folder.path() / "game/WTF/Account/ONE/70/Alda-Storm/AddOns.txt", "");
    // The character's folder alone yields no realm to choose, and its number must not turn up as
    // one.
    const auto snapshot = read_market_snapshot(market, client, std::nullopt, std::nullopt);
    EXPECT_EQ(write_json(snapshot),
        R"({"hasData":false,"hasLocalScan":false,"source":"","realms":[],"activeRealm":"","activeRuleset":"",)"
        R"("lastScannedAt":null,"lastAutoUploadedAt":null,"totalScannedItems":0,"items":[],"cooldownProfits":[]})");
    // An unknown item gives an empty list and no failure.
    EXPECT_THAT(get_item_candles(market, client, std::nullopt, 1, std::nullopt).candles, IsEmpty());
}

TEST_F(MarketTest, ShowsStaplesAndFollowedItemsWithWhatCraftsEarn) {
    scan({{"Firemaw Horde",
              {{13468, 900000}, {14256, 10000}, {14342, 30000}, {12345, 5}, {7077, 100}, {7068, 20}}},
        {"Small", {{1, 1}}}});
    // A followed item without a name is shown by its number, and its second entry is ignored. Item
    // 13468 is a staple already and keeps its category, and item 9 has no price and is left out.
    const std::vector<MarketListItem> extra = {
        {12345, " ", {}}, {12345, "again", {}}, {13468, "staple", {}}, {9, "unknown", {}}};
    // The chosen realm is found although its capitals differ, and the answer uses the spelling of
    // the scan.
    const auto snapshot = read_market_snapshot(market, client, "firemaw-horde", extra);
    EXPECT_EQ(snapshot.activeRealm, "Firemaw-Horde");
    EXPECT_EQ(snapshot.source, "local");
    std::vector<std::string> names;
    for (const auto& item : snapshot.items) names.push_back(item.name + "/" + item.category);
    EXPECT_THAT(names,
        ElementsAre("Mooncloth/Cooldowns & Mats",
            "Felcloth/Cooldowns & Mats",
            "Elemental Fire/Cooldowns & Mats",
            "Heart of Fire/Cooldowns & Mats",
            "Black Lotus/Herbs & Flasks",
            "Item #12345/Custom"));
    // Mooncloth brings 30000 and takes two Felcloth at 10000 each, which leaves 10000.
    ASSERT_THAT(snapshot.cooldownProfits, SizeIs(2));
    EXPECT_EQ(write_json(snapshot.cooldownProfits[0]),
        R"({"name":"Mooncloth","matchKey":"mooncloth","profession":"Tailoring","outputCopper":30000,)"
        R"("reagentCopper":20000,"profitCopper":10000,"reagentsSummary":"2x Felcloth","oldPrices":[]})");
    // Three Elemental Fire at 20 bring 60, and the Heart of Fire costs 100. A loss is listed too,
    // below the gains, so the number must be signed.
    EXPECT_EQ(snapshot.cooldownProfits[1].profitCopper, -40);

    // A realm without any of them shows what is traded most.
    EXPECT_THAT(read_market_snapshot(market, client, "Small", extra).items, SizeIs(1));
}

constexpr auto realmList =
    R"([{"region":"eu","ruleset":"default","realm":"Firemaw Horde","itemCount":5,"lastUpdated":9},
    {"region":"us","ruleset":"default","realm":"Empty","itemCount":9,"lastUpdated":9}])";
constexpr auto firemaw =
    R"({"items":[{"id":13468,"c":700,"q":3,"candles":[["2026-11-14",600,800,700]]}],"lastUpdated":4000000000})";

TEST_F(MarketTest, JoinsTheServersMarketWithTheScansAndAsksOnceInThreeMinutes) {
    answers = {
        {"GET /api/v1/realms", realmList}, {"GET /api/v1/market?flavor=classic_era&region=eu", firemaw}};
    // The server's candle is of 2026-11-14, which is day 2509. The scan is one day older, so the
    // server's 700 counts and not the 900.
    scan({{"Firemaw Horde", {{13468, 900}, {14342, 30000}}}}, 2508);
    {
        // This Market ends with the block, so what it holds in memory is lost and the one below
        // must get its data from the store's folder.
        Market first(store, http);
        for (const auto* realm : {"Firemaw-Horde", "Empty", "Empty", "Firemaw-Horde"}) {
            read_market_snapshot(first, client, realm, std::nullopt);
        }
        EXPECT_EQ(
            count("GET /api/v1/realms"), 1);  // a realm without a market is not asked for again and again
        // Item 14342 comes from the scan alone and the price of 13468 from the server, which makes
        // the source "hybrid".
        const auto snapshot = read_market_snapshot(first, client, "Firemaw-Horde", std::nullopt);
        EXPECT_EQ(snapshot.source, "hybrid");
        EXPECT_THAT(snapshot.realms, ElementsAre("Firemaw-Horde", "Empty"));
        EXPECT_EQ(snapshot.items.back().currentCopper, 700u);  // the server's is newer
        EXPECT_EQ(snapshot.lastScannedAt, 4000000000u);
    }
    // Without the server, the next start knows what this one knew.
    use_server("http://127.0.0.1:1");
    const auto offline = build_market_view(market, client, "Firemaw-Horde", {});
    EXPECT_EQ(offline.source, "hybrid");
    EXPECT_EQ(offline.items, build_market_view(market, client, "Firemaw-Horde", {}).items);  // read only once
}

TEST_F(MarketTest, ShowsNoPricesOfAnotherRegionAtOnce) {
    answers = {
        {"GET /api/v1/realms",
            R"([{"region":"eu","ruleset":"default","realm":"Firemaw Horde","itemCount":5,"lastUpdated":9},
                   {"region":"us","ruleset":"default","realm":"Firemaw Horde","itemCount":5,"lastUpdated":9}])"},
        {"GET /api/v1/market?flavor=classic_era&region=eu", firemaw}};
    // Region and the mark that it was chosen are set together, so the region does not have to be
    // guessed from the game.
    const auto choose_region = [&](const std::string& region) {
        store.update_config([&](AppConfig& config) {
            config.marketRegion = region;
            config.marketRegionChosen = true;
        });
    };
    const auto source = [&] { return build_market_view(market, client, "Firemaw-Horde", {}, true).source; };
    choose_region("eu");
    // This call asks for the prices of "eu" before source() looks. Both regions have a realm of
    // the same name, and the server has no market for "us", so prices kept under the realm's name
    // alone would appear in the wrong region.
    build_market_view(market, client, "Firemaw-Horde", {});
    EXPECT_EQ(source(), "community");
    choose_region("us");
    EXPECT_EQ(source(), "");
}

// Silvermoon is a realm of both regions.
TEST_F(MarketTest, AnotherRegionsPricesNeverCount) {
    const auto realm = [](const char* region) {
        return std::string(R"({"region":")") + region +
               R"(","ruleset":"default","realm":"Silvermoon","itemCount":5,"lastUpdated":9})";
    };
    answers = {{"GET /api/v1/realms", "[" + realm("us") + "]"}, {"GET /api/v1/market", firemaw}};
    // The portal in the game's settings names the region of the player, and the server has this
    // realm only in the other one.
    write_file(folder.path() / "game/WTF/Config.wtf", "SET portal \"EU\"\r\nSET realmName \"Silvermoon\"");
    write_file(folder.path() / "game/WTF/Account/ONE/Silvermoon/Alda/AddOns.txt", "");
    const auto view = build_market_view(market, client, std::nullopt, {});
    // Even the name must not appear, although the player has a character there and the server
    // lists a realm of that name.
    EXPECT_EQ(view.activeRealm, "");
    EXPECT_EQ(view.source, "");
    // Without the portal nothing contradicts the server's region any more, and the same realm is
    // accepted.
    write_file(folder.path() / "game/WTF/Config.wtf", "");
    EXPECT_EQ(build_market_view(market, client, std::nullopt, {}).source, "community");
}

TEST_F(MarketTest, BeginsWithTheMarketThatIsPlayed) {
    const auto list = [](std::vector<std::string> realms) {
        std::string text;
        for (std::size_t i = 0; i != realms.size(); ++i) {
            // The number of items falls with the position, 1000 - i, so the server's order is also
            // that of size. The two realms of Area52 come last, with 979 and 978 items.
            text += (text.empty() ? "[" : ",") +
                    std::string(R"({"region":"eu","ruleset":"default","realm":")") + realms[i] +
                    R"(","itemCount":)" + std::to_string(1000 - i) + R"(,"lastUpdated":9})";
        }
        return text + "]";
    };
    std::vector<std::string> realms = {"Big Horde"};
    for (int i = 0; i != 20; ++i) realms.push_back("Other" + std::to_string(i));
    realms.insert(realms.end(), {"Area52 Alliance", "Area52 Horde"});
    answers = {{"GET /api/v1/realms", list(realms)}, {"GET /api/v1/market", firemaw}};
    const auto active = [&](const std::optional<std::string>& chosen = {}) {
        return build_market_view(market, client, chosen, {}).activeRealm;
    };
    // The game writes the name with a blank and the server without one. Nothing tells the faction
    // yet, so of the two that fit the first is taken, and not the larger "Big-Horde".
    write_file(folder.path() / "game/WTF/Config.wtf", "SET realmName \"Area 52\"");
    EXPECT_EQ(active(), "Area52-Alliance");
    // The companion knows the faction. Two characters are listed, and the one that was seen last,
    // with 7 against 6, decides.
    write_file(folder.path() / "game/WTF/Account/ONE/SavedVariables/TallowickCompanion.lua",
        R"(TallowickCompanionDB = {characters = {
            a = {realm = "Area 52", lastSeen = 7, armory = {faction = "Horde"}},
            b = {realm = "Big", lastSeen = 6, armory = {faction = "Horde"}}}})");
    EXPECT_EQ(active(), "Area52-Horde");
    // A choice by the player goes before the character, and it may lack the faction.
    EXPECT_EQ(active("Big"), "Big-Horde");
    EXPECT_EQ(active("Other 19"), "Other19");  // the server has more realms than are asked for at once
}

TEST_F(MarketTest, ShowsARealmThatWasChosenBeforeItsFirstScan) {
    // "Big" has more items, so falling back to the largest realm would be noticed.
    scan({{"Big", {{1, 1}, {2, 2}}}, {"Area52", {{13468, 900}}}});
    EXPECT_EQ(build_market_view(market, client, "Area 52", {}).activeRealm, "Area52");
    EXPECT_EQ(get_item_candles(market, client, "Area 52", 13468, 30).candles.size(), 1u);
    // The faction becomes known with the scan. The earlier choice has none and must still find the
    // realm.
    scan({{"Big", {{1, 1}, {2, 2}}}, {"Firemaw Horde", {{13468, 900}}}});
    EXPECT_EQ(build_market_view(market, client, "Firemaw", {}).activeRealm, "Firemaw-Horde");
}

TEST_F(MarketTest, TellsWhenTheShownPricesAreAnotherRealms) {
    // The time is the present one, because old prices give no advice and the signals below would
    // be empty for the wrong reason.
    const auto updated = R"("lastUpdated":)" + std::to_string(unix_time_secs()) + "}";
    answers = {
        {"GET /api/v1/realms",
            R"([{"region":"eu","ruleset":"default","realm":"Sylvanas-Horde","itemCount":2,)" + updated + "]"},
        {"GET /api/v1/market",
            R"({"items":[{"id":13468,"c":50,"candles":[["2026-11-14",90,90,90],[")" +
                market_date_text(unix_time_secs()) + R"(",90,90,90]]}],)" + updated}};
    // The search and the snapshot have to agree on the signal, as both may show the same item. A
    // missing realm is printed as "-" when there is none, which differs from an empty name.
    const auto shown = [&](const std::optional<std::string>& chosen = {}) {
        const auto snapshot = read_market_snapshot(market, client, chosen, std::nullopt);
        const auto search = search_all_market_items(market, client, chosen, false, {});
        EXPECT_EQ(search.items.at(0).signal, snapshot.items.at(0).signal);
        return snapshot.activeRealm + " " + snapshot.items.at(0).signal + " " +
               snapshot.missingRealm.value_or("-");
    };
    // Nothing tells where the player plays, so there is no advice, and the name of the missing
    // realm is set but empty.
    EXPECT_EQ(shown(), "Sylvanas-Horde  ");
    write_file(folder.path() / "game/WTF/Config.wtf", "SET realmName \"Gehennas\"");
    EXPECT_EQ(shown(), "Sylvanas-Horde  Gehennas");
    // Whoever chooses the realm gets its advice: 50 is far below the average of 90.
    EXPECT_EQ(shown("Sylvanas-Horde"), "Sylvanas-Horde buy -");
    // The player's own scan counts as the played realm, though its name is not that of the
    // settings. Its only price is its own average, so it is fair.
    scan({{"Connected Horde", {{13468, 50}}}});
    EXPECT_EQ(shown(), "Connected-Horde fair -");
    // Now the server's realm fits the settings by name and goes before the scan of another name.
    write_file(folder.path() / "game/WTF/Config.wtf", "SET realmName \"Sylvanas\"");
    EXPECT_EQ(shown(), "Sylvanas-Horde buy -");
}

// Connected realms have the name of one of them, and WoW Forever has none without the companion. Only realms
// with prices can be chosen.
TEST_F(MarketTest, WhereThePlayedRealmFitsNoneTheNewestScanCounts) {
    // "Old" has more items and "New" the later day, so size and age lead to different answers.
    write_file(scanned(), R"(AUCTIONATOR_PRICE_DATABASE = {
        Old = {["1"] = {m=1, h={["2300"]=1}}, ["2"] = {m=2, h={["2300"]=2}}},
        New = {["13468"] = {m=3, h={["2400"]=3}}}})");
    const auto active = [&](const std::optional<std::string>& chosen = {}) {
        return build_market_view(market, client, chosen, {}).activeRealm;
    };
    EXPECT_EQ(active(), "New");
    write_file(folder.path() / "game/WTF/Config.wtf", "SET realmName \"Connected\"");
    // The folder shows a character on this realm, but no file has prices for it. It must not be
    // listed or chosen.
    write_file(folder.path() / "game/WTF/Account/ONE/Connected/Alda/AddOns.txt", "");
    EXPECT_THAT(build_market_view(market, client, {}, {}).realms, ElementsAre("Old", "New"));
    EXPECT_EQ(active(), "New");
    // A choice without prices leads back to the newest scan, whether the realm is known from its
    // folder or not at all. Only "Old", which has prices, can be had by choosing it.
    EXPECT_EQ(active("Connected"), "New");
    EXPECT_EQ(active("Renamed"), "New");
    EXPECT_EQ(active("Old"), "Old");
}

// One auction add-on of WoW Forever and Retail knows markets by their number alone.
TEST_F(MarketTest, AMarketWithoutANameIsTheOneThatIsPlayed) {
    sign_in();
    answers["POST /api/v1/upload"] = R"({"ok":true,"accepted":1,"day":"today"})";
    client.flavor = Flavor::forever;
    const auto saved = folder.path() / "game/WTF/Account/ONE/SavedVariables";
    // The add-on's keys are hours since 1970. The hour before the present one is used, so that the
    // price is recent and not in the future.
    const auto hour = std::to_string(unix_time_secs() / 3600 - 1);
    // Writes the characters and a market known by number alone, then uploads, then builds the
    // view. The price grows with each call, so there is something new to send each time and an
    // empty list of uploads comes from the doubt about the name.
    const auto play = [&](const std::string& characters) {
        write_file(
            saved / "TallowickCompanion.lua", "TallowickCompanionDB = {characters = {" + characters + "}}");
        write_file(saved / "Auctioneer_Stats_OverTime.lua",
            R"(AuctioneerStatsOverTimeData = {["6931-Horde"] = {[)" + hour +
                "] = {price = {[\"13468\"] = " + std::to_string(++scans) + "}}}}");
        const auto uploaded = upload_market_scans(market, client, std::nullopt).uploadedRealms;
        const auto view = build_market_view(market, client, std::nullopt, {});
        return testing::PrintToString(view.realms) + " shows " + view.activeRealm + ", sends " +
               testing::PrintToString(uploaded);
    };
    // "own" and "second" are both of the Horde, and "second" was seen later. "other" is of the
    // Alliance and so cannot be meant by a market of the Horde.
    const std::string own = R"(a = {realm = "PvP", lastSeen = 7, armory = {faction = "Horde"}},)",
                      other = R"(b = {realm = "PvE", lastSeen = 6, armory = {faction = "Alliance"}},)",
                      second = R"(c = {realm = "RP", lastSeen = 8, armory = {faction = "Horde"}},)";
    EXPECT_EQ(play(own + other), R"({ "PvP-Horde" } shows PvP-Horde, sends { "PvP-Horde" })");
    // With two realms of the Horde the one played last gives the name for showing, but a guess is
    // not sent to others.
    EXPECT_EQ(play(own + second), R"({ "RP-Horde" } shows RP-Horde, sends {})");
    EXPECT_EQ(play(""), R"({ "6931-Horde" } shows 6931-Horde, sends {})");
    // A second add-on now names its market. That file stays for the next calls, so they read both.
    scan({{"PvP Horde", {{1, 10}}}});
    EXPECT_EQ(play(""), R"({ "PvP-Horde" } shows PvP-Horde, sends { "PvP-Horde" })");
    // Without a character, the market with the number is not mixed into the named one. With
    // play(own) below it is known to be the same, and item 13468 joins item 1.
    EXPECT_EQ(build_market_view(market, client, std::nullopt, {}).items->size(), 1u);
    play(own);
    EXPECT_EQ(build_market_view(market, client, std::nullopt, {}).items->size(), 2u);

    // Of connected realms nobody knows which one gives the market its name.
    client.flavor = Flavor::retail;
    // Without this, the scan of the other add-on would still give a named market.
    fs::remove(scanned());
    EXPECT_EQ(play(R"(a = {realm = "Area 52", lastSeen = 7, armory = {faction = "Horde"}})"),
        R"({ "Area52" } shows Area52, sends {})");
}

TEST_F(MarketTest, WhatTheServerDoesNotAnswerStaysAsItWas) {
    const std::string other =
        R"(,{"region":"eu","ruleset":"default","realm":"Other","itemCount":5,"lastUpdated":9}])";
    // The second realm is put in before the closing bracket of the list, so both realms have the
    // same market to begin with.
    answers = {
        {"GET /api/v1/realms", std::string(realmList).substr(0, std::string(realmList).rfind(']')) + other},
        {"GET /api/v1/market", firemaw}};
    // Each price comes from a new Market, so an old value that survives must have been read from
    // disk.
    const auto price = [&](const std::string& realm) {
        Market later(store, http);
        const auto view = build_market_view(later, client, realm, {});
        return view.items->empty() ? 0 : view.items->front().price;
    };
    EXPECT_EQ(price("Firemaw-Horde"), 700u);
    auto newer = std::string(firemaw);
    newer.replace(newer.find("700"), 3, "800");
    answers["GET /api/v1/market"] = newer;
    // This longer beginning is found before the general one and its empty body gives status 500.
    // The server thus works for "Other" and fails for the played realm only.
    answers["GET /api/v1/market?flavor=classic_era&region=eu&ruleset=default&realm=Firemaw"] = "";
    EXPECT_EQ(price("Firemaw-Horde"), 700u);  // the played realm alone is missing
    EXPECT_EQ(price("Other"), 800u);
    answers["GET /api/v1/market"] = "";
    EXPECT_EQ(price("Other"), 800u);  // only the list of realms arrives
    // A page of a network's login arrives with status 200. It must count as no answer and not as
    // an empty list of realms.
    answers["GET /api/v1/realms"] = "<html>Sign in to this network</html>";
    EXPECT_EQ(price("Other"), 800u);
}

TEST_F(MarketTest, AsksForSingleItemsWhereThereIsNoWholeMarket) {
    // There is no answer for whole markets, so that request gets status 404 and only the candles
    // of single items are left.
    answers = {{"GET /api/v1/realms", realmList},
        {"GET /api/v1/candles?flavor=classic_era&region=eu",
            R"({"items":[{"itemId":13468,"candles":[{"day":"2026-11-14","open":1,"high":900,"low":700,"close":0,"samples":1}]}]})"}};
    // The second round must not ask again for item 777, although the server had nothing on it.
    for (int time = 0; time != 2; ++time) {
        const auto result = search_all_market_items(market, client, "Firemaw-Horde", false, {"+777"});
        // The number of items comes from the list of realms, as no market was received that could
        // be counted.
        EXPECT_EQ(result.totalScannedItems, 5u);
        EXPECT_EQ(result.totalMatched, 0u);
    }
    // The candle closes at 0, which is no price, and its high of 900 stands in.
    EXPECT_EQ(
        read_market_snapshot(market, client, "Firemaw-Horde", std::nullopt).items.at(0).currentCopper, 900u);
    EXPECT_EQ(count("GET /api/v1/candles"), 2);  // one for each realm
    search_all_market_items(market, client, "Firemaw-Horde", false, {"778"});
    // An item that was not asked for before costs one more request.
    EXPECT_EQ(count("GET /api/v1/candles"), 3);
}

TEST_F(MarketTest, DrawsTheServersCandlesElseThoseOfTheScans) {
    scan({{"Firemaw Horde", {{13468, 1100}}}});
    // The server has no answer yet, so the candles come from the scan. Asking for 0 days still
    // gives one.
    const auto local = get_item_candles(market, client, "firemaw-horde", 13468, 0);
    EXPECT_EQ(local.source, "local");
    ASSERT_THAT(local.candles, SizeIs(1));
    EXPECT_EQ(local.candles[0].close, 1100u);
    // The address shows what is sent: the number of days is raised from 0 to 1, and the region is
    // "us" as long as nothing else is known. Any other query would miss this answer and get status
    // 404.
    answers = {
        {"GET "
         "/api/v1/item/13468/candles?flavor=classic_era&region=us&ruleset=default&realm=Firemaw-Horde&days=1",
            R"({"candles":[{"day":"2026-11-14","open":1,"high":2,"low":1,"close":2,"samples":1}]})"}};
    EXPECT_EQ(get_item_candles(market, client, "Firemaw-Horde", 13468, 0).source, "community");
}

// After a wrong clock, the add-on's file has no days that can be right.
TEST(Candles, HaveTheDayOnWhichThePlayerSawThePrice) {
    constexpr std::uint64_t eveningInCalifornia = 1798776000;  // the first of January in Europe
    // "PST8" is eight hours behind UTC. The time is 04:00 UTC on the first of January and 20:00 on
    // the last of December there.
    const TimeZone there("PST8");
    EXPECT_EQ(candles_of({.id = 1, .price = 5, .seen = eveningInCalifornia}, 30).at(0).day, "2026-12-31");
}

TEST(Candles, FollowFromTheDaysOfAnItem) {
    // The first day closes in the middle of its range, (800 + 1000) / 2 = 900. On the second a low
    // of 0 is no price, so the current 1100 is its low and its close. The quantity belongs to that
    // last day only.
    CachedMarketItem item{.id = 1,
        .price = 1100,
        .quantity = 4,
        .ranges = std::vector<DayRange>{{1580, 800, 1000}, {1581, 0, 1200}}};
    EXPECT_EQ(write_json(candles_of(item, 30)),
        R"([{"day":"2024-04-29","open":800,"high":1000,"low":800,"close":900,"qty":null,"samples":1},)"
        R"({"day":"2024-04-30","open":1200,"high":1200,"low":1100,"close":1100,"qty":4,"samples":1}])");
    // Days count from 2020-01-01, which is 0. A date before that is counted from 1970 instead:
    // 2019-12-31 is 18261. What has too few or too many parts, or a year out of range, is no date.
    struct {
        std::string_view text;
        std::optional<std::uint32_t> day;
    } dates[] = {{"2024-05-01", 1582},
        {"2020-01-01", 0},
        {"2019-12-31", 18261},
        {"1950-01-01", 1},
        {"2024-05", {}},
        {"2024-05-01-1", {}},
        {"99999999999-01-01", {}},
        {"", {}}};
    for (const auto& [text, day] : dates) EXPECT_EQ(parse_market_date(text), day) << text;
    // One second before 1970 belongs to the day before. A division that rounds toward zero would
    // give the first of January.
    EXPECT_EQ(market_date_text(-1), "1969-12-31");
}

TEST(MarketSearch, FindsByNameAndNumberInTheChosenOrder) {
    const auto item =
        [](std::uint32_t id, double percent, std::uint64_t price, std::optional<std::uint32_t> quantity) {
            // The items were seen just now, because a price without a recent time loses its
            // signal.
            return CachedMarketItem{.id = id,
                .price = price,
                .change = percent,
                .signal = percent < 0 ? "buy" : "fair",
                .quantity = quantity,
                .seen = unix_time_secs()};
        };
    const MarketItems items = {
        item(77, -5, 100, 5), item(78, 1, 900, {}), item(12360, -5, 300, 5), item(50000, 3, 900, 1)};
    // The first list has the names in the player's language, the second the English ones.
    const ItemNames::Names names = {{{50000, "Arkaner Staub"}}, {{50000, "Arcane Dust"}}};
    const auto find = [&](const MarketSearch& search) {
        std::string ids;
        for (const auto& found : search_market(Flavor::classic_era, items, names, search).items)
            ids += std::to_string(found.itemId) + " ";
        return ids;
    };
    // Items 77 and 12360 both fell by 5 %. The dearer one comes first, here and in the order by
    // quantity, where an unknown quantity goes last.
    EXPECT_EQ(find({""}), "12360 77 78 50000 ");
    EXPECT_EQ(find({"", "buy", "spike"}), "12360 77 ");
    EXPECT_EQ(find({"", "all", "price"}), "78 50000 12360 77 ");
    EXPECT_EQ(find({"", "all", "qty"}), "12360 77 50000 78 ");
    // Blanks and capitals do not matter, and the English name finds item 50000 although it is
    // shown under the other one.
    EXPECT_EQ(find({" ARCAN "}), "12360 50000 ");
    EXPECT_EQ(find({"staub"}), "50000 ");
    // A given number goes before the text, so the name of another item is ignored.
    EXPECT_EQ(find({.query = "Arcane Dust", .item = 77}), "77 ");
    // Items without a name can be searched by the words that are shown for them.
    EXPECT_EQ(find({"item #7"}), "77 78 ");
    EXPECT_EQ(find({"000"}), "50000 ");
    // A limit of 0 is raised to 1.
    EXPECT_EQ(find({"", "all", "dip", 0}), "12360 ");
}

// The add-on notes the cheapest copy of all levels as the item's price.
TEST_F(MarketTest, ALowerLevelOfGearIsNoBargain) {
    // The days are counted from today, so the prices are fresh and a missing signal is due to the
    // variants.
    const auto today = market_day(unix_time_secs());
    // Writes one entry with yesterday's and today's price. Item 2 averages (100 + 70) / 2 = 85 and
    // lies 17.6 % below, a buy; item 4 averages 150 and lies 33 % above, a sell.
    const auto prices = [&](int now, int before) {
        return "{m=" + std::to_string(now) + ", h={[\"" + std::to_string(today - 1) +
               "\"]=" + std::to_string(before) + ",[\"" + std::to_string(today) +
               "\"]=" + std::to_string(now) + "}}";
    };
    write_file(scanned(),
        "AUCTIONATOR_PRICE_DATABASE = {A = {[\"1\"] = " + prices(26, 1000) + ", [\"g:1:610\"] = " +
            prices(990, 1000) + ", [\"2\"] = " + prices(70, 100) + ", [\"3\"] = " + prices(900, 10) +
            ", [\"gr:3:5\"] = " + prices(900, 10) + ", [\"4\"] = " + prices(200, 100) + "}}");
    // Items 1 and 3 have variants beside their own entry, so they carry no signal. They also come
    // after the others in both orders, although their prices moved the most.
    const auto search = [&](const std::string& signal, const std::string& order) {
        std::string found;
        for (const auto& item : search_all_market_items(market, client, {}, false, {"", signal, order}).items)
            found += std::to_string(item.itemId) + item.signal + " ";
        return found;
    };
    EXPECT_EQ(search("buy", "dip"), "2buy ");
    EXPECT_EQ(search("all", "dip"), "2buy 4sell 1 3 ");
    EXPECT_EQ(search("all", "spike"), "4sell 2buy 3 1 ");
}

TEST_F(MarketTest, SendsEachRealmOnceForEveryChange) {
    answers = {{"POST /api/v1/upload", R"({"ok":true,"accepted":2,"day":"today"})"}};
    scan({{"A", {{1, 10}, {2, 20}}}, {"B", {{3, 30}}}});
    // Without a sign-in the automatic upload does nothing and reports it, while the sync that the
    // player asks for fails with a message.
    EXPECT_FALSE(upload_market_scans(market, client, std::nullopt).uploaded);  // signed out
    EXPECT_EQ(failure_of([&] { sync_market_to_server(market, client, std::nullopt); }),
        "Sign in with Battle.net first to upload market scans.");

    sign_in();
    // The chosen realm is sent first. The server accepts 2 items for each upload, so the total for
    // two realms is 4.
    const auto first = upload_market_scans(market, client, "b");
    EXPECT_THAT(first.uploadedRealms, ElementsAre("B", "A"));
    EXPECT_EQ(first.totalAccepted, 4u);
    EXPECT_THAT(uploads.at(0),
        HasSubstr(R"("region":"us","ruleset":"default","realm":"B","uploader":"Player#1","scannedAt":)"));
    EXPECT_THAT(uploads.at(0),
        HasSubstr(R"("items":[{"itemId":3,"currentCopper":30,"availableQty":null,"history":[[)"));
    // Nothing has changed, so nothing is sent, and the digest and time of the last upload are
    // still reported.
    const auto second = upload_market_scans(market, client, std::nullopt);
    EXPECT_FALSE(second.uploaded);
    EXPECT_EQ(second.fileSha256, first.fileSha256);
    EXPECT_EQ(second.lastUploadedAt, first.lastUploadedAt);

    // The file is new but only one price in it is, so realm A is not sent again and the uploads
    // come to 3.
    scan({{"A", {{1, 10}, {2, 20}}}, {"B", {{3, 31}}}});
    EXPECT_THAT(upload_market_scans(market, client, std::nullopt).uploadedRealms, ElementsAre("B"));
    EXPECT_THAT(uploads, SizeIs(3));

    // Another region has nothing yet, however the first realm gets there.
    store.update_config([](AppConfig& config) { config.marketRegion = "EU"; });
    sync_market_to_server(market, client, "A");
    EXPECT_THAT(upload_market_scans(market, client, std::nullopt).uploadedRealms, ElementsAre("B"));
    // Written otherwise, this is the same region, so everything there has been sent.
    store.update_config([](AppConfig& config) { config.marketRegion = " eu "; });
    EXPECT_FALSE(upload_market_scans(market, client, std::nullopt).uploaded);
}

// The game writes the add-on's file again at each logout, of which there are two in an evening. The player
// scans once, the others every morning.
TEST_F(MarketTest, ThreeWeeksAfterAScanItsPricesAreThreeWeeksOld) {
    constexpr std::uint32_t firstDay = 2400, hour = 3600;
    // Hours may go beyond 24 and then reach into later days.
    constexpr auto timeOf = [](std::uint32_t day, int hours) {
        return marketEpoch + day * secondsPerDay + hours * hour;
    };
    sign_in();
    answers["POST /api/v1/upload"] = R"({"ok":true,"accepted":1,"day":"today"})";
    scan({{"Firemaw Horde", {{13468, 500}}}}, firstDay);
    // Walks through three weeks in steps of four hours, beginning at 16:00 of the day of the scan.
    for (int hours = 16; hours < 21 * 24; hours += 4) {
        const auto now = timeOf(firstDay, hours);
        const std::uint32_t day = market_day(now);
        // The game rewrites the file at 16:00 and 20:00 of each day. Its time moves, but its price
        // and day stay the same.
        if (hours % 24 >= 16) set_time_of_scan(now);
        // The others scan at 08:00, so before that hour the server still has the market of the day
        // before.
        const auto communityDay = hours % 24 >= 8 ? day : day - 1;
        const auto updated = std::to_string(timeOf(communityDay, 8));
        answers["GET /api/v1/realms"] =
            R"([{"region":"eu","ruleset":"default","realm":"Firemaw Horde","itemCount":1,"lastUpdated":)" +
            updated + "}]";
        // The server's price is the number of its day, so the view tells which day it shows.
        answers["GET /api/v1/market"] = R"({"items":[{"id":13468,"c":)" + std::to_string(communityDay) +
                                        R"(,"candles":[[")" + market_date_text(timeOf(communityDay, 0)) +
                                        R"(",1,1,1]]}],"lastUpdated":)" + updated + "}";

        // A new Market at each step means that the time of the first sighting must have been
        // stored. If it were taken from the file's time, the old scan would look new each evening.
        Market today(store, http);
        const auto view = build_market_view(today, client, "Firemaw-Horde", {});
        // The own scan of 16:00 is the newer one until the server's next morning, 24 + 8 = 32
        // hours after the first midnight.
        const bool ownIsNewer = hours < 24 + 8;
        ASSERT_EQ(view.items->at(0).price, ownIsNewer ? 500 : communityDay) << hours;
        ASSERT_EQ(view.lastScannedAt, ownIsNewer ? timeOf(firstDay, 16) : timeOf(communityDay, 8)) << hours;
        upload_market_scans(today, client, std::nullopt);
    }
    // The price was sent once. Later logouts make the file newer but not the price, and the time
    // sent is that of the first logout.
    ASSERT_THAT(uploads, SizeIs(1));
    EXPECT_THAT(uploads[0], HasSubstr("\"scannedAt\":" + std::to_string(timeOf(firstDay, 16)) + ","));
}

TEST_F(MarketTest, WhoScansInTheEveningAndLogsOutAfterMidnightHasPricesOfThatEvening) {
    const TimeZone utc("UTC0");
    constexpr std::uint32_t day = 2400;
    constexpr auto timeOf = [](int hours) { return marketEpoch + day * secondsPerDay + hours * 3600; };
    const auto noon = std::to_string(timeOf(12));
    answers["GET /api/v1/realms"] =
        R"([{"region":"eu","ruleset":"default","realm":"Firemaw Horde","itemCount":1,"lastUpdated":)" + noon +
        "}]";
    answers["GET /api/v1/market"] = R"({"items":[{"id":13468,"c":700,"candles":[[")" +
                                    market_date_text(timeOf(0)) + R"(",700,700,700]]}],"lastUpdated":)" +
                                    noon + "}";
    // Sets the file's time to the logout before anything reads it, then reads with a new Market,
    // as after a restart.
    const auto view_after_logout = [&](int hours) {
        set_time_of_scan(timeOf(hours));
        Market later(store, http);
        return build_market_view(later, client, "Firemaw-Horde", {});
    };
    // The logout at 22:00 of the day before comes ahead of the server's noon, so 700 counts. This
    // reading also tells later ones what the file held before.
    scan({{"Firemaw Horde", {{13468, 500}}}}, day - 1);
    EXPECT_EQ(view_after_logout(-2).items->front().price, 700u);
    // The add-on puts this price on day 2400, but the game writes the file after midnight. The
    // scan must have been on that day, after the reading before.
    scan({{"Firemaw Horde", {{13468, 600}}}}, day);
    for (const int hours : {25, 45, 70}) {
        const auto view = view_after_logout(hours);
        EXPECT_EQ(view.items->front().price, 600u) << hours;
        // The time is the last second of the add-on's day, 23:59:59, for the first logout and for
        // the later ones that write the same price again.
        EXPECT_EQ(view.lastScannedAt, timeOf(24) - 1) << hours;  // old prices stay old
    }
}

// The server tells the day of a price and not its hour, and days begin at another time there.
TEST_F(MarketTest, OfTwoPricesOfADayTheOwnOneCountsUntilTheServersChanges) {
    constexpr std::uint32_t day = 2400;
    // The offsets match the zones by hand: "PST8" is 8 hours behind UTC and "KST-9" 9 hours ahead.
    for (const auto& [zone, ahead] : {std::pair("UTC0", 0), {"PST8", -8}, {"KST-9", 9}}) {
        const TimeZone there(zone);
        // Turns an hour on the player's clock into UTC. Hour 20 is 11:00 UTC for "KST-9" and
        // already 04:00 of the next day for "PST8".
        const auto time_of = [&](int hours) {
            return marketEpoch + day * secondsPerDay + (hours - ahead) * 3600;
        };
        // Each zone has a realm of its own, so nothing remembered from the zone before plays a
        // part.
        const auto realm = std::string(zone).substr(0, 3);
        // The Market is a temporary that lives to the end of the whole expression, so the price
        // has to be read out within it.
        const auto shown = [&] {
            return build_market_view(*std::make_unique<Market>(store, http), client, realm, {})
                .items->front()
                .price;
        };
        // Takes the server's price, the hour whose date its candle gets and the hour of its last
        // update. The update alone does not prove that this price is newer.
        const auto price_after = [&](int community, int seen, int updated) {
            const auto newest = R"("lastUpdated":)" + std::to_string(time_of(updated)) + "}";
            const auto copper = std::to_string(community);
            answers["GET /api/v1/realms"] = R"([{"region":"eu","ruleset":"default","realm":")" + realm +
                                            R"(","itemCount":1,)" + newest + "]";
            answers["GET /api/v1/market"] = R"({"items":[{"id":13468,"c":)" + copper + R"(,"candles":[[")" +
                                            market_date_text(time_of(seen)) + "\"," + copper + "," + copper +
                                            "," + copper + "]]}]," + newest;
            return shown();
        };
        const auto log_out = [&](int price, std::uint32_t scanned, int hours) {
            scan({{realm, {{13468, price}}}}, scanned);
            set_time_of_scan(time_of(hours));
        };
        // The price of the evening before is read first, so that the 500 below is known as a
        // change between two logouts.
        log_out(600, day - 1, -4);
        Market(store, http).scans.load_market_cache(client);
        log_out(500, day, 20);
        // The server's price is of the same day and its update is later than the logout at 20:00,
        // but nothing shows that this item was seen after it. The own price stays, also at the
        // next update with the same 900.
        EXPECT_EQ(price_after(900, 17, 21), 500) << zone;  // others have seen other items since
        EXPECT_EQ(price_after(900, 17, 22), 500) << zone;
        // Now the server's price itself has changed from 900 to 800 since, so someone has seen the
        // item later.
        EXPECT_EQ(price_after(800, 22, 22), 800) << zone;
        // The whole market fails with status 500 from here on, and its text is kept to be put
        // back. The change to 800 must hold while only candles of single items arrive.
        const auto whole = std::exchange(answers["GET /api/v1/market"], "");
        answers["GET /api/v1/candles"] = R"({"items":[{"itemId":13468,"candles":[{"day":")" +
                                         market_date_text(time_of(22)) +
                                         R"(","open":800,"high":800,"low":800,"close":800,"samples":1}]}]})";
        EXPECT_EQ(shown(), 800) << zone;  // the server only answers for single items
        answers["GET /api/v1/market"] = whole;
        EXPECT_EQ(shown(), 800) << zone;
        // A new price of the player's own goes before the 800 that the server had already.
        log_out(550, day, 23);
        EXPECT_EQ(price_after(800, 22, 23), 550) << zone;
        EXPECT_EQ(price_after(850, 33, 33), 850) << zone;  // the next morning
    }
}

TEST_F(MarketTest, WhatWasKnownStaysUntilTheGameHasWrittenTheFile) {
    sign_in();
    answers["POST /api/v1/upload"] = R"({"ok":true,"accepted":1,"day":"today"})";
    // Cuts the given number of bytes off the end of the file and makes it the given number of
    // seconds old. The time is set last, because the cut changes it.
    const auto count_after = [&](std::size_t size, std::uint64_t age) {
        scan({{"A", {{1, 10}, {2, 20}, {3, 30}}}});
        fs::resize_file(scanned(), fs::file_size(scanned()) - size);
        set_time_of_scan(unix_time_secs() - age);
        upload_market_scans(market, client, std::nullopt);
        return build_market_view(market, client, "A", {}).items->size();
    };
    EXPECT_EQ(count_after(0, 300), 3u);
    // The file ends in the middle and is only 10 seconds old, so the game may still be writing it.
    // What was known before stays.
    EXPECT_EQ(count_after(60, 10), 3u);
    // The 60 bytes take away item 3 and the end of item 2, whose "m" is still there. After 100
    // seconds the file is read as far as it goes, which leaves two items.
    EXPECT_EQ(count_after(60, 100), 2u);  // it stays damaged
    // A whole file is read at once, however new it is.
    EXPECT_EQ(count_after(0, 5), 3u);
    EXPECT_THAT(uploads, SizeIs(1));  // nothing was seen anew
}

TEST_F(MarketTest, ForgetsTheMarketsOfGamesThatAreGone) {
    const TemporaryFolder caches;
    const auto kept_for = [&](int days) {
        return caches.path() / ("market-cache-" + std::to_string(days) + ".json");
    };
    for (const int days : {10, 91}) {
        write_file(kept_for(days), "");
        // The times are set after the files are written. The ages lie on both sides of the limit,
        // and the load below removes only the older file.
        fs::last_write_time(kept_for(days), fs::file_time_type::clock::now() - std::chrono::hours(24 * days));
    }
    scan({{"Firemaw Alliance", {{5, 100}}}});
    MarketCaches(caches.path()).load_market_cache(client);
    EXPECT_TRUE(fs::exists(kept_for(10)));
    EXPECT_FALSE(fs::exists(kept_for(91)));
}

TEST_F(MarketTest, OnTheFirstStartTheFileBeforeTellsWhatIsNew) {
    const TimeZone utc("UTC0");
    constexpr std::uint32_t day = 2400;
    // Gives the hour of day 2400 at which the price counts as seen. The first argument is the day
    // in the backup, or 0 for no backup, and the second the hour at which the backup was written.
    const auto hour_of_scan = [&](std::uint32_t dayBefore, int writtenBefore) {
        write_file(scanned(), "");
        if (dayBefore != 0) {
            scan({{"A", {{1, 5}}}}, dayBefore);
            set_time_of_scan(marketEpoch + day * secondsPerDay + writtenBefore * 3600);
            fs::rename(scanned(), scanned() += ".bak");
        }
        scan({{"A", {{1, 5}}}}, day);
        // The logout is at 01:00 of the next day, so the file's time cannot be the time of the
        // scan.
        set_time_of_scan(marketEpoch + (day + 1) * secondsPerDay + 3600);
        // An empty folder each time means that no earlier reading can help and only the backup is
        // left.
        const TemporaryFolder firstStart;
        const auto market = MarketCaches(firstStart.path()).load_market_cache(client);
        return (*newest_time(market->by_realm.at("A")) - marketEpoch - day * secondsPerDay) / 3600;
    };
    EXPECT_EQ(hour_of_scan(0, 0), 0u);  // nobody knows
    // The backup has the price of another day, so this one was scanned after it. Its latest
    // possible time is the last second of the day, whose hour is 23.
    EXPECT_EQ(hour_of_scan(day - 1, 18), 23u);
    EXPECT_EQ(hour_of_scan(day, 22), 22u);  // it was there two hours before midnight
}

TEST_F(MarketTest, AfterAnUpdateOfTheProgramPricesKeepTheTimesThatTheOlderVersionKnew) {
    constexpr auto timeOf = [](int hours) { return marketEpoch + 2400 * secondsPerDay + hours * 3600; };
    scan({{"Firemaw Horde", {{13468, 500}}}}, 2400);
    set_time_of_scan(timeOf(9));
    // Writes the caches with the time of 09:00, which the rest of the test has to preserve.
    Market(store, http).scans.load_market_cache(client);
    // The older version kept the times with the market, and did not note when it was read.
    for (const auto& file : entries_of(folder.path())) {
        const auto name = file.path().filename().native();
        // The file of times goes, and the two fields in the market's file get a name that is not
        // read. Together this leaves the form without a time of reading.
        if (name.ends_with("-times.json")) fs::remove(file);
        if (!name.starts_with("market-cache-") || name.ends_with("-times.json")) continue;
        auto text = read_file(file).value();
        for (const std::string number : {"\"read_at\":", "\"reading\":"}) {
            const auto begin = text.find(number);
            // If a field were renamed in the program, nothing would be replaced and the test would
            // pass without testing anything.
            ASSERT_NE(begin, text.npos);
            text.replace(begin, number.size(), "\"older\":");
        }
        write_file(file, text);
    }
    fs::copy_file(scanned(), scanned() += ".bak");
    // The backup and the file are the same, and only the logout is later. The time must stay at
    // 09:00 and not move to 20:00.
    set_time_of_scan(timeOf(20));
    EXPECT_EQ(build_market_view(market, client, "Firemaw-Horde", {}).lastScannedAt, timeOf(9));
}

TEST_F(MarketTest, SendsEachPriceUnderItsOwnTime) {
    const TimeZone utc("UTC0");
    sign_in();
    answers["POST /api/v1/upload"] = R"({"ok":true,"accepted":1,"day":"today"})";
    write_file(scanned(),
        R"(AUCTIONATOR_PRICE_DATABASE = {A = {["1"] = {m=1, h={["2400"]=1}}, ["2"] = {m=2, h={["2399"]=2}},
        ["3"] = {m=3, h={["2390"]=3}}, ["4"] = {m=4}}})");
    // Lists the first item of each upload with the day of its time, and notes whether the upload
    // broke off. The positions skip the field's name with its quote and colon: 8 characters after
    // the start of itemId and 11 after that of scannedAt.
    const auto sent = [&] {
        std::string times;
        try {
            upload_market_scans(market, client, std::nullopt);
        } catch (const Failure&) {
            times = "interrupted ";
        }
        for (const auto& upload : uploads) {
            const auto item = upload.substr(upload.find("itemId"), 9);
            times += item.substr(8) + "@" +
                     std::to_string(market_day(std::stoull(upload.substr(upload.find("scannedAt") + 11)))) +
                     " ";
        }
        // Clearing the list also resets the limit of serve(), so the next call may send two
        // uploads again.
        uploads.clear();
        return times;
    };
    mostUploads = 2;
    // The prices go out by age, each day by itself with its own time. The third upload is refused,
    // but the two before it count as sent, so the next call sends only day 2400.
    EXPECT_EQ(sent(), "interrupted 3@2390 2@2399 ");
    EXPECT_EQ(sent(), "1@2400 ");  // goes on where it was interrupted
    scan({{"A", {{5, 5}}}}, 2401);
    EXPECT_EQ(sent(), "5@2401 ");
}

// The add-on counts the day from the login on.
TEST_F(MarketTest, SendsWhatWasScannedAfterMidnight) {
    sign_in();
    answers["POST /api/v1/upload"] = R"({"ok":true,"accepted":1,"day":"today"})";
    // Both prices are under day 2400, but the second logout is at 01:00 of the next day. The price
    // is the hour, so the second scan differs from the first and has to be sent.
    for (const int hours : {21, 25}) {
        scan({{"A", {{1, hours}}}}, 2400);
        set_time_of_scan(marketEpoch + 2400 * secondsPerDay + hours * 3600);
        EXPECT_TRUE(upload_market_scans(market, client, std::nullopt).uploaded) << hours;
    }
}

TEST_F(MarketTest, AClockThatWasAheadHidesNothingAfterwards) {
    sign_in();
    answers["POST /api/v1/upload"] = R"({"ok":true,"accepted":1,"day":"today"})";
    const auto now = unix_time_secs(), nextYear = now + 365 * secondsPerDay;
    scan({{"A", {{1, 10}}}}, market_day(nextYear));
    set_time_of_scan(nextYear);
    // The scan claims to be from next year. A time ahead of the clock is not shown, as it would
    // outlast all honest ones.
    const auto seen = build_market_view(market, client, "A", {}).lastScannedAt;
    EXPECT_LE(seen, unix_time_secs());

    // Puts down an upload of next year, as a clock that was ahead would have left it. Compared
    // with that, a scan of today would look old and would not be sent.
    market.uploads.keep(
        client.id, {.realmPrices = {{"a", {nextYear}}}, .serverUrl = server.address(), .region = "us"});
    EXPECT_TRUE(upload_market_scans(market, client, std::nullopt).uploaded);
}

TEST_F(MarketTest, TriesAgainWhatDidNotArrive) {
    sign_in();
    scan({{"A", {{1, 10}}}});
    // The empty body gives status 500. A failed upload must not count as sent, or the successful
    // one below would find nothing to do.
    answers = {{"POST /api/v1/upload", ""}};
    const std::string refused = "Tallowick Cloud could not accept the upload right now (status 500).";
    EXPECT_EQ(failure_of([&] { upload_market_scans(market, client, std::nullopt); }), refused);
    EXPECT_EQ(failure_of([&] { sync_market_to_server(market, client, std::nullopt); }), refused);
    // Status 200 is not enough: an object without the expected fields is an invalid answer.
    answers = {{"POST /api/v1/upload", "{}"}};
    EXPECT_EQ(failure_of([&] { sync_market_to_server(market, client, std::nullopt); }),
        "Received an invalid response from Tallowick Cloud.");
    // The same fields in a list, by position, are accepted too.
    answers = {{"POST /api/v1/upload", R"([true,1,"d"])"}};
    EXPECT_TRUE(upload_market_scans(market, client, std::nullopt).uploaded);
    use_server("http://127.0.0.1:1");
    EXPECT_EQ(failure_of([&] { sync_market_to_server(market, client, std::nullopt); }),
        "Could not connect to Tallowick Cloud. Please check your internet connection.");
}

TEST_F(MarketTest, UnderstandsWhichItemAPlayerMeans) {
    const auto resolve = [&](const std::string& input) {
        const auto item = resolve_market_item(market, input, client);
        return std::to_string(item.itemId) + " " + item.name;
    };
    EXPECT_EQ(resolve(" thorium BAR "), "12359 Thorium Bar");
    EXPECT_EQ(resolve("lotus"), "13468 Black Lotus");
    EXPECT_EQ(resolve("https://x.example/item=13468/black-lotus"), "13468 Black Lotus");
    EXPECT_EQ(failure_of([&] { resolve("  "); }), "Enter an item name, item ID, or Wowhead item URL.");
    EXPECT_THAT(failure_of([&] { resolve("item=0"); }), HasSubstr("\"item=0\" wasn't in the quick catalog"));
    // A sign before the number is allowed. 4294967296 is 2^32, one more than an id can hold, and
    // must not wrap round to 0.
    EXPECT_EQ(parse_item_url_id("+7"), 7u);
    EXPECT_EQ(parse_item_url_id("item=4294967296"), std::nullopt);
}

TEST_F(MarketTest, ItemsAreShownAsTheGameNamesThemAndFoundInEnglishToo) {
    const auto name_of = [&](const std::string& input) {
        return resolve_market_item(market, input, client).name;
    };
    client.flavor = Flavor::forever;
    EXPECT_EQ(name_of("9206"), "Elixir of Greater Strength");
    // The English name of item 2771 comes from the stored names, that of 9206 from the catalogue,
    // and that of 2770 is learned below.
    market.names.save_item_names_cache(client.flavor, {{2771, "Tin Ore"}});
    write_file(folder.path() / "game/WTF/Account/ONE/SavedVariables/TallowickCompanion.lua",
        R"(TallowickCompanionDB = {codex = {items = {[9206] = {name = "Elixier der Stärke"},
            [2770] = {name = "Kupfererz"}, [2771] = {name = "Zinnerz"}}}})");
    // Even without names from the caller there is something to learn here: those of the
    // companion's file. The result tells whether anything new was kept, so the same name a second
    // time gives false, and so does a guess for an item whose name is known.
    EXPECT_TRUE(market.names.learn_market_item_names(client, {}));
    EXPECT_FALSE(market.names.learn_market_item_names(client, {{"9206", "Guess"}}));
    EXPECT_TRUE(market.names.learn_market_item_names(client, {{"2770", "Copper Ore"}}));
    EXPECT_FALSE(market.names.learn_market_item_names(client, {{"2770", "Copper Ore"}}));
    scan({{"PvP Horde", {{9206, 5}, {2770, 6}, {2771, 7}}}});
    struct {
        const char *own, *english;
    } const items[] = {
        {"Elixier der Stärke", "greater strength"}, {"Kupfererz", "copper ore"}, {"Zinnerz", "tin ore"}};
    for (const auto& [own, english] : items) {
        Market later(store, http);  // the names are stored
        // Both languages find the item, and the answer has the player's own name in either case.
        for (const auto* query : {own, english}) {
            const auto found = search_all_market_items(later, client, {}, false, {query}).items;
            ASSERT_THAT(found, SizeIs(1)) << query;
            EXPECT_EQ(found[0].name, own);
            EXPECT_EQ(resolve_market_item(later, query, client).name, own);
        }
    }
    // Names are kept apart for each flavor, because the same number can have another name there.
    EXPECT_EQ(market.names.load_item_names_cache(Flavor::classic_era)->count(9206), 0u);
}

TEST_F(MarketTest, WhatIsForSaleIsFoundByItsNameThoughTheCatalogueLacksIt) {
    client.flavor = Flavor::classic_anniversary;
    scan({{"Thunderstrike Horde", {{14047, 5}, {14046, 7}, {20520, 9}, {999010, 9}}}});
    market.names.learn_market_item_names(client, {{"14046", "Runecloth Bag"}, {"14047", "Runecloth"}});
    const auto find = [&](const std::string& input) {
        return resolve_market_item(market, input, client).itemId;
    };
    // Both names contain the word, and the one that equals it wins. A part of a name is enough
    // when no other fits better.
    EXPECT_EQ(find("runecloth"), 14047u);
    EXPECT_EQ(find("cloth bag"), 14046u);
    // Parts of items' numbers, and what the page writes for items without a name, are no names.
    for (const std::string input : {"mageweave", "0", "item", "#", "Item #999010"}) {
        EXPECT_THAT(
            failure_of([&] { find(input); }), HasSubstr("\"" + input + "\" wasn't in the quick catalog"));
    }
}

TEST_F(MarketTest, ASearchWithoutResultTellsHowManyNamesAreMissing) {
    scan({{"Firemaw Horde", {{8412, 5}, {2447, 7}, {2449, 7}, {13468, 9}}}});
    // The second number tells how many items for sale have no name, and it is given only when the
    // search finds nothing.
    const auto find = [&](const std::string& query) {
        const auto result = search_all_market_items(market, client, {}, false, {query});
        return std::pair(result.totalMatched, result.unnamed);
    };
    EXPECT_EQ(
        find("scorpok"), std::pair(1ul, 0ul));  // of a raider's things, which are not all in the catalogue
    // Items 2447 and 2449 have no name yet, so either of them could be the one that is meant.
    EXPECT_EQ(find("peacebloom"), std::pair(0ul, 2ul));
    EXPECT_EQ(find("2447"), std::pair(1ul, 0ul));
    market.names.learn_market_item_names(client, {{"2447", "Peacebloom"}});
    // One name is learned and the search succeeds. Item 2449 still has none, but that no longer
    // matters.
    EXPECT_EQ(find("peacebloom"), std::pair(1ul, 0ul));
}

TEST(MarketCatalogue, IsAnotherInEachGame) {
    const auto era = get_market_catalog({});
    ASSERT_THAT(era, SizeIs(120));
    // The positions pin the order of the list, so an entry put in the middle shifts them.
    EXPECT_EQ(era[52].name, "Elemental Sharpening Stone");
    EXPECT_EQ(era[119].name, "Mooncloth Bag");
    EXPECT_EQ(find_catalogue_item(Flavor::classic_era, 9206)->name, "Elixir of Giants");
    EXPECT_EQ(find_catalogue_item(Flavor::retail, 13468), nullptr);
    EXPECT_THAT(get_market_catalog(Flavor::unknown), IsEmpty());
}

// Nobody has sold Arcane Crystals for two months.
TEST(MarketPrices, GiveNoAdviceOnceTheyAreOld) {
    const auto now = unix_time_secs();
    const auto item = [](std::uint32_t id, std::uint64_t price, std::optional<std::uint64_t> seen) {
        // All items claim to be a buy at -50 %, so only the time at which they were seen can take
        // the signal away.
        return CachedMarketItem{.id = id, .price = price, .change = -50, .signal = "buy", .seen = seen};
    };
    const auto daysAgo = [&](int days) { return now - days * secondsPerDay; };
    const MarketItems items = {item(10620, 7, {}),
        item(12359, 10'000, daysAgo(2)),
        item(12360, 300'000, now),
        item(12363, 50'000, daysAgo(60))};
    EXPECT_EQ(search_market(Flavor::classic_era, items, {}, {"", "buy"}).totalMatched, 2u);
    std::string advice;
    for (const auto& found : search_market(Flavor::classic_era, items, {}, {}).items)
        advice += std::to_string(found.itemId) + found.signal + " ";
    // The first two tie, and the dearer goes first. The price of 60 days ago and the one without a
    // time lose their signal and move to the end.
    EXPECT_EQ(advice, "12360buy 12359buy 12363 10620 ") << "what was cheap long ago is no dip";

    const auto profits = cooldown_profits(Flavor::classic_era, items, {});
    ASSERT_THAT(profits, SizeIs(1));
    // The bar brings 300,000 and costs 10,000 + 50,000. Old prices are still used for this, and
    // those that are too old are named beside the result.
    EXPECT_EQ(profits[0].profitCopper, 240'000);
    EXPECT_EQ(write_json(profits[0].oldPrices),
        R"([{"name":"Arcane Crystal","seenAt":)" + std::to_string(daysAgo(60)) + "}]");
}

TEST(CooldownProfits, AreThoseOfTheGamesCrafts) {
    MarketItems items;
    for (const std::uint32_t id : {14256,
             14342,
             21842,
             21845,
             21885,
             21886,
             236951,
             236949,
             237018,
             237017,
             239198,
             239200,
             239703,
             7068,
             7077}) {
        items.push_back({.id = id, .price = id == 21845 ? 50'000u : id == 237017 ? 10u : 1'000u});
    }
    // The ids above are not in ascending order, so the list is sorted before cooldown_profits gets
    // it.
    sort_market_items(items);
    const auto profits = [&](Flavor flavor) {
        std::string text;
        for (const auto& profit : cooldown_profits(flavor, items, {})) {
            text += profit.matchKey + " " + std::to_string(profit.profitCopper) + " (" +
                    profit.reagentsSummary + ") ";
        }
        return text;
    };
    // With all prices at 1000, three Elemental Fire less one Heart of Fire give 2000, and one
    // Mooncloth less two Felcloth gives -1000.
    EXPECT_EQ(profits(Flavor::classic_era),
        "transmute: elemental fire 2000 (Heart of Fire) mooncloth -1000 (2x Felcloth) ");
    // The cloth costs 50000 and its three reagents 1000 each, which leaves 47000.
    EXPECT_EQ(profits(Flavor::classic_anniversary),
        "primal mooncloth 47000 (Bolt of Imbued Netherweave + Primal Life + Primal Water) ");
    // Two qualities of one thing: the cheaper reagent, and twice the result.
    EXPECT_EQ(profits(Flavor::retail),
        "arcanoweave bolt -8050 (5x Arcanoweave + 6x Imbued Bright Linen Bolt + 4x Mote of Wild Magic) ");
    // A game without known crafts has no profits, though all these items have prices. For retail
    // above, the sum is 2 * 1000 - (5 * 10 + 6 * 1000 + 4 * 1000) = -8050.
    EXPECT_EQ(profits(Flavor::unknown), "");
}

TEST_F(MarketTest, KeepsNamesOfBothWhoSaveAtOnce) {
    ItemNames other(store, http);
    // This instance reads the names before the other one saves, so its memory lacks "One". Its own
    // save has to join the stored names and not replace them; a third instance then reads what is
    // on disk.
    other.load_item_names_cache(client.flavor);
    market.names.save_item_names_cache(client.flavor, {{1, "One"}});
    other.save_item_names_cache(client.flavor, {{2, "Two"}});
    const auto names = ItemNames(store, http).load_item_names_cache(client.flavor);
    EXPECT_EQ(names->at(1), "One");
    EXPECT_EQ(names->at(2), "Two");
}

}  // namespace
}  // namespace tallowick
