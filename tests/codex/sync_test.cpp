/*
 * Runs whole syncs of companion files against a server on the same machine and compares what it
 * accepted with what the files had counted. Each test writes a SavedVariables text, calls
 * sync_codex and reads the totals that serve and take have added up. The program's spool and
 * ledger stay on disk between syncs, so a test is a story whose steps build on each other. Failed
 * answers, sign-outs, restored backups, copied settings and moved folders are played through, and
 * each kill must still arrive exactly once.
 */
#include "sync.h"

#include <gmock/gmock.h>
#include <sys/resource.h>

#include <csignal>
#include <cstdlib>
#include <ctime>
#include <list>
#include <mutex>
#include <random>
#include <sstream>

#include "app_config.h"
#include "failure_of.h"
#include "gzip.h"
#include "loopback_server.h"
#include "lua.h"
#include "sync_store.h"
#include "text.h"
#include "write_file.h"

namespace tallowick {
namespace {

using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

// Plays the server and adds up everything that it has accepted.
struct Accepted {
    // Counts accepted uploads only: serve returns before this for GET requests and for uploads
    // that it refuses.
    int requests = 0;
    std::map<std::string, std::set<std::string>> ids;  // the keys are names of lists
    std::map<std::string, std::int64_t> kills;         // the keys are names of creatures
    std::map<std::string, std::int64_t> drops;         // the keys are item ids
    std::set<std::string> characters;
    // The accepted batches by digest; a batch that comes again is not counted again.
    std::set<std::string> batches;
    std::string text;  // everything that was sent
};

// Gives each test its own folder, store, game client and server. A test sets the sign-in, the
// misbehaviour and the companion's file first, then syncs, then looks at what was accepted.
class CodexSync : public testing::Test {
protected:
    CodexSync() {
        // Keeps the user's real data directory out of the tests. The 1 replaces a value that is
        // already set.
        setenv("XDG_DATA_HOME", (folder.path() / "data").c_str(), 1);
        fs::create_directories(store.app_data_dir());
        client.id = client.path = folder.path() / "_classic_era_";
        client.addonsPath = folder.path() / "_classic_era_/Interface/AddOns";
        client.flavor = Flavor::classic_era;
        store.update_config([&](AppConfig& config) { config.marketServerUrl = server.address(); });
        sign_in();
    }

    void sign_in(int account = 1) {
        store.update_config([&](AppConfig& config) {
            config.authSession = {"token", {account, "sub", "Player#1234", 0}, 5};
        });
    }
    void sign_out() {
        store.update_config([](AppConfig& config) { config.authSession.reset(); });
    }

    // Follows the current client, so tests that switch games must set client before they call
    // this.
    fs::path saved(const std::string& account = "ONE") const {
        return fs::path(client.path) / "WTF/Account" / account / "SavedVariables/TallowickCompanion.lua";
    }

    // GET requests are answered before the misbehaviour is looked at, so failures hit uploads
    // only. A refused upload leaves no trace in accepted. With losesAnswers the upload is taken in
    // first and the failure is sent afterwards, which the client cannot tell from a refusal.
    std::string serve(const std::string& request) {
        const std::lock_guard guard(lock);
        auto body = request.substr(request.find("\r\n\r\n") + 4);
        // The blank at the end closes the address, so only this exact character and flavor get the
        // date.
        if (request.starts_with("GET /api/v1/armory/character/Everlook/Thrall?flavor=classic_era "))
            return LoopbackServer::answer(200, "{\"syncedAt\":" + std::to_string(syncedAt) + "}");
        if (request.starts_with("GET")) return LoopbackServer::answer(200, missingItems);
        const auto failure = misbehaviour == "silence" ? "" : misbehaviour;
        if (!misbehaviour.empty() && !losesAnswers) return failure;
        ++accepted.requests;
        // Characters come as plain JSON, batches as gzip. This upload gets its 200 even when
        // losesAnswers is set, so only the answers to batches are lost.
        if (request.starts_with("POST /api/v1/armory/sync-companion")) {
            accepted.text += body;
            const auto characters = read_json<JsonValue>(body);
            for (const auto& character : *characters.find("characters")->list())
                accepted.characters.insert(*character.find("name")->text());
            return LoopbackServer::answer(200, "");
        }
        body = from_gzip(body, 1 << 20).value();
        accepted.text += body;
        // Must run before the misbehaviour is checked: the data count as accepted even if the
        // client never hears of it.
        const auto counts = take(read_json<JsonValue>(body));
        return misbehaviour.empty() ? LoopbackServer::answer(200, counts) : failure;
    }

    // Notes the ids in a batch and adds up its kills and drops, but the sums only for a digest
    // that is new. The client may therefore repeat a batch after a lost answer, provided that it
    // is unchanged; the same kills under another digest would count twice.
    std::string take(const JsonValue& batch) {
        std::map<std::string, std::size_t> counts;
        const bool isNew = accepted.batches.insert(*batch.find("batchSha256")->text()).second;
        for (const auto* name : {"items", "quests", "npcs", "objects", "spells", "recipes", "zoneMaps"}) {
            const auto* list = batch.find(name);
            for (const auto& record : list ? *list->list() : JsonValue::List()) {
                // Recipes carry a spellId instead of an id. Zone maps have neither and are known
                // by their zone.
                const auto* id = record.find("id") ? record.find("id") : record.find("spellId");
                accepted.ids[name].insert(write_json(id ? *id : *record.find("zone")));
                ++counts[name];
                // Comes after the counting, because a repeated batch still needs an answer with
                // its numbers.
                if (!isNew) continue;
                const auto* kills = record.find("killDelta");
                if (kills) accepted.kills[*record.find("name")->text()] += read_json<std::int64_t>(*kills);
                const auto* drops = record.find("dropDeltas");
                if (!drops) continue;
                for (const auto& [item, count] : *drops->object())
                    accepted.drops[item] += read_json<std::int64_t>(count);
            }
        }
        return "{\"itemsUpserted\":" + std::to_string(counts["items"]) +
               ",\"questsUpserted\":" + std::to_string(counts["quests"]) +
               ",\"npcsUpserted\":" + std::to_string(counts["npcs"]) + ",\"dropSamplesAdded\":0}";
    }

