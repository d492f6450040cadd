/*
 * Hands saved Lua text and hand-built records to the code that reads the companion's characters
 * and links them with the guide's own, then checks what comes out. The first tests go from text or
 * files to a list of characters. Those of the CompanionLinks fixture skip the reading: they fill
 * `seen`, call link() and look at `state`, which lasts from one link() to the next within a test.
 * Many call link() twice for that reason, as a second call with the same input must report no
 * change.
 */
#include "companion_link.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>

#include "guidance.h"
#include "guide_characters.h"
#include "sample_steps.h"
#include "write_file.h"

namespace tallowick {
namespace {

// The companion's saved data for two characters. One of them has used the guide.
constexpr std::string_view saved = R"(
TallowickCompanionDB = {
["characters"] = {
["Everlook - Thrall"] = {
["name"] = "Thrall", ["realm"] = "Everlook", ["class"] = "WARRIOR", ["raceKey"] = "Orc", ["level"] = 12.7,
["lastSeen"] = 50, ["xp"] = -3, ["bindLocation"] = " Razor Hill ", ["zone"] = "Dur)"
                                   "\xC3"
                                   R"(otar",
["quests"] = { ["completedCsv"] = "13,12,+13,,0,abc", ["active"] = {
["101"] = { ["complete"] = true, ["text"] = "", ["items"] = { ["5026"] = 1 } }, ["7"] = false, ["x"] = true } },
["guide"] = { ["updatedAt"] = 40, ["settings"] = { ["race"] = "orc", ["class"] = "warrior", ["start"] = "durotar" },
["progress"] = { ["a"] = "done", ["b"] = "Done" }, ["stepNotes"] = { ["a"] = " later ", ["b"] = " " } },
},
["Lakeshire - Jaina"] = { ["class"] = "MAGE", ["race"] = "Scourge", ["lastSeen"] = 60,
["quests"] = { ["completed"] = { ["5"] = true, ["6"] = false, ["first"] = 7 } } },
["Lakeshire - Unknown"] = { ["name"] = "Nobody" },
["x"] = { ["name"] = "unknown" },
},
}
)";

TEST(CompanionCharacters, AreReadFromWhatTheGameSaved) {
    const auto characters = read_companion_characters(std::string(saved), Flavor::forever);
    // Four entries are saved and two are kept: the one whose key ends in "Unknown" and the one
    // named "unknown" are left out. Thrall comes first although Jaina was seen later, 60 against
    // 50.
    ASSERT_EQ(characters.size(), 2);
    const auto& thrall = characters[0];
    // Bad values cost no more than themselves. Level 12.7 is cut to 12, the xp of -3 is dropped,
    // and the lone byte C3, which begins a UTF-8 sequence that "o" cannot continue, turns into
    // U+FFFD. Of "13,12,+13,,0,abc" the numbers 12 and 13 remain, sorted and without the double.
    // The active quest "x" has no number and goes, while `false` for quest 7 still means an open
    // quest.
    EXPECT_EQ(write_json(thrall.live),
        R"({"charKey":"Everlook - Thrall","name":"Thrall","realm":"Everlook","classFile":"WARRIOR","raceKey":"orc",)"
        "\"level\":12,\"zone\":\"Dur\uFFFDotar\",\"lastSeen\":50,"
        R"("bindLocation":"Razor Hill","completedQuestIds":[12,13],)"
        R"("activeQuests":[{"questId":7,"complete":false},{"questId":101,"complete":true,"items":{"5026":1}}]})");
    // The saved settings name no spec, so the warrior gets "arms".
    EXPECT_EQ(thrall.settings->spec, "arms");
    // A status has to be spelled exactly: "Done" with a capital is dropped, not corrected.
    EXPECT_EQ(thrall.progress, (StepStatuses{{"a", "done"}}));
    // Notes are trimmed, and one that is blank after that is no note.
    EXPECT_EQ(thrall.stepNotes, (StepNotes{{"a", "later"}}));
    // Without a saved name, the whole key stands in for it.
    EXPECT_EQ(characters[1].live.name, "Lakeshire - Jaina");
    EXPECT_EQ(characters[1].live.raceKey, "undead");
    // Completed quests can be keys with `true` or values under some other key: ["5"] = true gives
    // 5, ["first"] = 7 gives 7, and ["6"] = false gives nothing.
    EXPECT_EQ(characters[1].live.completedQuestIds, (std::vector<std::uint32_t>{5, 7}));
}

// Era and Anniversary may share their settings.
TEST(CompanionCharacters, AreThoseOfTheClientsOwnGame) {
    // The outer `characters` belong to the game named beside them, and those of another game lie
    // under `elsewhere`. Reading the outer ones without a look at `game` would give Anna to an Era
    // client.
    const std::string shared = R"(TallowickCompanionDB = { game = "classic_anniversary",
characters = { ["Hill - Anna"] = { name = "Anna" } },
elsewhere = { classic_era = { characters = { ["Hill - Berta"] = { name = "Berta" } } } } })";
    // The forever client has no entry in either place and must get an empty list, not somebody
    // else's characters.
    const std::pair<Flavor, std::string> cases[] = {
        {Flavor::classic_era, "Berta"}, {Flavor::classic_anniversary, "Anna"}, {Flavor::forever, ""}};
    for (const auto& [flavor, name] : cases) {
        const auto characters = read_companion_characters(shared, flavor);
        EXPECT_EQ(characters.empty() ? "" : characters[0].live.name, name);
    }
}

