/*
 * Runs sync_loot_awards against a temporary game folder, a temporary data folder and a server on
 * this machine. A test writes awards with give(), calls sync(), and then looks at the events it
 * returned and at the requests that serve() put into posted. What was sent is remembered in
 * loot_council_synced.json, so several tests call sync() again to see what is not repeated. The
 * guild list and the refused text can be changed between two calls.
 */
#include "loot_awards.h"

#include <gmock/gmock.h>

#include <cstdlib>
#include <mutex>

#include "app_config.h"
#include "loopback_server.h"
#include "write_file.h"

namespace tallowick {
namespace {

using testing::ElementsAre;

// GoogleTest builds a new fixture for each test, so no award, sign-in or remembered key passes
// from one test to the next.
class LootAwards : public testing::Test {
protected:
    LootAwards() {
        setenv("XDG_DATA_HOME", (folder.path() / "data").c_str(), 1);
        fs::create_directories(store.app_data_dir());
        client.path = folder.path() / "game";
        client.addonsPath = folder.path() / "game/Interface/AddOns";
        client.flavor = Flavor::forever;
        // The address is known only once the server member exists, so it is set here in the
        // constructor body.
        store.update_config([&](AppConfig& config) {
            config.marketServerUrl = server.address();
            config.authSession = {"token", {1, "sub", "Player#1234", 0}, 5};
        });
    }

    // Each account has its own file, and a second call for the same account replaces its awards.
    // The text goes into the Lua table unchanged, so entries need commas between them.
    void give(const std::string& account, const std::string& awards) {
        write_file(fs::path(client.path) / "WTF/Account" / account / "SavedVariables/TallowickCompanion.lua",
            "TallowickCompanionDB = { lootCouncil = { awards = {" + awards + "} } }");
    }

    std::string serve(const std::string& request) {
        const std::lock_guard guard(lock);
        // The space after "guilds" ends the path, so that requests for a single guild do not get
        // the list.
        if (request.starts_with("GET /api/v1/guilds ")) return LoopbackServer::answer(200, guilds);
        const auto line = request.substr(0, request.find(" HTTP/"));
        // Noted before the answer is chosen, so a refused request appears in posted too. An entry
        // looks like "guilds/5/loot-awards {...}".
        posted.push_back(
            line.substr(line.find("guilds/")) + " " + request.substr(request.find("\r\n\r\n") + 4));
        return LoopbackServer::answer(request.find(refused) == request.npos ? 201 : 500, "");
    }

    // The events for the page, and the requests that the server has received.
    std::vector<std::string> sync() {
        // Afterwards posted holds the requests of the latest run alone.
        posted.clear();
        std::vector<std::string> heard;
        const Events events([&](std::string_view name, std::string payload) {
            heard.push_back(std::string(name) + " " + payload);
        });
        sync_loot_awards(store, http, events, client, {client});
        return heard;
    }