    CodexSyncStatus sync() { return sync_codex(store, http, client); }

    TemporaryFolder folder;
    AppStore store{folder.path() / "app"};
    HttpClient http{"Tallowick/0.1.0"};
    WowClient client;
    std::mutex lock;
    Accepted accepted;
    // Holds a complete HTTP answer to send instead of the right one. Empty means that the server
    // behaves, and "silence" means that it sends nothing.
    std::string misbehaviour, missingItems = R"({"itemIds":[]})";
    std::uint64_t syncedAt = 0;  // when the server got Thrall last
    bool losesAnswers = false;   // misbehaves only after it has accepted the data
    // Declared last, so that everything serve uses exists before the first request and outlives
    // the server.
    LoopbackServer server{[this](const std::string& request) { return serve(request); }};
};

std::int64_t sum_of(const LuaTable& records, std::string_view counter) {
    std::int64_t sum = 0;
    for (const auto& record : records) sum += to_whole(record.table().number(counter).value_or(0));
    return sum;
}

std::int64_t sum_of(const std::map<std::string, std::int64_t>& counts) {
    std::int64_t sum = 0;
    for (const auto& [key, count] : counts) sum += count;
    return sum;
}

}  // namespace

// The game's stand-in plays an evening. At the end, the server must have what the game has written.
TEST_F(CodexSync, BringsAPlayedSessionToTheServerOnce) {
    // Each interface number is also the name of an account folder, so the earlier files stay
    // beside the new one. The sync must then send just what the new file brings.
    for (const std::string interface : {"11509", "16001", "120107"}) {
        fs::create_directories(saved(interface).parent_path());
        // The script's path is relative, so the tests must be started in the folder that contains
        // tests.
        const auto play =
            "lua5.1 tests/companion/played_session.lua '" + saved(interface).native() + "' " + interface;
        ASSERT_EQ(std::system(play.c_str()), 0);
        accepted = {};
        const auto status = sync();

        const auto file = parse_lua_global_table(read_file(saved(interface)).value(), "TallowickCompanionDB");
        const auto& codex = (*file)->table("codex");
        for (const auto* kind : {"items", "quests", "npcs", "objects", "spells", "recipes", "zoneMaps"})
            EXPECT_EQ(accepted.ids[kind].size(), codex.table(kind).size()) << interface << " " << kind;
        EXPECT_EQ(sum_of(accepted.kills), sum_of(codex.table("npcs"), "kills")) << interface;
        EXPECT_EQ(accepted.characters.size(), 3u) << interface;
        EXPECT_EQ(accepted.characters.contains("Maerwyn Vale"), interface == "16001");
        EXPECT_EQ(status.uploadedItems, codex.table("items").size());
        EXPECT_EQ(status.pendingItems + status.pendingNpcs, 0u);

        accepted = {};
        // The files are unchanged, so nothing may be uploaded, yet the totals and the digest must
        // still be reported.
        const auto again = sync();
        EXPECT_EQ(accepted.requests, 0) << interface;
        EXPECT_EQ(again.localItemsTracked, status.localItemsTracked);
        EXPECT_EQ(again.fileSha256, status.fileSha256);
        EXPECT_FALSE(again.has_uploaded());
    }
}

// Buffs, pets, links, shared quests and a group. The names of these players must not be in any data that
// others can read.
TEST_F(CodexSync, NamesNobodyButThePlayersOwnCharacter) {
    for (const std::string interface : {"11509", "16001", "20506", "50504", "120107"}) {
        for (const std::string language : {"enUS", "deDE", "koKR", "ruRU"}) {
            // Twenty files in all, one account folder for each pair, and a single sync reads them
            // together.
            const auto file = saved(interface + language);
            fs::create_directories(file.parent_path());
            const auto play =
                "lua5.1 tests/companion/strangers_session.lua '" + file.native() + "' " + interface;
            ASSERT_EQ(std::system((play + " " + language).c_str()), 0) << interface << language;
        }
    }
    sync();
    // Proves that the texts were sent and their names replaced. Without it, the checks below would
    // also pass if nothing had arrived.
    EXPECT_THAT(accepted.text, HasSubstr("Well met, <name>!"));
    for (const auto* name : {"Zugrim", "Moonbeth", "Aggralan"})
        EXPECT_THAT(accepted.text, Not(HasSubstr(name)));
    EXPECT_EQ(accepted.characters, (std::set<std::string>{"Elaruna", "Elaruna Storm"}));
}

// Older companions have recorded too much, and some of it is still waiting to be sent.
TEST_F(CodexSync, LeavesOutThePeopleInOldRecords) {
    write_file(saved(),
        R"(TallowickCompanionDB = { characters = { ["Everlook - Тралл"] = {}, ["Everlook - Джайна"] = {},
        ["Everlook - Elaruna"] = { armory = {
        equipment = { { slot = 16, id = 873, lines = { "Two-Hand", "<Made by Zugrim>" } } } } } }, codex = {
        quests = { ["788"] = { name = "Teeth", desc = "Elaruna, meet Elarunas." },
        ["789"] = { name = "Sting", desc = "Жду Тралла, Тралл. Джайну. Траллхейм." } },
        npcs = { ["7000"] = { name = "Crawler", sub = "Zugrim's Companion" }, ["31216"] = { name = "Zugrim" }, ["3881"] = { name = "Grimtak",
        sub = "Butcher" } }, objects = { ["n:zugrim"] = { id = 0, name = "Zugrim", opens = 0 },
        ["n:peacebloom"] = { id = 0, name = "Peacebloom", opens = 0 }, ["1618"] = { name = "Peacebloom" },
        ["n:copper vein"] = { id = 0, name = "Copper Vein" } } } })");
    // While signed out, the sync only fills the spool, so the old records are waiting when the
    // block below changes it.
    sign_out();
    sync();
    {  // An older version may have closed these batches already.
        // The waiting batches are put down as sent ones and the mark of the cleaning is taken
        // back, so the next sync has to clean closed batches too. The block ends files before that
        // sync opens the same store.
        SyncStore files(store.app_data_dir());
        files.spool().sent = files.spool().flavors;
        files.spool().isWithoutReaders = false;
        files.save();
    }
    sign_in();
    sync();
    EXPECT_THAT(accepted.text, Not(HasSubstr("Zugrim")));
    // Inflected names are replaced, such as Тралла and Джайну, but longer words that merely begin
    // like a name stay: Elarunas and Траллхейм.
    for (const auto* kept :
        {"<name>, meet Elarunas.", "Жду <name>, <name>. <name>. Траллхейм.", "Butcher", "Two-Hand"})
        EXPECT_THAT(accepted.text, HasSubstr(kept));
    // Four objects were written and only Zugrim is missing. Peacebloom has the same fields, but a
    // numbered object bears its name too; Copper Vein has no opens at all.
    EXPECT_EQ(accepted.ids["objects"].size(), 3u);
}