// The guide has English zone names. Dungeons have no map by which they could be recognised.
TEST(CompanionCharacters, StandInTheGuidesZonesWhateverTheGameCallsThem) {
    const TemporaryFolder folder;
    const auto file = folder.path() / "TallowickCompanion.lua";
    // The script path is relative, so the test has to run from the project's root folder, with
    // lua5.1 on the path.
    const auto play = "lua5.1 tests/companion/german_session.lua '" + file.native() + "' ";
    // With the empty string the shell passes no second argument, and the session ends outdoors,
    // where the zone must come out in English. With "Todesminen" the German name has to stay as it
    // is.
    for (const std::string dungeon : {"", "Todesminen"}) {
        ASSERT_EQ(std::system((play + dungeon).c_str()), 0);
        const auto characters = read_companion_characters(read_file(file).value(), Flavor::unknown);
        ASSERT_EQ(characters.size(), 1);
        EXPECT_EQ(characters[0].live.zone, dungeon.empty() ? "The Barrens" : dungeon);
    }
}

// The game writes a file in several steps, so it can be found empty or cut. A file can also stay like that,
// for example after a full disk.
TEST(CompanionCharacters, AreShownWhileAFileIsWrittenAndBesideOneThatStaysCut) {
    const TemporaryFolder folder;
    const WowClient client{.path = folder.path(), .addonsPath = folder.path() / "Interface/AddOns"};
    const auto file_of = [&](const std::string& account) {
        return folder.path() / "WTF/Account" / account / "SavedVariables/TallowickCompanion.lua";
    };
    const auto save = [&](const std::string& account, int level) {
        // The record has no name, so the account doubles as the character's name: save("ONE", 2)
        // is what lets levels() return {"ONE", 2}.
        write_file(file_of(account),
            "TallowickCompanionDB = {\n[\"characters\"] = {\n[\"" + account +
                "\"] = { [\"level\"] = " + std::to_string(level) + " },\n},\n}\n");
    };
    // One object has to serve all the reads below. While the file of TWO is cut, its level 7 is no
    // longer on the disk and can come only from an earlier read.
    CompanionCharacters companions;
    const auto levels = [&] {
        std::map<std::string, std::uint32_t> levels;
        for (const auto& it : *companions.read_companion_guide_live(client))
            levels[it.live.name] = it.live.level;
        return levels;
    };
    using Levels = std::map<std::string, std::uint32_t>;
    save("ONE", 2), save("TWO", 7);
    EXPECT_EQ(levels(), (Levels{{"ONE", 2}, {"TWO", 7}}));
    // The two states of an unfinished write: nothing yet, and a table that is still open.
    for (const auto* text : {"", "TallowickCompanionDB = {\n[\"characters\"] = {"}) {
        write_file(file_of("TWO"), text);
        // ONE gets a new level so that the test also fails if the cut file of TWO holds back the
        // news of the others.
        save("ONE", 3);
        EXPECT_EQ(levels(), (Levels{{"ONE", 3}, {"TWO", 7}})) << text;
    }
    // A cut file that was last written two minutes ago no longer counts as being written. What was
    // remembered of it is then dropped, so TWO disappears instead of staying at level 7 for good.
    fs::last_write_time(file_of("TWO"), fs::file_time_type::clock::now() - std::chrono::minutes(2));
    EXPECT_EQ(levels(), (Levels{{"ONE", 3}}));
}