    TemporaryFolder folder;
    AppStore store{folder.path() / "app"};
    HttpClient http{"Tallowick/0.1.0"};
    WowClient client;
    std::mutex lock;
    // Must be text that occurs in no request, as a match makes the server answer 500.
    std::string refused = "nothing is";
    // The first id is not a whole number and the second guild plays retail, so neither may receive
    // awards of this client. Guild 5 takes those of the realm "PvP", and guild 4 takes the one
    // from "HC".
    std::string guilds =
        R"({"guilds":[{"id":1.5},{"id":3,"flavor":"retail"},{"id":4,"flavor":"forever","ruleset":"pve"},)"
        R"({"id":5,"flavor":"forever","ruleset":"PvP"}]})";
    std::vector<std::string> posted;
    // Declared last, so it is destroyed first and the members that serve() uses outlive it.
    LoopbackServer server{[this](const std::string& request) { return serve(request); }};
};

constexpr const char* blade =
    R"({ itemId = 18832, itemName = "Brutality Blade", awardedTo = "Alda Storm", bossName = "Ragnaros", )"
    R"(response = "BIS", realm = "PvP", ts = 20 },)";
constexpr const char* band = R"({ itemName = "Band", awardedTo = "Rexxar Ash", realm = "HC", ts = 10 },)";

}  // namespace

// The blade is in both accounts but is sent once. The band has the earlier time, 10 against 20,
// and therefore goes first. The entry with a blank name and the stray 7 are skipped. As the band
// is refused, the event counts 1, and the next run sends the band alone.
TEST_F(LootAwards, GoToTheGuildOfTheirWorldOnce) {
    give("B", blade);
    give("A", std::string(blade) + band + R"({ itemName = "  ", awardedTo = "Nobody" }, 7)");
    refused = "Band";
    EXPECT_THAT(sync(), ElementsAre("loot-council-auto-uploaded 1"));
    EXPECT_THAT(posted,
        ElementsAre(
            R"(guilds/4/loot-awards {"awarded_at":10,"awarded_to":"Rexxar Ash","boss_name":"","item_id":0,"item_name":"Band","note":"","response":""})",
            R"(guilds/5/loot-awards {"awarded_at":20,"awarded_to":"Alda Storm","boss_name":"Ragnaros","item_id":18832,"item_name":"Brutality Blade","note":"","response":"BIS"})"));
    refused = "nothing is";
    sync();
    EXPECT_EQ(posted.size(), 1u);
    EXPECT_THAT(sync(), ElementsAre());
    EXPECT_TRUE(posted.empty());
}

// The 2000 added keys belong to no award in the game's file and have to go, leaving the two for
// blade and band. The last run proves that the right ones were kept: shortening the list by its
// length alone could lose a digest and send that award twice.
TEST_F(LootAwards, AreForgottenOnlyWhenTheGameHasForgottenThem) {
    give("A", blade);
    sync();
    const auto path = store.app_data_dir() / "loot_council_synced.json";
    auto keys = read_json<std::vector<std::string>>(read_file(path).value());
    // Comes after all digests.
    for (int old = 0; old != 2000; ++old) keys.push_back("f" + std::to_string(old));
    write_file(path, write_json(keys));
    give("A", std::string(blade) + band);
    sync();
    EXPECT_EQ(read_json<std::vector<std::string>>(read_file(path).value()).size(), 2u);
    sync();
    EXPECT_TRUE(posted.empty());
}

// The stored digest stands for the blade, so the way keys are calculated has to stay the same. Any
// change would send awards again that users already have on the server.
TEST_F(LootAwards, ThatTheFirstVersionHasSentAreNotSentAgain) {
    write_file(store.app_data_dir() / "loot_council_synced.json",
        R"(["dfe5eda8be9b5cdc773ca5c4319c5765e0b6084e0aff64efddaee42a9bebec3d"])");
    give("A", std::string(blade) + band);
    sync();
    EXPECT_THAT(posted, ElementsAre(testing::HasSubstr("Band")));
}

TEST_F(LootAwards, OfAnotherMachineAreNotSentAgain) {
    const auto play_with = [&](const std::string& ledger, const std::string& awards) {
        write_file(fs::path(client.path) / "WTF/Account/A/SavedVariables/TallowickCompanion.lua",
            "TallowickCompanionDB = { codex = { items = { [1] = {} }, ledger = \"" + ledger +
                "\" }, lootCouncil = { awards = {" + awards + "} } }");
        sync();
        return posted.size();
    };
    const auto ledger = store.app_data_dir() / "codex_sync_ledger.json";
    // The JSON breaks off before an id, so this machine cannot tell whether the game's file is its
    // own and sends nothing.
    write_file(ledger, R"({"files":{"x")");
    EXPECT_EQ(play_with("here", band), 0u) << "whose it is cannot be told";
    write_file(ledger, R"({"files":{"x":{}},"id":"here"})");
    // The file names another ledger, so the blade is taken as already sent from there.
    EXPECT_EQ(play_with("there", blade), 0u);
    // Just one request is left: the blade counts as sent, while the band was merely held back in
    // the first step.
    EXPECT_EQ(play_with("here", std::string(blade) + band), 1u);
    EXPECT_EQ(play_with("here", std::string(blade) + band), 0u);
    // If the codex module is switched off, the file still names the machine from which it was copied.
    EXPECT_EQ(
        play_with("there", R"({ itemName = "Ring", awardedTo = "Alda Storm", ts = 30, ledger = "" })"), 1u);
}

TEST_F(LootAwards, WaitForAGuildAndForASignIn) {
    give("A", blade);
    guilds = "{}";
    EXPECT_THAT(sync(), ElementsAre());
    EXPECT_TRUE(posted.empty());
    // The server now offers a guild, but without a sign-in nothing is sent and no event is raised.
    store.update_config([](AppConfig& config) { config.authSession.reset(); });
    guilds = R"({"guilds":[{"id":9}]})";
    EXPECT_THAT(sync(), ElementsAre());
    EXPECT_TRUE(posted.empty());
}

}  // namespace tallowick