// Some characters have the same names as things in the stories.
TEST_F(CodexSync, KeepsTheWordsOfQuestsAndWhatWaitsForItsAnswer) {
    // Quest 1 is as old as textsSince, so its text must stay as it is, even when a character is
    // called Light. Quest 2 is one second older, and there the name is replaced although Korean
    // letters touch it.
    const auto play = [&](const std::string& characters) {
        write_file(saved(),
            "TallowickCompanionDB = { characters = { " + characters + R"( }, codex = { textsSince = 100,
            quests = { ["1"] = { name = "Dawn", desc = "May the Light guide you.", ts = 100 },
            ["2"] = { name = "Dusk", desc = "Thrall님, 안녕Thrall!", ts = 99 } },
            npcs = { ["7"] = { name = "Wolf", kills = 5, ts = 100 } } } })");
    };
    play(R"(["Everlook - Thrall"] = {})");
    // The server takes the batch but answers 500, so the batch goes on waiting. The new character
    // Light must not alter it before it is repeated: a changed text would give another digest, and
    // the 5 kills would become 10.
    misbehaviour = LoopbackServer::answer(500, "");
    losesAnswers = true;
    EXPECT_THROW(sync(), Failure);
    misbehaviour.clear();
    play(R"(["Everlook - Thrall"] = {}, ["Everlook - Light"] = {})");
    sync();
    EXPECT_THAT(accepted.text, HasSubstr("May the Light guide you."));
    EXPECT_THAT(accepted.text, HasSubstr("<name>님, 안녕<name>!"));
    EXPECT_EQ(accepted.kills.at("Wolf"), 5);
}

// Players download the settings of others, which contain all of these players' characters.
TEST_F(CodexSync, PublishesNoCharactersThatCameWithSomebodyElsesSettings) {
    // The first sync leaves the ledger's name in this folder, where the test reads it.
    const auto collector = client.addonsPath / fs::path("TallowickCompanion_Codex");
    fs::create_directories(collector);
    sync();
    // The name stands between the first two quotation marks. It is copied because the text that
    // was read is gone after this statement.
    const std::string own(split(*read_file(collector / "TallowickCodexLedger.lua"), '"')[1]);
    const auto play = [&](const std::string& ledger, const std::string& characters) {
        write_file(saved(),
            "TallowickCompanionDB = { codex = { ledger = \"" + ledger + "\" }, characters = {" + characters +
                "} }");
        accepted = {};
        sync();
        return accepted.characters;
    };
    const std::string theirs = R"(["Everlook - Zugrim"] = { ledger = "theirs" },)",
                      old = R"(["Everlook - Moonbeth"] = {},)",
                      mine = R"(["Everlook - Thrall"] = { ledger = ")" + own + R"(" },)",
                      withoutCodex = R"(["Everlook - Jaina"] = { ledger = "" },)";
    // With a foreign ledger in the file, even the character without a ledger is held back. With
    // the own ledger, the character marked "theirs" is still left out, while an empty ledger is
    // accepted.
    EXPECT_EQ(play("theirs", theirs + old), std::set<std::string>());
    EXPECT_EQ(play(own, theirs + mine + withoutCodex), (std::set<std::string>{"Jaina", "Thrall"}));
}

// The program's folder is lost, but the game's is not. So nobody knows which data were sent.
TEST_F(CodexSync, SendsWhatALostLedgerKnewWithoutItsCounts) {
    fs::create_directories(client.addonsPath / fs::path("TallowickCompanion_Codex"));
    write_file(saved(),
        R"(TallowickCompanionDB = { codex = { ledger = "lost", items = { ["2589"] = { name = "Cloth" } },
        npcs = { ["7"] = { name = "Wolf", kills = 5, drops = { ["2589"] = 3 } } } } })");
    EXPECT_EQ(sync().uploadedItems, 1u);
    EXPECT_EQ(accepted.ids["npcs"], std::set<std::string>{"7"});
    // The records arrive, but without their 5 kills and 3 drops, because the server may have
    // counted these already.
    EXPECT_EQ(sum_of(accepted.kills) + sum_of(accepted.drops), 0);
}