// One client, one guide with two steps and one character seen in the game, from which each test
// departs. Step "a" is bound to quest 12 and to the Mulgore leg, step "b" to nothing, so the tests
// can tell conclusions from quests apart from plain marks.
class CompanionLinks : public testing::Test {
protected:
    CompanionLinks() {
        guide.dataset.steps = {
            sample_step("a", "'category':'turn-in','questId':12,'audience':{'legs':['mulgore']}"),
            sample_step("b")};
        seen.push_back({{.charKey = "Everlook - Thrall",
            .name = "Thrall",
            .realm = "Everlook",
            .classFile = "WARRIOR",
            .raceKey = "orc",
            .level = 5,
            .lastSeen = 50}});
    }
    // Links and then chooses, in this order, since the choice needs the characters that linking
    // may just have added to `state`.
    CompanionLink link(const std::optional<std::string>& client = "here") {
        auto result = link_companion_characters(state, seen, client, guide, std::nullopt);
        choose_character(state, result, client);
        return result;
    }
    // Adds a character as if the player had made it here. Its time of 10 is what the tests set
    // their times in `seen` against: 5 is older, 20 is newer. The reference points into `state`,
    // so don't use it after adding another character or resetting the state.
    GuideCharacterRecord& manual(const std::string& name) {
        auto& character = append_character(state, name);
        character.updatedAt = 10;
        return character;
    }

    ActiveGuide guide{.packId = "mine"};
    GuidePersistedState state;
    std::vector<CompanionGuideCharacter> seen;
};

TEST_F(CompanionLinks, AddACharacterOnceAndChooseItsRoute) {
    // Quest 12 has two effects. It completes step "a", which gives the note about one step, and as
    // that step belongs to the Mulgore leg, the orc gets the start "tauren" and not "durotar".
    seen[0].live.completedQuestIds = {12};
    const auto first = link();
    EXPECT_EQ(first.notes, (std::vector<std::string>{"Synced 1 step for Thrall from WoW quest progress"}));
    ASSERT_EQ(state.characters.size(), 1);
    EXPECT_EQ(state.characters[0].id, "everlook-thrall");
    EXPECT_EQ(state.characters[0].settings, (GuideRouteSettings{"orc", "warrior", "tauren", "arms"}))
        << "its quests are from Mulgore";
    EXPECT_EQ(state.lastCharacterByClient.at("here"), "everlook-thrall");
    EXPECT_FALSE(link().changed);
}

TEST_F(CompanionLinks, ChooseNoRouteThroughTheOtherSide) {
    guide.dataset.steps.push_back(sample_step("c", "'audience':{'anyOf':[{'races':['troll','skyborne']}]}"));
    // A human finds steps for trolls and skyborne only, so the character is added but stays
    // without settings.
    seen[0].live.raceKey = "human";
    link();
    EXPECT_FALSE(state.characters[0].settings);
    // The new step is for gnomes, not humans: work for one Alliance race is enough to give another
    // one a route. The second link() also shows that a character that is already known can still
    // get its settings.
    guide.dataset.steps.push_back(sample_step("d", "'audience':{'races':['gnome']}"));
    link();
    EXPECT_TRUE(state.characters[0].settings);
}

