#include "next_steps.h"

#include <gtest/gtest.h>

#include "sample_steps.h"
#include "step_progress.h"
#include "text.h"

namespace tallowick {
namespace {

TEST(NextSteps, AreThoseThatTheLevelAllowsAndTheOneThatThePlayerChose) {
    const std::vector<GuideStep> steps{
        sample_step("high", "'category':'accept','questId':1,'targetLevel':20"),
        sample_step("low", "'category':'accept','questId':2,'targetLevel':15"),
        sample_step("end", "'targetLevel':15"),
    };
    GuideCharacterRecord character;
    character.settings = {"orc", "warrior", "durotar", "arms"};
    const auto route = build_character_route(character.settings, steps);
    const auto look = [&](std::uint32_t level) {
        GuideCompanionLive live;
        live.level = level;
        const LeftOut leftOut(route, *character.settings, character.progress, &live);
        const auto next = find_next_steps(route, *character.settings, leftOut, live, character.chosen);
        return join(next.steps, " ") + (next.level ? std::to_string(*next.level) : "");
    };
    EXPECT_EQ(look(18), "high low end");
    EXPECT_EQ(look(17), "low end");
    EXPECT_EQ(look(12), "13");

    // The player marked it, and the game has not reported the new level yet.
    character.progress["high"] = "done";
    EXPECT_EQ(look(12), "low end");
    character.progress.clear();

    EXPECT_TRUE(apply_active_step(character, route, 0));
    EXPECT_EQ(look(17), "high low end");
    EXPECT_FALSE(apply_active_step(character, route, 0));
    EXPECT_TRUE(apply_active_step(character, route, 2));
    EXPECT_TRUE(undo_character_progress(character));
    EXPECT_EQ(look(17), "low end");
}

TEST(NextSteps, StayWhereTheCharacterIsAfterThePositionWasSetBack) {
    const auto quest = [](const std::string& id, const std::string& zone) {
        return sample_step(id,
            "'category':'accept','targetLevel':5,'questId':" + id + ",'locations':[{'name':'','zone':'" +
                zone + "'}]");
    };
    const std::vector<GuideStep> steps{
        quest("1", "Durotar"), quest("2", "Durotar"), quest("3", "The Barrens"), quest("4", "Durotar")};
    const StepStatuses told{{"2", "done"}};
    GuideCharacterRecord character{.settings = {{"orc", "warrior", "durotar", "arms"}}, .progress = told};
    const auto route = build_character_route(character.settings, steps);
    GuideCompanionLive live;
    live.level = 5;
    live.zone = "Durotar";
    live.completedQuestIds = {2};
    EXPECT_TRUE(apply_active_step(character, route, 1));
    character.progress["2"] = "done";  // the quest proves it
    const LeftOut leftOut(route, *character.settings, character.progress, &live);
    const auto next = find_next_steps(route, *character.settings, leftOut, live, character.chosen, told);
    EXPECT_EQ(next.steps.front(), "4")
        << "the character has not moved, although the first quest counts as done";
}

TEST(NextSteps, OfAFullQuestLogLoseNoQuests) {
    std::vector<GuideStep> steps{sample_step("later", "'category':'turn-in','questId':1,'targetLevel':5"),
        sample_step("new", "'category':'accept','questId':2,'targetLevel':5")};
    for (int i = 0; i != 30; ++i) steps.push_back(sample_step("done" + std::to_string(i)));
    steps.push_back(sample_step("far", "'category':'turn-in','questId':3,'targetLevel':5"));
    const GuideRouteSettings settings{"orc", "warrior", "durotar", "arms"};
    const auto route = build_character_route(settings, steps);
    const auto look = [&](const std::string& status) {
        StepStatuses progress{{"later", status}};
        for (const auto& step : steps) {
            if (step.id.starts_with("done")) progress[step.id] = "done";
        }
        GuideCompanionLive live;
        live.level = 5;
        live.activeQuests = {{1, true}, {3, true}};
        const LeftOut leftOut(route, settings, progress, &live);
        return find_next_steps(route, settings, leftOut, live, {}, progress, 2).steps.front();
    };
    EXPECT_EQ(look("skipped"), "far");
    EXPECT_EQ(look("deferred"), "later") << "else the new quest would be left behind";
}

TEST(NextSteps, BeginWithAFinishedQuestAfterADungeon) {
    const std::string at = ",'targetLevel':5,'locations':[{'name':'','zone':'";
    const std::vector<GuideStep> steps{
        sample_step("new", "'category':'accept','questId':1" + at + "The Barrens'}]"),
        sample_step("inside", "'category':'objectives','questId':2,'section':'Ragefire Chasm'"),
        sample_step("finished", "'category':'turn-in','questId':2" + at + "Orgrimmar'}]")};
    const GuideRouteSettings settings{"orc", "warrior", "durotar", "arms"};
    const StepStatuses progress{{"inside", "done"}};
    GuideCompanionLive live;
    live.level = 5;
    live.zone = "Ragefire Chasm";
    live.activeQuests = {{2, true}};
    const auto route = build_character_route(settings, steps);
    const LeftOut leftOut(route, settings, progress, &live);
    EXPECT_EQ(find_next_steps(route, settings, leftOut, live, {}, progress).steps.front(), "finished");
}

TEST(NextSteps, DoNotLeadToADungeonThatWasPostponed) {
    const auto step = [](const std::string& id, const std::string& zone, const std::string& members) {
        return sample_step(
            id, "'targetLevel':5,'locations':[{'name':'','zone':'" + zone + "'}],'category':" + members);
    };
    const std::vector<GuideStep> steps{step("there", "Tirisfal Glades", "'travel'"),
        step("enter", "Tirisfal Glades", "'travel','noteLabel':'Form a group','path':'ruins'"),
        step("inside", "Ruins", "'accept','questId':1,'path':'ruins'"),
        step("back", "Undercity", "'travel','path':'ruins'"),
        step("arrived", "Undercity", "'travel'"),
        step("next", "Undercity", "'accept','questId':2")};
    const GuideRouteSettings settings{"orc", "warrior", "durotar", "arms"};
    const StepStatuses progress{{"enter", "deferred"}, {"arrived", "done"}};
    GuideCompanionLive live;
    live.level = 5;
    live.zone = "Undercity";
    const auto route = build_character_route(settings, steps);
    const LeftOut leftOut(route, settings, progress, &live);
    EXPECT_EQ(join(find_next_steps(route, settings, leftOut, live, {}, progress).steps, " "), "next");
}

// The route reaches Khan Dez'hepah at level 37, but the quest can be done at 34.
TEST(NextSteps, LetWhoeverIsThereDoTheQuestsOfTheirLog) {
    const std::vector<GuideStep> steps{sample_step("s1-3-o1365",
        "'category':'objectives','questId':1365,'targetLevel':37,"
        "'locations':[{'name':'','zone':'Desolace'}]")};
    const GuideRouteSettings settings{"orc", "warrior", "durotar", "arms"};
    const auto route = build_character_route(settings, steps);
    const auto look = [&](std::uint32_t level, const std::string& zone, std::uint32_t quest) {
        GuideCompanionLive live;
        live.level = level;
        live.zone = zone;
        live.activeQuests = {{quest}};
        return find_next_steps(route, settings, LeftOut(route, settings, {}, &live), live, {}).steps.size();
    };
    EXPECT_EQ(look(34, "Desolace", 1365), 1);
    EXPECT_EQ(look(33, "Desolace", 1365), 0);
    EXPECT_EQ(look(34, "Feralas", 1365), 0);
    EXPECT_EQ(look(34, "Desolace", 1366), 0);
    EXPECT_EQ(look(35, "Feralas", 1365), 1);
}

}  // namespace
}  // namespace tallowick