// The game's counters only grow. Whatever happens, the server must have the same numbers at the end.
TEST_F(CodexSync, CountsEveryKillOnceWhateverTheServerDoes) {
    // A fixed seed, so that a failure can be repeated.
    std::mt19937 random(7);
    const auto chance = [&](unsigned most) { return random() % most; };
    std::map<std::string, std::int64_t> kills, drops;
    // In turn: no misbehaviour, a server error, a 200 that is no JSON, an answer that breaks off
    // long before its 900 bytes, and no answer at all.
    const std::string answers[] = {"",
        LoopbackServer::answer(500, "<html>"),
        LoopbackServer::answer(200, "<html>Please sign in to this network</html>"),
        "HTTP/1.1 200 X\r\nContent-Length: 900\r\n\r\n{\"itemsUps",
        "silence"};
    for (int evening = 0; evening != 40; ++evening) {
        std::string npcs;
        for (int id = 1; id <= 6; ++id) {
            const auto name = "Wolf " + std::to_string(id), item = std::to_string(100 + id);
            // The counters hold totals, as in the companion's file, so the sync itself has to find
            // out what is new.
            kills[name] += chance(3);
            drops[item] += chance(2);
            npcs += "[\"" + std::to_string(id) + "\"] = { id = " + std::to_string(id) + ", name = \"" + name +
                    "\", drops = { [\"" + item + "\"] = " + std::to_string(drops[item]) +
                    " }, kills = " + std::to_string(kills[name]) + " },";
        }
        const auto text = "TallowickCompanionDB = { codex = { npcs = {" + npcs + "} } }\n";
        // On the last evening the server behaves and the player is signed in, so that everything
        // still waiting can arrive before the totals are compared.
        misbehaviour = evening == 39 ? "" : answers[chance(5)];
        losesAnswers = chance(2) == 0;
        if (chance(4) == 0 && evening != 39) {
            sign_out();
        } else {
            sign_in();
        }
        // The first sync runs while the game is writing its file.
        for (const auto& written : {text.substr(0, chance(text.size())), text}) {
            // The first text is cut at a random place, possibly to nothing. Half a file must
            // neither lose kills nor make the whole one count again.
            write_file(saved(), written);
            try {
                EXPECT_EQ(sync().requiresAuth, !store.read_config().authSession);
            } catch (const Failure& failure) {
                EXPECT_THAT(failure.what(), HasSubstr("Codex")) << misbehaviour;
            }
        }
    }
    // An item that never dropped stands here as 0, but a drop that did not happen is not sent.
    std::erase_if(drops, [](const auto& drop) { return drop.second == 0; });
    EXPECT_EQ(accepted.kills, kills);
    EXPECT_EQ(accepted.drops, drops);
}

// The counters in the companion's file.
struct Recorded {
    struct Creature {
        std::int64_t kills = 0, time = 0;
        std::map<int, std::int64_t> drops;
    };
    std::map<int, Creature> creatures;
    std::map<int, std::int64_t> items;  // when each thing was seen for the first time; this never changes
    std::string ledger, origin;

    // The names "Wolf 1", "Wolf 2" and so on are the keys under which accepted.kills adds up, so
    // the tests rely on them.
    std::string text() const {
        std::ostringstream text;
        text << "TallowickCompanionDB = { codex = { ledger = \"" << ledger << "\", origin = \"" << origin
             << "\", items = {";
        for (const auto& [id, time] : items)
            text << "[\"" << id << "\"] = { name = \"Item\", ts = " << time << " },";
        text << "}, npcs = {";
        for (const auto& [id, creature] : creatures) {
            text << "[\"" << id << "\"] = { name = \"Wolf " << id << "\", ts = " << creature.time
                 << ", kills = " << creature.kills << ", drops = {";
            for (const auto& [item, count] : creature.drops)
                text << "[\"" << item << "\"] = " << count << ",";
            text << "} },";
        }
        text << "} } }\n";
        return text.str();
    }
};