TEST_F(CompanionLinks, LetTheAllianceBeginAtHome) {
    guide.dataset.steps.push_back(sample_step("c", "'audience':{'races':['human','dwarf']}"));
    const std::pair<std::string, std::string> cases[] = {
        {"human", "elwynn"}, {"dwarf", "dunmorogh"}, {"nightelf", "teldrassil"}, {"skyborne", "elwynn"}};
    for (const auto& [race, start] : cases) {
        // Begins anew for each race, or the settings of the race before would still be there.
        state = {};
        seen[0].live.raceKey = race;
        link();
        ASSERT_TRUE(state.characters[0].settings) << race;
        EXPECT_EQ(state.characters[0].settings->start, start);
    }
    // A stored start on the other side is no choice to be kept: the human at "durotar" is moved to
    // "elwynn".
    state.characters[0].settings = {"human", "warrior", "durotar", "arms"};
    EXPECT_TRUE(link().changed);
    EXPECT_EQ(state.characters[0].settings->start, "elwynn");
}

TEST_F(CompanionLinks, LeadNobodyOfTheAllianceIntoTheHordesCities) {
    guide.dataset.steps.push_back(sample_step("c", "'audience':{'races':['troll','skyborne']}"));
    seen[0].live.raceKey = "skyborne";
    seen[0].live.faction = "alliance";
    // The race alone does not tell the side here, as step "c" names skyborne together with trolls.
    // The faction that was seen decides, and it overrules the stored start "tauren". The route for
    // "elwynn" is then empty, which is preferred to one through the Horde's cities.
    manual("Thrall").settings = {"skyborne", "warrior", "tauren", "arms"};
    link();
    EXPECT_EQ(state.characters[0].settings->start, "elwynn");
    EXPECT_TRUE(find_route(guide, state.characters[0].settings).empty());

    state = {};
    // Only `unknownRace` is filled and `raceKey` is not, so no settings may be concluded, even
    // though the class is known.
    seen[0].live = {.charKey = "Dreamscythe - Maraad",
        .name = "Maraad",
        .classFile = "PALADIN",
        .unknownRace = "Draenei",
        .level = 5,
        .lastSeen = 50};
    link();
    EXPECT_FALSE(state.characters[0].settings);
}

TEST_F(CompanionLinks, FindTheCharacterThatThePlayerMade) {
    // The first has the right name but another realm. The second has no realm and matches in spite
    // of its small letters, so it gets the charKey and the list stays at three.
    manual("THRALL").realm = "Other";
    manual("thrall");
    manual("Jaina").clientId = "there";
    link();
    EXPECT_EQ(state.characters.size(), 3);
    EXPECT_EQ(state.characters[1].charKey, "Everlook - Thrall");

    // The same name on a second realm is a different character. As "Thrall" is taken, the new one
    // carries its realm in its name.
    seen.push_back(seen[0]);
    seen[1].live.charKey = "Lakeshire - Thrall";
    seen[1].live.realm = "Lakeshire";
    link();
    EXPECT_EQ(state.characters[3].name, "Thrall (Lakeshire)");
}

