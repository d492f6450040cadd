/*
 * Checks how a character's progress in a guide follows from what the game reports: finished and
 * logged quests, level, zone and inn. A test adds steps to the dataset, sets the live state and
 * syncs, which marks steps as done, skipped or deferred in the character's record and returns how
 * many it marked. The dataset, the record and the live state belong to the fixture, so a second
 * sync builds on the marks of the first. Later tests run the built-in guide instead of small
 * samples.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "client_guide.h"
#include "guided.h"
#include "official_guide.h"
#include "quest_ids.h"
#include "route.h"
#include "sample_steps.h"
#include "step_progress.h"
#include "write_file.h"

namespace tallowick {
namespace {

// An orc warrior on a route with these steps.
class CatchUp : public testing::Test {
protected:
    CatchUp() {
        character.settings = {"orc", "warrior", "durotar", "arms"};
        // The training plan that the "Train level N" steps below are judged by: levels 4 and 8
        // matter, and the visit at 6 can be skipped.
        dataset.classGuides = read_json<std::vector<GuideClassPlan>>(
            R"([["warrior","arms",[["arms","","","","","","",[],[],)"
            R"([[4,"essential"],[6,"skip-visit"],[8,"essential"]]]]]])");
    }

    void add(const std::string& id, const std::string& members) {
        dataset.steps.push_back(sample_step(id, members));
    }
    // The ids come in alphabetical order, not in that of the route, so expected texts must be
    // written that way.
    std::string statuses() const {
        std::string text;
        for (const auto& [id, status] : character.progress) text += id + " " + status + ", ";
        return text;
    }
    // Built anew for each call, so steps that a test changes between two syncs take effect.
    ActiveGuide guide() const {
        auto guide = guide_with(dataset.steps);
        guide.dataset.classGuides = dataset.classGuides;
        return guide;
    }
    std::size_t sync(bool catchUp = false) {
        return learn_from_game(character, seen_as(live), guide(), catchUp);
    }

    // The steps that are neither marked nor left out.
    std::vector<const GuideStep*> open_steps(const ActiveGuide& guide) {
        // The result points to steps of the guide passed in. Callers therefore keep that guide in
        // a variable for as long as they use the steps.
        const auto seen = seen_as(live);
        const auto outlook = guide.rules.look_ahead(guide, as_follower(character, &seen, guide));
        auto steps = find_route(guide, character.settings);
        std::erase_if(steps, [&](const GuideStep* step) {
            return character.progress.contains(step->id) || is_among(outlook.leftOut, step->id);
        });
        return steps;
    }
    std::size_t catch_up_to(std::uint32_t level, GuideCharacterRecord& who) {
        const auto seen = seen_as(live);
        return catch_up(who, &seen, guide(), level);
    }

    GuideDataset dataset;
    GuideCharacterRecord character;
    GuideCompanionLive live;
};

TEST_F(CatchUp, SkipsWhatACharacterHasOutgrown) {
    add("a", "'targetLevel':10,'questId':1");
    add("b", "'targetLevel':10,'questId':2");
    add("c", "'targetLevel':10,'questId':3");
    add("d", "'targetLevel':10,'essential':true");
    add("e", "'targetLevel':10,'essential':true,'text':'Learn the flight path.'");
    add("f", "'targetLevel':10,'category':'train','text':'Train level 4.'");
    add("g", "'targetLevel':10,'category':'train','text':'Train level 8.'");
    add("h", "'targetLevel':20,'path':'dungeon-wc'");
    add("i", "'targetLevel':18");
    live.completedQuestIds = {1};
    // Quest 2 is in the log, which keeps b open although c, of the same level, is skipped.
    live.activeQuests = {{2, false}};
    EXPECT_EQ(catch_up_to(11, character), 0);
    // Copied before anything is marked, so that level 19 is tried from the same start as level 18.
    auto later = character;
    EXPECT_EQ(catch_up_to(18, character), 4);
    // Of the two trainings, the one for level 4 goes and the later one for level 8 stays. The
    // essential steps d and e stay too, but one level later e is deferred.
    EXPECT_EQ(statuses(), "a done, c skipped, f skipped, h skipped, ");
    EXPECT_EQ(catch_up_to(18, character), 0);
    EXPECT_EQ(catch_up_to(19, later), 5);
    EXPECT_EQ(later.progress.at("e"), "deferred");
}

TEST_F(CatchUp, LeavesADungeonForTheCharactersLevel) {
    add("first", "'targetLevel':9");
    add("easy", "'targetLevel':10,'questId':1");
    add("dungeon", "'targetLevel':20,'path':'dungeon-wc','questId':2");
    add("next", "'targetLevel':19,'questId':3");
    character.progress["first"] = "done";
    live.level = 20;
    sync();
    // The dungeon is for level 20 and the next step for 19, so both still suit a character of
    // level 20. Only the step for level 10 is outgrown.
    EXPECT_EQ(statuses(), "easy skipped, first done, ");
}

TEST_F(CatchUp, MarksWhatTheGameProves) {
    add("accepted", "'category':'accept','questId':1");
    add("carried", "'category':'turn-in','questId':1");
    add("finished", "'category':'turn-in','questId':2");
    add("inn", "'category':'travel','text':'Set your hearthstone to Razor Hill. Go on.'");
    add("killed",
        "'category':'objectives','questId':1,'questObjectives':[{'quest':'A','questId':1,"
        "'action':'partial','requirements':['Slay 10 Mottled Boars and 5 Scorpids']}]");
    add("level", "'text':'Reach level 5 first.'");
    add("nothing", "'category':'train','text':'Train level 6.'");
    add("again", "'category':'travel','text':'Set your hearthstone to Razor Hill.','targetLevel':9");
    live.level = 6;
    live.bindLocation = "Razor Hill Inn";
    live.completedQuestIds = {2};
    // Quest 1 is in the log but not complete. That proves it was accepted, not that it was turned
    // in, and with 4 of 5 Scorpids the step "killed" stays open as well.
    live.activeQuests = {{1, false, "Mottled Boar slain: 10/10; Scorpid slain: 4/5"}};
    EXPECT_EQ(sync(), 5);
    // "nothing" is skipped because the plan has no need of the visit at level 6. "again" names the
    // same inn but is meant for level 9, and it stays open.
    EXPECT_EQ(statuses(), "accepted done, finished done, inn done, level done, nothing skipped, ");
    EXPECT_EQ(sync(), 0);
    live.activeQuests[0].objectivesText = "Mottled Boar slain: 10/10; Scorpid slain: 5/5";
    EXPECT_EQ(sync(), 1);
    EXPECT_TRUE(character.undo.empty());
}

TEST_F(CatchUp, TrustsNoProofThatStandsAlone) {
    // Step sN turns in quest N+1, so quest 101 belongs to s100, quest 70 to s69 and quest 10 to
    // s9.
    for (int i = 0; i != 120; ++i)
        add("s" + std::to_string(i), "'category':'turn-in','questId':" + std::to_string(i + 1));
    live.completedQuestIds = {101};
    // A single finished quest far along the route marks its own step and skips none of the hundred
    // before it.
    EXPECT_EQ(sync(), 1);
    live.completedQuestIds = {70, 101};
    live.activeQuests = {{10, true}};
    // With quest 70 as a second proof, the steps far behind are skipped. The border lies 25 steps
    // before s100, between s74 and s75, and s9 stays open because its quest is in the log.
    EXPECT_GT(sync(), 60) << "all that lies far behind is skipped";
    EXPECT_FALSE(character.progress.contains("s9"));
    EXPECT_EQ(character.progress.at("s69"), "done");
    EXPECT_EQ(character.progress.at("s74"), "skipped");
    EXPECT_FALSE(character.progress.contains("s75"));
}

TEST_F(CatchUp, KeepsWhatWasBeforeOnlyWhenItSkips) {
    add("a", "'targetLevel':1,'essential':true");
    add("b", "'targetLevel':1");
    add("c", "'targetLevel':40");
    character.progress = {{"b", "done"}};
    character.redo.emplace_back();
    live.level = 30;
    // Nothing to mark: a is essential, b is done and c is for level 40. A sync without a skip must
    // leave the redo list alone.
    EXPECT_EQ(sync(), 0);
    EXPECT_EQ(character.redo.size(), 1);
    // This opens b again, which level 30 has outgrown. As the record already holds progress, the
    // state before the skip is kept for undo, and the redo list is emptied.
    character.progress = {{"c", "deferred"}};
    EXPECT_EQ(sync(), 1);
    EXPECT_EQ(character.undo.size(), 1);
    EXPECT_TRUE(character.redo.empty());
}

TEST_F(CatchUp, LeavesOpenWhatThePlayerTookBack) {
    add("old", "'category':'accept','questId':1,'targetLevel':10");
    add("older", "'category':'accept','questId':2,'targetLevel':10");
    add("new", "'category':'accept','questId':3,'targetLevel':20");
    // The record must not be empty: skips made at the very first look cannot be undone, as the
    // last test shows.
    character.progress = {{"begun", "done"}};
    live.level = 13;
    EXPECT_EQ(sync(), 2);
    EXPECT_TRUE(undo_character_progress(character));
    live.level = 20;
    // Steps that the player took back are not skipped a second time, even at a higher level. A
    // finished quest still marks its step, as a proof counts for more than the player's undo.
    EXPECT_EQ(sync(), 0);
    live.completedQuestIds = {2};
    EXPECT_EQ(sync(), 1);
    EXPECT_EQ(statuses(), "begun done, older done, ");
    reopen_steps(character, {&dataset.steps[1]});
    // Without this, quest 2 would prove the reopened step done again at once.
    live.completedQuestIds.clear();
    EXPECT_EQ(sync(), 0);
}

// The player opened all of these steps again with "Set Position" and passed them long ago. Only those that
// are still useful stay open.
TEST_F(CatchUp, SkipsNothingElseBecauseAnOldQuestWasReopened) {
    add("way", "'category':'travel','text':'Go to Durotar.','targetLevel':20");
    add("old", "'category':'accept','questId':1,'targetLevel':20");
    add("next", "'category':'accept','questId':2,'targetLevel':27");
    character.keptOpen = {"old"};
    live.level = 28;
    sync();
    // "way" comes before the quest that is kept open, so it stays too, though both are eight
    // levels behind. Without `keptOpen` both are skipped, while "next", one level behind, stays.
    EXPECT_EQ(statuses(), "");
    character.keptOpen.clear();
    sync();
    EXPECT_EQ(statuses(), "old skipped, way skipped, ");
}

TEST_F(CatchUp, TakesAReopenedWayForGoneOnceTheCharacterHasGoneOn) {
    add("a", "'targetLevel':20,'category':'turn-in','questId':1");
    add("way", "'targetLevel':20,'category':'travel','text':'Return to Malaka\u2019jin.'");
    add("flight", "'targetLevel':20,'category':'travel','text':'Learn the flight path.','essential':true");
    add("b", "'targetLevel':21,'category':'turn-in','questId':2");
    character.keptOpen = {"a", "way", "flight", "b"};
    character.undo = {{{"way", "done"}}};
    live.level = 22;
    live.completedQuestIds = {1};
    sync();
    EXPECT_EQ(statuses(), "a done, ") << "the way lies ahead";
    live.completedQuestIds = {1, 2};
    sync();
    // With b done, the character has passed the way, so it no longer counts as ahead. The flight
    // path lies between the same two quests but is essential, so it stays open.
    EXPECT_EQ(statuses(), "a done, b done, way done, ");
}

TEST_F(CatchUp, BeginsWhereThePlayerStands) {
    const std::string here = "'locations':[{'name':'x','zone':'Desolace'}]",
                      far = "'locations':[{'name':'x','zone':'Alterac'}]";
    add("quest", "'category':'accept','questId':1,'targetLevel':33," + here);
    add("elsewhere", "'category':'accept','questId':2,'targetLevel':35," + far);
    add("logged", "'category':'objectives','questId':3,'targetLevel':35," + here);
    // These thirty finished turn-ins prove that the character is well past the first three steps.
    // Without them, leaving those open would show little.
    for (int i = 10; i != 40; ++i)
        add("s" + std::to_string(i), "'category':'turn-in','targetLevel':36,'questId':" + std::to_string(i));
    add("ahead", "'category':'accept','questId':4,'targetLevel':36," + far);
    for (std::uint32_t id = 10; id != 40; ++id) live.completedQuestIds.push_back(id);
    live.activeQuests = {{3, false}};
    live.level = 36;
    live.zone = "Desolace";
    // The second sync starts from the marks of the first and must not skip what that one spared:
    // the quest in the player's own zone and the one in the log.
    for (int i = 0; i != 2; ++i) {
        sync();
        EXPECT_FALSE(character.progress.contains("quest"));
        EXPECT_FALSE(character.progress.contains("logged"));
        EXPECT_EQ(character.progress.at("elsewhere"), "skipped");
    }
}

TEST_F(CatchUp, FindsARequirementInTheLog) {
    // The log may use the singular, brackets or a full-width colon. Every part of a requirement
    // must be reached, so 10/10 boars with 2/3 tusks is not enough, and a full count under a name
    // that does not match proves nothing. Where two items differ only in brackets, the bracketed
    // place decides.
    const std::tuple<std::string, std::string, bool> cases[] = {
        {"Slay 10 Mottled Boars", "Mottled Boar slain: 10/10", true},
        {"Slay 10 Mottled Boars", "Mottled Boar slain: 8/10; Scorpid slain: 5/5", false},
        {"Slay 10 Mottled Boars and collect 3 Tusks", "Mottled Boar slain: 10/10; Tusk: 2/3", false},
        {"Slay 10 Mottled Boars and collect 3 Tusks", "(Mottled Boar):10/10; Tusk 3/3", true},
        {"Slay 10 Mottled Boars", "已消灭Mottled Boar：10/10", true},
        {"Loot from the north", "Anything: 1/1", false},
        {"Slay 10 Mottled Boars", "", false},
        {"Get the Fel Essence (Azshara)", "Fel Essence (Felwood): 1/1; Fel Essence (Azshara): 0/1", false},
        {"Get the Fel Essence (Azshara)", "Fel Essence (Azshara): 1/1; Fel Essence (Felwood): 0/1", true},
    };
    for (const auto& [requirement, text, satisfied] : cases) {
        dataset.steps = {sample_step("a",
            "'category':'objectives','questObjectives':[{'quest':'A','questId':1,'action':'partial',"
            "'requirements':['" +
                requirement + "']}]")};
        // A mark left from the case before would make this sync return 0.
        character.progress.clear();
        live.activeQuests = {{1, false, text}};
        EXPECT_EQ(sync(), satisfied ? 1 : 0) << requirement << " | " << text;
    }
}

TEST_F(CatchUp, KnowsWhichQuestsDecideAStep) {
    add("a",
        "'category':'objectives','questId':5,'questIds':[6,5,0],'questObjectives':["
        "{'quest':'A','questId':6,'action':'progress'},{'quest':'B','questId':7,'action':'complete'},"
        "{'quest':'D','questId':9,'action':'start','audience':{'races':['troll']}}]");
    const auto active = guide();
    // Quest 5 is named twice but listed once, and the 0 is dropped. Quest 6 is merely progressed
    // here, and 9 is for trolls, so neither decides whether an orc's step is done.
    EXPECT_EQ(active.rules.find_route(active, {.settings = character.settings}).steps[0].quests,
        (std::vector<std::uint32_t>{5, 7}));
}

TEST_F(CatchUp, LetsWhoeverComesLateBeginWithAQuestOfTheirLevel) {
    const TemporaryFolder folder;
    dataset = load_builtin_guide_dataset(folder.path()).dataset;
    for (const std::uint32_t level : {8, 20, 35, 52, 59}) {
        // Each level stands for a character new to the guide, so marks from the level before must
        // go.
        character.progress.clear();
        live.level = level;
        sync();
        const auto active = guide();
        const auto* first = open_steps(active).front();
        EXPECT_EQ(first->category, "accept") << level;
        EXPECT_NEAR(first->targetLevel.value(), level, 2);
    }
}

// WoW Forever offers Dalaran Patrols (545) after two quests. In the older games, one of them (93680) does not
// exist.
TEST_F(CatchUp, AsksForNoQuestThatTheGameDoesNotHave) {
    const TemporaryFolder folder;
    const auto official = load_builtin_guide_dataset(folder.path()).dataset;
    for (const auto game : {Game::era, Game::forever}) {
        dataset = adapt_to_game({.flavor = "forever", .dataset = official}, game).dataset;
        character.progress.clear();
        character.settings = {"orc", "warrior", "durotar", "arms"};
        live.level = 35;
        live.zone = "Hillsbrad Foothills";
        live.completedQuestIds = {544};
        sync();
        const auto active = guide();
        const auto steps = open_steps(active);
        // With 544 finished, the older game offers 545. In WoW Forever 93680 is still to do, so
        // the step is left out of the open ones.
        EXPECT_EQ(std::ranges::count(steps, "s1-3-a545", &GuideStep::id), game == Game::era ? 1 : 0);
    }
}

// Call of Fire needs the Fire Tar (5026) from the Barrens and the Reagent Pouch from Durotar. Meanwhile the
// shaman has turned in two other quests in the Barrens.
TEST_F(CatchUp, KeepsThePartsOfAQuestOpenAsLongAsTheirThingsAreMissing) {
    const TemporaryFolder folder;
    dataset = load_builtin_guide_dataset(folder.path()).dataset;
    character.settings = {"orc", "shaman", "durotar", "enhancement"};
    auto& completed = live.completedQuestIds = {844, 845};
    const auto active = guide();
    const auto route = active.rules.find_route(active, {.settings = character.settings});
    for (const auto& [number, quests, text, stepThere, placeThere] : route.steps) {
        // Step numbers in a route begin at 1, indexes at 0.
        const auto& step = dataset.steps[number - 1];
        character.progress[step.id] = "done";
        // Checked after marking, so accepting Call of Fire is itself done and everything later on
        // the route is open.
        if (step.id == "s1-a1525") break;
        if (step.category == "turn-in") completed.insert(completed.end(), quests.begin(), quests.end());
    }
    // The loop appended quests in the order of the route, after the two from the Barrens.
    completed = sorted_quest_ids(completed);
    live.level = 14;
    live.activeQuests = {{1525, false, "Fire Tar: 0/1; Reagent Pouch: 0/1", {{"5026", 0}}}};
    sync();
    EXPECT_FALSE(character.progress.contains("s1-o1525-barrens"));
    // The log is in German here, so its text does not match the English requirement. The count for
    // item 5026 is what proves the Fire Tar, and the pouch from Durotar is still missing.
    live.activeQuests = {{1525, false, "Feuerteer: 1/1; Reagenzienbeutel: 0/1", {{"5026", 1}}}};
    sync();
    EXPECT_EQ(character.progress["s1-o1525-barrens"], "done");
    EXPECT_FALSE(character.progress.contains("s1-o1525-durotar"));
}

TEST_F(CatchUp, IsDoneWithTheFirstLookAtTheGame) {
    const TemporaryFolder folder;
    dataset = load_builtin_guide_dataset(folder.path()).dataset;
    live.level = 60;
    live.zone = "Orgrimmar";
    EXPECT_GT(sync(), 100);
    // All that can be learned is learned at once. If the second look still found something, marks
    // would keep appearing without any change in the game.
    EXPECT_EQ(sync(), 0);
    EXPECT_TRUE(character.undo.empty()) << "the player has not done anything yet";
}

}  // namespace
}  // namespace tallowick