// Plays a month of evenings on two machines. Whatever the player does with the files, everything must be
// counted exactly once.
TEST_F(CodexSync, CountsAMonthOnceThroughRestoredBackupsMovedFoldersAResetAndASecondMachine) {
    struct Machine {
        // Each machine has its own program folder, so neither knows what the other has sent.
        AppStore store;
        fs::path game;
        Recorded file;
        std::vector<Recorded> backups;
    };
    for (const unsigned seed : {3, 7}) {
        std::mt19937 random(seed);
        const auto chance = [&](unsigned most) { return random() % most; };
        accepted = {};
        std::map<std::string, std::int64_t> kills, drops;
        std::int64_t time = 1'790'000'000;
        // Collects what happened, for the message when a seed fails.
        std::string story;
        // The front is the machine in use. reverse() exchanges the two by relinking, without
        // moving a Machine.
        std::list<Machine> machines;
        for (const auto* name : {"one", "two"}) {
            const auto home = folder.path() / std::to_string(seed) / name;
            auto& machine = machines.emplace_back(AppStore(home / "app"), home / "game 0");
            fs::create_directories(home / "app");
            fs::create_directories(machine.game / "Interface/AddOns/TallowickCompanion_Codex");
            machine.store.update_config([&](AppConfig& config) {
                config.marketServerUrl = server.address();
                config.authSession = {"token", {1, "sub", "Player#1234", 0}, 5};
            });
        }
        // Points the fixture's client at this machine. It must come before saved() and before a
        // sync, which both go by client.
        const auto place = [&](const Machine& machine) {
            client.id = client.path = machine.game;
            client.addonsPath = machine.game / "Interface/AddOns";
        };
        // Takes the file by value, since callers pass a backup or the other machine's file, which
        // must stay as they are.
        const auto save = [&](Machine& machine, Recorded file) {
            machine.file = std::move(file);
            place(machine);
            write_file(saved(), machine.file.text());
        };
        const auto sync = [&](Machine& machine) {
            place(machine);
            sync_codex(machine.store, http, client);
        };
        const auto play = [&](Machine& machine) {
            auto file = machine.file;
            place(machine);
            const auto ledger =
                read_file(client.addonsPath / fs::path("TallowickCompanion_Codex/TallowickCodexLedger.lua"));
            // The game loads the ledger's name from the program's file and stores it with its
            // recordings. Without that file the name is empty.
            file.ledger = ledger ? split(*ledger, '"')[1] : "";
            // Only the first sight of a thing is stored: a known id keeps its old time, although
            // the clock moves on.
            for (int met = 0; met != 6; ++met) file.items.try_emplace(1 + chance(40), time += 60);
            for (int met = 0; met != 5; ++met) {
                const int id = 1 + chance(8), item = 100 + chance(12);
                auto& creature = file.creatures[id];
                creature.time = time += 60;
                ++creature.kills;
                ++kills["Wolf " + std::to_string(id)];
                ++creature.drops[item];
                ++drops[std::to_string(item)];
            }
            save(machine, std::move(file));
        };

        // Nothing has been played yet; this gives both games their ledger before the first
        // evening.
        for (auto& machine : machines) sync(machine);
        for (int evening = 0; evening != 30; ++evening) {
            // Looked up anew each evening, because reverse() changes which machine is in front.
            auto& here = machines.front();
            auto& there = machines.back();
            time += 80'000;
            play(here);
            // Skips the events below too, and must: a reset or a restored backup would destroy
            // kills that no sync has seen, and nobody could count those.
            if (chance(3) == 0) continue;  // the program does not run every evening
            sync(here);
            here.backups.push_back(here.file);
            switch (chance(6)) {
                case 0:
                    story += " restore";
                    // The counters fall back to an earlier evening that was already sent. What is
                    // played from there on is new, even while the numbers are still below the
                    // highest ones known.
                    save(here, here.backups[chance(here.backups.size())]);
                    sync(here);
                    break;
                case 1: {
                    story += " move";
                    const auto moved = here.game.parent_path() / ("game " + std::to_string(evening + 1));
                    fs::rename(here.game, moved);
                    // The program's folder stays where it is, so it has to recognize the same
                    // recordings under a new path.
                    here.game = moved;
                    break;
                }
                case 2:
                    story += " reset";
                    // Empties the counters in memory as well, so that the next evening starts from
                    // zero and not from the deleted file.
                    save(here, {});
                    fs::remove(saved());
                    break;
                case 3:
                    story += " other";
                    // The other machine reads the copy before anybody plays on it, and must not
                    // send again what came from here.
                    save(there, here.file);
                    sync(there);
                    machines.reverse();
                    break;
            }
        }
        for (auto& machine : machines) sync(machine);
        ASSERT_EQ(accepted.kills, kills) << seed << story;
        ASSERT_EQ(accepted.drops, drops) << seed << story;
    }
}

// Players copy the settings of one account over another's, or into a new game, and play there before the
// program has read the copy. Older companions do not store where their recordings come from.
TEST_F(CodexSync, CountsCopiedSettingsOnceInEveryAccountAndGame) {
    auto other = client;
    other.id = other.path = folder.path() / "_forever_";
    other.flavor = Flavor::forever;
    for (const std::string origin : {"", "a"}) {
        accepted = {};
        // The second round starts 1,000,000 seconds later, so that its times do not meet those of
        // the first.
        std::int64_t time = 1'790'000'000 + static_cast<int>(origin.size()) * 1'000'000, kills = 0;
        const auto play = [&](const WowClient& game, const std::string& account, Recorded& file) {
            for (int met = 0; met != 3; ++met) file.items.try_emplace(1 + time % 977, time += 60);
            auto& boar = file.creatures[3098];
            boar.time = time += 60;
            boar.kills += 2;
            // Counts only what is really played. Copying a file adds nothing here, so the server
            // may not gain from it either.
            kills += 2;
            client = game;
            write_file(saved(account), file.text());
        };
        // A copy, because play and syncAll overwrite client.
        const auto era = client;
        const auto syncAll = [&] {
            for (const auto& game : {era, other}) {
                client = game;
                sync();
            }
            client = era;
            EXPECT_EQ(accepted.kills["Wolf 3098"], kills) << origin;
        };

        Recorded one, two;
        one.origin = origin;
        two.origin = origin + origin;
        for (int evening = 0; evening != 3; ++evening) {
            play(era, "ONE", one);
            play(era, "TWO", two);
        }
        syncAll();
        // Accounts ONE and TWO have 6 kills each, so 12 were sent. Now three files go on from the
        // 6 of ONE and gain 2 each, so they all say 8, but the total may only rise to 18. The last
        // evening adds 4 * 2 and makes it 26.
        auto three = one, four = one;
        two = one;
        play(era, "THREE", three);
        play(other, "ONE", four);
        play(era, "TWO", two);
        syncAll();
        play(era, "ONE", one);
        play(era, "TWO", two);
        play(era, "THREE", three);
        play(other, "ONE", four);
        syncAll();
        // The next round starts without files, but the program keeps what it knows.
        for (const auto* game : {"_classic_era_", "_forever_"}) fs::remove_all(folder.path() / game / "WTF");
    }
}