TEST_F(CompanionLinks, TakeOverOnlyWhatIsNewer) {
    auto& character = manual("Thrall");
    character.markTimes.reset();  // as in the records of the first version
    character.progress = {{"b", "skipped"}};
    character.stepNotes = {{"b", "here"}};
    seen[0].progress = {{"a", "done"}};
    seen[0].stepNotes = {{"a", "there"}};
    seen[0].settings = GuideRouteSettings{"orc", "hunter", "durotar", "bm"};
    // Equal times are not newer, so 10 against 10 takes over nothing. The class "warrior" below
    // comes from the live data, not from the settings in the game's record, which say "hunter".
    seen[0].updatedAt = 10;
    link();
    EXPECT_EQ(character.progress, (StepStatuses{{"b", "skipped"}}));
    EXPECT_EQ(character.settings->class_, "warrior");
    seen[0].updatedAt = character.updatedAt + 1;
    seen[0].packId = "former";
    EXPECT_FALSE(link().changed) << "the game has not been loaded since the pack was changed";
    seen[0].packId = "mine";
    link();
    // Marks are replaced as a whole, so "b" loses its status, while notes are merged. The status
    // that was lost goes to `undo`, from where the player can get it back.
    EXPECT_EQ(character.progress, (StepStatuses{{"a", "done"}}));
    EXPECT_EQ(character.stepNotes, (StepNotes{{"a", "there"}, {"b", "here"}}));
    EXPECT_EQ(character.settings->class_, "hunter");
    EXPECT_EQ(character.undo.back(), (StepChange{{"b", "skipped"}}));
    EXPECT_FALSE(link().changed);

    const auto today = character.updatedAt;
    seen[0].progress = {{"b", "done"}};
    seen[0].updatedAt = 4'000'000'000;  // the clock was ahead while the game was played
    // A time that lies far ahead does not count as newer. Otherwise one wrong clock would let this
    // record win over later marks.
    EXPECT_FALSE(link().changed);
    character.updatedAt = 4'000'000'000;  // or while a step was marked here with an older program
    character.markTimes.reset();
    seen[0].updatedAt = today;
    EXPECT_TRUE(link().changed);
    EXPECT_EQ(character.progress, (StepStatuses{{"b", "done"}}));
}

// The page reads the game's file after the player has already taken the step back in the game.
TEST_F(CompanionLinks, PutNothingThatTheyConcludeAboveWhatThePlayerHasDone) {
    guide.dataset.steps.push_back(sample_step("c", "'text':'Reach level 4.'"));
    // Step "c" is concluded from level 5, which is above the 4 it asks for. The game's record
    // itself holds no status for it.
    seen[0].updatedAt = 30, seen[0].markTimes = MarkTimes{30, {}};
    link();
    EXPECT_EQ(state.characters[0].progress, (StepStatuses{{"c", "done"}}));
    seen[0].updatedAt = 40, seen[0].markTimes->steps = {{"c", 40}};
    // The level is still 5, so the step would be concluded again at once. `keptOpen` prevents
    // that, and the mark time of 40 makes the game's missing status count as taken back.
    seen[0].keptOpen = {"c"}, seen[0].chosen = "c";
    link();
    EXPECT_EQ(state.characters[0].progress, StepStatuses{});
    EXPECT_EQ(state.characters[0].chosen, "c");
}

// A step was marked here while the game was played, and the game's record is newer, or the other way round.
TEST_F(CompanionLinks, KeepTheRouteThatWasChosenLast) {
    for (const bool isGameNewer : {true, false}) {
        state = {};
        auto& character = manual("Thrall");
        character.settings = {"orc", "warrior", "durotar", "arms"};
        seen[0].settings = {"orc", "warrior", "durotar", "fury"};
        // The time of the record and that of the settings point opposite ways. With 20 against 10
        // the game's record is newer, but its settings are from 3 and those here from 4, so "arms"
        // stays. In the other pass 5 is older than 10, but settings from 5 beat those from 4.
        seen[0].updatedAt = isGameNewer ? 20 : 5;
        character.settingsAt = 4, seen[0].settingsAt = isGameNewer ? 3 : 5;
        link();
        EXPECT_EQ(state.characters[0].settings->spec, isGameNewer ? "arms" : "fury");
        EXPECT_FALSE(link().changed);
    }
}

// The game does not show notes. It still has those from the time when it was loaded.
TEST_F(CompanionLinks, LeaveNotesAsThePlayerHasWrittenThemMeanwhile) {
    auto& character = manual("Thrall");
    character.stepNotes = {{"a", "at 26, with a group"}};
    seen[0].stepNotes = {{"a", "at 26"}, {"b", "deleted since"}};
    seen[0].progress = {{"a", "done"}};
    // The game was loaded with the state of 5, and the character changed here at 10. So the notes
    // here win, and "b" does not return, while the marks from 20 are taken over.
    seen[0].loadedFrom = 5;
    seen[0].updatedAt = 20;
    link();
    EXPECT_EQ(character.progress, seen[0].progress);
    EXPECT_EQ(character.stepNotes, (StepNotes{{"a", "at 26, with a group"}}));

    state = {};  // the marks that were made here are lost
    link();
    EXPECT_EQ(state.characters[0].stepNotes, seen[0].stepNotes);
}

TEST_F(CompanionLinks, GiveANewCharacterNothingOfADeletedOneWithItsName) {
    for (const bool isGuidKnown : {true, false}) {
        state = {};
        // Clears what the pass before has left in `seen`, above all the second guid.
        seen[0].guid.reset(), seen[0].since = 0, seen[0].updatedAt = 40;
        if (isGuidKnown) seen[0].guid = "Player-70-1";
        seen[0].progress = {{"a", "done"}, {"b", "skipped"}};
        link();
        EXPECT_EQ(state.characters[0].progress.size(), 2);
        EXPECT_FALSE(link().changed);

        // In the second pass the old record has no guid to compare. Then `since`, which lies 10
        // after the last change of the old record, is there to show that this character began
        // later.
        seen[0].guid = "Player-70-2", seen[0].since = state.characters[0].updatedAt + 10;
        seen[0].progress = {}, seen[0].updatedAt = 0;
        EXPECT_TRUE(link().changed);
        ASSERT_EQ(state.characters.size(), 1);
        EXPECT_EQ(state.characters[0].progress, StepStatuses{});
        EXPECT_EQ(state.characters[0].id, "everlook-thrall-2") << "packs keep the other one's progress";
        EXPECT_EQ(state.characters[0].name, "Thrall");
        EXPECT_FALSE(link().changed);
    }
}

TEST_F(CompanionLinks, FollowACharacterToItsNewName) {
    seen[0].guid = "Player-70-1";
    link();
    state.characters[0].stepNotes = {{"a", "mine"}};
    // Both entries now carry the same guid. As long as the old name is still reported, the guid
    // must not be used to rename the record.
    seen.push_back(seen[0]);
    seen[0].live.charKey = "Everlook - Goel", seen[0].live.name = "Goel";
    const auto both = state;
    link();
    EXPECT_EQ(state.characters.size(), 2) << "the game still tells of both";
    state = both;
    // Now only the new name has the guid, so the record is renamed and keeps its notes.
    seen.pop_back();
    EXPECT_TRUE(link().changed);
    ASSERT_EQ(state.characters.size(), 1);
    EXPECT_EQ(state.characters[0].name, "Goel");
    EXPECT_EQ(state.characters[0].stepNotes.at("a"), "mine");
    EXPECT_FALSE(link().changed);
}

TEST_F(CompanionLinks, LeaveNoUnusedCharactersBehind) {
    seen[0].live.classFile = "UNKNOWN";
    seen[0].live.raceKey.reset();
    link();
    ASSERT_EQ(state.characters.size(), 1);
    // Copies the id, because the next link() removes the record before this one.
    const auto used = manual("Jaina").id;
    seen.clear();
    // The unused character came from client "here" and is cleared away on a link for "there". The
    // one that the player made stays and becomes the last one.
    EXPECT_TRUE(link("there").changed);
    ASSERT_EQ(state.characters.size(), 1);
    EXPECT_EQ(state.lastCharacterId, used);
}

TEST(GuideCharacters, GetIdsOfTheirNames) {
    // The realm comes first, the apostrophe vanishes without a gap, runs of spaces and the
    // underscore become one hyphen, and none is left at the end.
    EXPECT_EQ(make_character_id("Mal'Ganis  the_Red-", "Area 52"), "area-52-malganis-the-red");
    EXPECT_EQ(make_character_id(std::string(80, 'X')), std::string(72, 'x'));
    // A name without any usable character still needs an id. Only its beginning is checked.
    EXPECT_EQ(make_character_id("?!").substr(0, 5), "char-");
}

}  // namespace
}  // namespace tallowick