// Some players repeatedly copy one account's settings over another's, and play both.
TEST_F(CodexSync, CountsRepeatedCopiesOnce) {
    std::int64_t time = 1'790'000'000, kills = 0;
    Recorded one;
    one.origin = "a";
    const auto play = [&](const std::string& account, Recorded& file) {
        file.items.try_emplace(static_cast<int>(kills), time += 60);
        auto& boar = file.creatures[3098];
        boar = {boar.kills + 1, time += 60, {}};
        write_file(saved(account), file.text());
        sync();
        EXPECT_EQ(accepted.kills["Wolf 3098"], ++kills);
    };
    for (int week = 0; week != 4; ++week) {
        play("ONE", one);
        play("ONE", one);
        // After the first week ONE says 2 and TWO says 3, which makes 3 kills. In the second, ONE
        // reaches 4 and its copy 5. The counter of TWO has risen by 2, but just one of these kills
        // is new, so the total is 6.
        auto two = one;
        play("TWO", two);
    }
}

// The player deletes the companion's file, plays, and then restores the old file.
TEST_F(CodexSync, CountsNothingTwiceOfAFileThatWasPutBack) {
    std::int64_t time = 1'790'000'000;
    const auto play = [&](Recorded& file, std::int64_t kills) {
        file.items.try_emplace(769, time += 60);
        file.creatures[3098] = {file.creatures[3098].kills + kills, time += 60, {}};
        write_file(saved(), file.text());
        sync();
        return accepted.kills["Wolf 3098"];
    };
    // The old file returns with 11 kills after the new one had 2. The total stays at 12 and the 11
    // becomes the new base, so the step to 14 counts as 3.
    Recorded old, anew;
    old.origin = "a";
    anew.origin = "b";
    EXPECT_EQ(play(old, 10), 10);
    EXPECT_EQ(play(anew, 2), 12);
    EXPECT_EQ(play(old, 1), 12);  // nobody can tell how much of it is new
    EXPECT_EQ(play(old, 3), 15);
}

// Two accounts that are played side by side meet half of all creatures in the same second. The files are
// still no copies of each other.
TEST_F(CodexSync, KeepsAccountsApartThatPlaySideBySide) {
    std::int64_t kills = 0;
    for (const std::string account : {"ONE", "TWO"}) {
        Recorded file;
        for (int id = 1; id <= 20; ++id) {
            // In the second account, the creatures with even ids are met 3 seconds later. The
            // other 10 of 20 agree to the second, and still all 20 kills must be added.
            const int apart = account == "TWO" && id % 2 == 0 ? 3 : 0;
            file.creatures[id] = {1, 1'790'000'000 + 60 * id + apart, {}};
        }
        write_file(saved(account), file.text());
        sync();
        EXPECT_EQ(sum_of(accepted.kills), kills += 20);
    }
}

// Windows and Linux on the same machine often have different times.
TEST_F(CodexSync, CountsWhatWasPlayedUnderAWrongClockOnce) {
    Recorded file;
    file.origin = "a";
    // A day ahead of this machine's clock. The second sync may add only 2 kills, although both
    // times lie in the future.
    std::int64_t tomorrow = std::time(nullptr) + 86'400;
    for (const int kills : {6, 8}) {
        file.creatures[3098] = {kills, ++tomorrow, {}};
        write_file(saved(), file.text());
        sync();
        EXPECT_EQ(accepted.kills["Wolf 3098"], kills);
    }
}

// Two computers have a file each, and the one that was played earlier may be synced later.
TEST_F(CodexSync, ReplacesNoCharacterByAnOlderOne) {
    const std::uint64_t now = std::time(nullptr);
    const auto play = [&](std::uint64_t time) {
        write_file(saved(),
            "TallowickCompanionDB = { characters = { [\"Everlook - Thrall\"] = { armory = { updatedAt = " +
                std::to_string(time) + ", level = " + std::to_string(time % 1000 + 1) + " } } } }\n");
        accepted = {};
        return sync().uploadedCharacters;
    };
    // The server got Thrall 100 seconds ago. A state from 200 seconds ago is older and causes no
    // upload, one from 50 seconds ago is newer and is sent.
    syncedAt = now - 100;
    EXPECT_EQ(play(now - 200), 0u);
    EXPECT_EQ(accepted.requests, 0);
    EXPECT_EQ(play(now - 50), 1u);
    EXPECT_THAT(accepted.text, Not(HasSubstr("recordedAt")));
}

TEST_F(CodexSync, BringsTheCharactersToEachAccountOnce) {
    const std::uint64_t now = std::time(nullptr);
    const auto play = [&](int level) {
        // A higher level also means a later time, so level 11 counts as newer than level 10.
        write_file(saved(),
            "TallowickCompanionDB = { characters = { [\"Everlook - Thrall\"] = { armory = { updatedAt = " +
                std::to_string(now - 500 + level) + ", level = " + std::to_string(level) +
                " } } }, codex = { npcs = { [7] = { name = \"Wolf\", kills = 5 } } } }\n");
    };
    const auto sent_to = [&](int account) {
        sign_in(account);
        return sync().uploadedCharacters;
    };
    play(10);
    EXPECT_EQ(sent_to(1), 1u);
    syncedAt = now;
    // The server's date is later than the recording, but the second account has not had Thrall
    // yet, so he is sent all the same.
    EXPECT_EQ(sent_to(2), 1u);
    EXPECT_EQ(sent_to(1) + sent_to(2) + sent_to(2), 0u);
    // The kills belong to no account and may not be repeated for the second one.
    EXPECT_EQ(accepted.kills["Wolf"], 5);

    // What was recorded for one account, but is only sent to the other, goes to both.
    syncedAt = 0;
    // Level 11 is recorded while nobody is signed in, so it has to wait for both accounts.
    sign_out();
    play(11);
    sync();
    EXPECT_EQ(sent_to(1), 1u);
    EXPECT_EQ(sent_to(2), 1u);
    EXPECT_EQ(sent_to(1), 0u);
}

// Some players link the settings of Era and Anniversary to one folder.
TEST_F(CodexSync, SendsWhatWasRecordedUnderItsOwnGame) {
    // A known game named in the file wins over the folder's flavor. An unknown or empty name falls
    // back to the client's classic_era.
    for (const std::string game : {"classic_anniversary", "classic_era", "nonsense", ""}) {
        write_file(saved(),
            "TallowickCompanionDB = { game = \"" + game + R"(", codex = { items = { [5] = { name = "Cloth )" +
                game + R"(" } } }, characters = { ["Firemaw - Thrall"] = { level = )" +
                std::to_string(10 + game.size()) + " } } }\n");
        accepted = {};
        sync();
        const std::string expected = game == "classic_anniversary" ? game : "classic_era";
        EXPECT_THAT(accepted.text, HasSubstr("],\"flavor\":\"" + expected + "\"}")) << game;
        EXPECT_THAT(accepted.text, HasSubstr("{\"flavor\":\"" + expected + "\",\"")) << game;
    }
}

// Era is played, then Anniversary before the next sync, then Era again. Both have the same creatures.
TEST_F(CodexSync, CountsWhatEachGameHasRecordedInASharedFile) {
    const auto recorded = [](const std::string& name, int kills, int time) {
        return R"(codex = { origin = ")" + name + R"(", npcs = { [7] = { name = "Wolf", kills = )" +
               std::to_string(kills) + ", ts = " + std::to_string(time) +
               R"( } } }, characters = { ["Realm - )" + name + R"("] = { level = 10 } })";
    };
    // The recordings of the current game stand at the top of the file, those of the other one
    // under elsewhere with the game as key.
    const auto play = [&](const std::string& game, const std::string& now, const std::string& elsewhere) {
        write_file(saved(),
            "TallowickCompanionDB = { game = \"" + game + "\", " + now + ", elsewhere = { " + elsewhere +
                " } }\n");
        accepted = {};
        sync();
        return accepted.kills["Wolf"];
    };
    const auto in = [](const std::string& game, const std::string& recordings) {
        return game + " = { " + recordings + " }";
    };
    const std::string era = "classic_era", anniversary = "classic_anniversary";
    // Both games are counted apart. Berta goes from 5 to 8 while Anna starts with 2, which makes 2
    // + 3. Then Berta's 9 adds 1 and Anna's 6 adds 4. One counter for both would take each change
    // of game for a fall or a rise.
    EXPECT_EQ(play(era, recorded("Berta", 5, 100), ""), 5);
    EXPECT_EQ(play(anniversary, recorded("Anna", 2, 300), in(era, recorded("Berta", 8, 200))), 2 + 3);
    EXPECT_THAT(accepted.text, HasSubstr("\"name\":\"Anna\""));
    EXPECT_THAT(accepted.text, Not(HasSubstr("\"name\":\"Berta\"")));
    EXPECT_EQ(play(era, recorded("Berta", 9, 400), in(anniversary, recorded("Anna", 2, 300))), 1);
    EXPECT_EQ(play(anniversary, recorded("Anna", 6, 500), in(era, recorded("Berta", 9, 400))), 4);
    // Berta's part has not changed, so nothing may be sent for Era.
    EXPECT_THAT(accepted.text, Not(HasSubstr(era)));
}

TEST_F(CodexSync, TellsZonesInEnglish) {
    const auto boar = [](int id, const std::string& zone) {
        return "[\"" + std::to_string(id) + "\"] = { name = \"Eber\", zone = \"" + zone +
               "\", spawns = { a = { zone = \"" + zone + "\", x = 5, y = 6 } } }, ";
    };
    // Signed out, the records stay in the spool, where the test can read them.
    sign_out();
    // The zone maps link the German names to map ids, and those lead to the English names.
    // Todesminen has no map here and stays as it is. The zone is given twice in each creature, and
    // both places must change.
    write_file(saved(),
        "TallowickCompanionDB = { codex = { npcs = { " + boar(1, "Brachland") + boar(2, "Todesminen") +
            boar(3, "Zangarmarschen") +
            "}, zoneMaps = { [\"1413\"] = { id = 1413, zone = \"Brachland\", tiles = { 7 } }, "
            "[\"1946\"] = { id = 1946, zone = \"Zangarmarschen\", tiles = { 8 } } } } }\n");
    sync();
    const auto spool = read_file(folder.path() / "app/codex_local_spool.json").value();
    EXPECT_THAT(spool, HasSubstr("The Barrens"));
    EXPECT_THAT(spool, HasSubstr("Todesminen"));
    EXPECT_THAT(spool, HasSubstr("Zangarmarsh\""));
    EXPECT_THAT(spool, Not(AnyOf(HasSubstr("Brachland"), HasSubstr("marschen"))));
}

TEST_F(CodexSync, KeepsBothFilesOrNeitherWhenTheDiskIsFull) {
    sign_out();
    std::string items;
    // Makes the spool much larger than the ledger, so that one limit can stop the first and let
    // the second through.
    for (int id = 1; id <= 500; ++id) items += "[" + std::to_string(id) + "] = { name = \"An item\" },";
    write_file(saved(),
        "TallowickCompanionDB = { codex = { items = {" + items +
            "}, npcs = { [\"7\"] = { name = \"Wolf\", kills = 3 } } } }\n");
    // A write beyond the limit would otherwise end the process. Ignored, the signal lets the write
    // fail with an error.
    std::signal(SIGXFSZ, SIG_IGN);
    rlimit usual{};
    getrlimit(RLIMIT_FSIZE, &usual);
    // Too little space for any of the files, and then enough for the smaller one.
    for (const rlim_t room : {1000, 45000}) {
        // Lowers only the soft limit; the hard one stays, so the usual limit can be set again.
        const rlimit small{room, usual.rlim_max};
        setrlimit(RLIMIT_FSIZE, &small);
        const auto failure = failure_of([&] { sync(); });
        // Restored before the check, since the report of a failed test may itself have to be
        // written to a file.
        setrlimit(RLIMIT_FSIZE, &usual);
        EXPECT_THAT(failure, StartsWith("Failed saving local Codex spool: "));
    }
    // If the ledger had been saved without the spool, the items would count as collected and never
    // be sent.
    EXPECT_EQ(sync().pendingItems, 500u);
    sign_in();
    sync();
    EXPECT_EQ(accepted.kills["Wolf"], 3);
}

TEST_F(CodexSync, KeepsADamagedFileBesideTheNewOne) {
    write_file(saved(), "TallowickCompanionDB = { codex = { items = { { name = \"Cloth\" } } } }\n");
    write_file(folder.path() / "app/codex_local_spool.json", R"({"flavors":{"retail":{"npcs":{"7":{}}}}})");
    EXPECT_EQ(sync().uploadedItems, 1u);
    EXPECT_THAT(read_file(folder.path() / "app/codex_local_spool.json.bad").value(), HasSubstr("retail"));

    // A folder in the ledger's place can't be read. The sync must stop and say so, for an empty
    // ledger would make it send old counts again.
    fs::remove(folder.path() / "app/codex_sync_ledger.json");
    fs::create_directories(folder.path() / "app/codex_sync_ledger.json");
    EXPECT_EQ(failure_of([&] { sync(); }), "Failed reading Codex sync ledger: Is a directory");
}

// While the player is signed out, the waiting data can grow to hundreds of megabytes.
TEST_F(CodexSync, TellsWhatWaitsWithoutReadingIt) {
    sign_out();
    write_file(saved(), "TallowickCompanionDB = { codex = { items = { [5] = { name = \"Cloth\" } } } }\n");
    EXPECT_EQ(sync().pendingItems, 1u);
    const auto ledger = folder.path() / "app/codex_sync_ledger.json";
    // Renames the stored numbers, so the ledger no longer knows what waits. The next sync has to
    // count the spool and store the result.
    write_file(ledger, replace_all(read_file(ledger).value(), "\"pending\"", "\"older\""));
    EXPECT_EQ(sync().pendingItems, 1u);
    // The spool is unreadable now, so the right number can only come from the ledger.
    write_file(folder.path() / "app/codex_local_spool.json", "not read");
    EXPECT_EQ(sync().pendingItems, 1u);
}

TEST_F(CodexSync, AddsUpWhatADamagedFileSays) {
    sign_out();
    write_file(saved(),
        "TallowickCompanionDB = { codex = { npcs = {"
        "[1] = { drops = { [5] = 1e300, [6] = 7 } }, [2] = { drops = { [5] = 1e300 } } } } }\n");
    // Each 1e300 is lowered to 1,000,000,000 before the sum, and the 7 is still added exactly.
    EXPECT_EQ(sync().pendingDropSamples, 2'000'000'007);
}

TEST_F(CodexSync, AsksTheGameForWhatTheServerMissesAndTheMarketSells) {
    const auto queue = fs::path(client.addonsPath) / "TallowickCompanion_Codex/TallowickCodexQueue.lua";
    sync();
    EXPECT_FALSE(fs::exists(queue));
    // Creates the file and its folder. Before, there was no such folder and the sync wrote no
    // queue.
    write_file(queue, "");
    // Only 2589 and 4999999 remain: the others are zero, negative, fractional, text or too large,
    // and 765 is known from the companion's file. That also removes it from the market's items, so
    // 17 alone is added and the list is sorted.
    missingItems = R"({"itemIds":[4999999,2589,0,5000000,12.5,-3,"7",765,765]})";
    write_file(
        saved(), "TallowickCompanionDB = { codex = { items = { [765] = { name = \"Silverleaf\" } } } }\n");
    sync_codex(store, http, client, [] { return std::set<std::uint32_t>{17, 765}; });
    EXPECT_EQ(read_file(queue),
        "TallowickCodexQueue = { flavor = \"classic_era\", count = 3, itemIds = {17,2589,4999999} }\n");
}

TEST(CodexFlavor, IsTheClientsOrElseTheCompanions) {
    // A known flavor of the client wins over what the companion has written.
    EXPECT_EQ(normalize_codex_flavor(Flavor::retail_ptr, "classic"), "retail_ptr");
    const std::pair<std::string_view, std::string_view> cases[] = {{" TBC ", "classic_anniversary"},
        {"mop", "classic"},
        {"retail_ptr", "retail"},
        {"", "forever"},
        {" Season ", "season"}};
    // For an unknown client the text decides, trimmed and in lower case. Old names are mapped, an
    // empty one becomes forever, and a name without a mapping, such as season, is kept.
    for (const auto& [written, key] : cases) EXPECT_EQ(normalize_codex_flavor(Flavor::unknown, written), key);
}

}  // namespace tallowick
