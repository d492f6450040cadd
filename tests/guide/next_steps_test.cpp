/*
 * Builds small guides, describes a character by marks, chosen step and what the game reports, and
 * checks which steps the guide's rules offer next and in which order. The inputs meet in a
 * GuideFollower, whose look-ahead gives either steps or the level to reach first. Level, zone,
 * quest log and postponed steps are varied one after the other, so that each expected order shows
 * which of them outweighs the route's own order.
 */
#include <gtest/gtest.h>

#include "guidance.h"
#include "guided.h"
#include "sample_steps.h"
#include "step_progress.h"
#include "text.h"

namespace tallowick {
namespace {

// Without a zone the place of the character is unknown, so that only level and quests can decide.
// Tests that need quests fill in the lists themselves.
GuideCompanionLive seen(std::uint32_t level, const std::optional<std::string>& zone = std::nullopt) {
    GuideCompanionLive live;
    live.level = level;
    live.zone = zone;
    return live;
}

// Puts the outlook into one string: the ids with spaces between them, then the level, if there is
// one, with no space before it. "low end" is two steps and no level, "13" is no step and the level
// to wait for. The settings of the follower are overwritten, so a caller need not set them.
std::string list_next(const ActiveGuide& guide, GuideFollower follower) {
    follower.settings = orcWarrior;
    const auto outlook = guide.rules.look_ahead(guide, follower);
    return join(outlook.next, " ") + (outlook.level ? std::to_string(*outlook.level) : "");
}

TEST(NextSteps, AreThoseThatTheLevelAllowsAndTheOneThatThePlayerChose) {
    const auto guide = guide_with({
        sample_step("high", "'category':'accept','questId':1,'targetLevel':20"),
        sample_step("low", "'category':'accept','questId':2,'targetLevel':15"),
        sample_step("end", "'targetLevel':15"),
    });
    GuideCharacterRecord character{.settings = orcWarrior};
    const auto route = find_route(guide, character.settings);
    const auto look = [&](std::uint32_t level) {
        return list_next(guide,
            {.progress = character.progress,
                .chosen = character.chosen,
                .live = seen(level),
                .told = StepStatuses()});
    };
    // A step opens two levels before its target: 20 - 2 = 18 lets "high" in, and at 17 only the
    // two steps for level 15 are left. At 12 nothing is open, so the answer is the level at which
    // the first ones will be, 15 - 2 = 13.
    EXPECT_EQ(look(18), "high low end");
    EXPECT_EQ(look(17), "low end");
    EXPECT_EQ(look(12), "13");

    // The player marked it, and the game has not reported the new level yet.
    character.progress["high"] = "done";
    EXPECT_EQ(look(12), "low end");
    character.progress.clear();

    // The index counts along the route, so 2 is "end", and the steps before it no longer come up.
    // A second call with the same index changes nothing and says so by returning false. One undo
    // takes the whole jump back, not just one mark.
    EXPECT_TRUE(apply_active_step(character, route, 2));
    EXPECT_EQ(look(18), "end");
    EXPECT_FALSE(apply_active_step(character, route, 2));
    EXPECT_TRUE(undo_character_progress(character));
    EXPECT_EQ(look(17), "low end");
    EXPECT_TRUE(apply_active_step(character, route, 1));
    EXPECT_TRUE(undo_character_progress(character));
    // The chosen step only moves to the front. The others stay open and keep the route's order
    // behind it.
    character.chosen = "low";
    EXPECT_EQ(look(18), "low high end");
}

TEST(NextSteps, StayWhereTheCharacterIsAfterThePositionWasSetBack) {
    const auto quest = [](const std::string& id, const std::string& zone) {
        return sample_step(id,
            "'category':'accept','targetLevel':5,'questId':" + id + ",'locations':[{'name':'','zone':'" +
                zone + "'}]");
    };
    const auto guide = guide_with(
        {quest("1", "Durotar"), quest("2", "Durotar"), quest("3", "The Barrens"), quest("4", "Durotar")});
    // These marks are passed on as they were before the jump, while the character's progress also
    // gets those that the jump makes. The rules can tell from the difference that step 1 was
    // passed over and not played.
    const StepStatuses told{{"2", "done"}};
    GuideCharacterRecord character{.settings = orcWarrior, .progress = told};
    auto live = seen(5, "Durotar");
    live.completedQuestIds = {2};
    const auto route = find_route(guide, character.settings);
    EXPECT_TRUE(apply_active_step(character, route, 1));
    character.progress["2"] = "done";  // the quest proves it
    const auto next = list_next(
        guide, {.progress = character.progress, .chosen = character.chosen, .live = live, .told = told});
    // Step 3 is next in the route but lies in The Barrens, while step 4 is in Durotar, where the
    // character is. The ids have one character each, so the first character of the list is the
    // first step.
    EXPECT_EQ(next.front(), '4') << "the character has not moved, although the first quest counts as done";
}

TEST(NextSteps, OfAFullQuestLogEndItsQuestsAndAtLastThePostponedOnes) {
    auto guide = guide_with({sample_step("later", "'category':'turn-in','questId':1,'targetLevel':5"),
        sample_step("new", "'category':'accept','questId':2,'targetLevel':5"),
        sample_step("far", "'category':'turn-in','questId':3,'targetLevel':5")});
    guide.questLogSize = 2;
    // Both quests in the log are complete and the log holds two, so there is no room to accept
    // another. Only the first step offered is compared.
    const auto look = [&](const std::string& status, std::uint32_t other) {
        const StepStatuses progress{{"later", status}};
        auto live = seen(5);
        live.activeQuests = {{1, true}, {other, true}};
        return split(list_next(guide, {.progress = progress, .live = live, .told = progress}), ' ').front();
    };
    // With quest 3 in the log, "far" can hand it in and make room, so the postponed step waits.
    // With quest 4 no step of the guide ends it, and the postponed hand-in of quest 1 is taken up
    // again. A skipped step is not brought back in this way, which leaves "new" although the log
    // is full.
    EXPECT_EQ(look("deferred", 3), "far");
    EXPECT_EQ(look("deferred", 4), "later");
    EXPECT_EQ(look("skipped", 4), "new") << "the player has to make room";
}

TEST(NextSteps, WithAFullQuestLogDoWhatIsHereBeforeTheJourneyForANewQuest) {
    const auto step = [](const std::string& id, const std::string& zone, const std::string& members) {
        return sample_step(id, "'targetLevel':39,'locations':[{'name':'','zone':'" + zone + "'}]," + members);
    };
    auto live = seen(39, "Stranglethorn Vale");
    // Quest 5763 is complete and can be handed in where the character is. Quest 2 has no step in
    // the guide and merely takes up room.
    live.activeQuests = {{5763, true}, {2}};
    const StepStatuses progress{{"accept", "done"}};
    const auto look = [&](std::uint32_t questLogSize) {
        auto guide = guide_with({step("accept", "Thousand Needles", "'category':'accept','questId':5763"),
            step("fly", "Orgrimmar", "'category':'travel'"),
            step("new", "Orgrimmar", "'category':'accept','questId':1"),
            step("hunting", "Stranglethorn Vale", "'category':'turn-in','questId':5763")});
        guide.questLogSize = questLogSize;
        return list_next(guide, {.progress = progress, .live = live, .told = progress});
    };
    // Two quests fill a log of two, so "new" could not be accepted on arrival and the hand-in
    // nearby goes before the flight. A log of three has one place left, and the order is that of
    // the route again, even though the hand-in is nearby.
    EXPECT_EQ(look(2), "hunting fly new");
    EXPECT_EQ(look(3), "fly new hunting");
}

TEST(NextSteps, DoTheWorkForSeveralQuestsForThoseInTheLog) {
    auto guide = guide_with({sample_step("first", "'category':'accept','questId':1,'targetLevel':5"),
        sample_step("second", "'category':'accept','questId':2,'targetLevel':5"),
        sample_step("both", "'category':'objectives','questIds':[1,2],'targetLevel':5"),
        sample_step("end", "'category':'turn-in','questId':1,'targetLevel':5")});
    guide.questLogSize = 2;
    const StepStatuses progress{{"first", "done"}};
    const auto look = [&](bool isComplete) {
        auto live = seen(5);
        // Quests 1 and 3 fill the log, so "second" cannot be accepted. While quest 1 still lacks
        // its objectives, the shared step is worth doing for it alone. Once quest 1 is complete,
        // that step would serve only quest 2, which the character does not have, and the hand-in
        // comes first.
        live.activeQuests = {{1, isComplete, "Tigers: 0/10"}, {3}};
        return split(list_next(guide, {.progress = progress, .live = live, .told = progress}), ' ').front();
    };
    EXPECT_EQ(look(false), "both") << "the log has no room for the second quest";
    EXPECT_EQ(look(true), "end");
}

TEST(NextSteps, DoNotLeadToADungeonThatWasPostponed) {
    const auto step = [](const std::string& id, const std::string& zone, const std::string& members) {
        return sample_step(
            id, "'targetLevel':5,'locations':[{'name':'','zone':'" + zone + "'}],'category':" + members);
    };
    const auto guide = guide_with({step("there", "Tirisfal Glades", "'travel'"),
        step("enter", "Tirisfal Glades", "'travel','noteLabel':'Form a group','path':'ruins'"),
        step("inside", "Ruins", "'accept','questId':1,'path':'ruins'"),
        step("back", "Undercity", "'travel','path':'ruins'"),
        step("arrived", "Undercity", "'travel'"),
        step("next", "Undercity", "'accept','questId':2")});
    const StepStatuses progress{{"enter", "deferred"}, {"arrived", "done"}};
    // Postponing the entrance has to take away all that belongs to "ruins", including the way
    // back. The step "there" has no path of its own, but it leads to the entrance and must not be
    // offered either.
    EXPECT_EQ(
        list_next(guide, {.progress = progress, .live = seen(5, "Undercity"), .told = progress}), "next");
}

// The route reaches Khan Dez'hepah at level 37, but the quest can be done at 34.
TEST(NextSteps, LetWhoeverIsThereDoTheQuestsOfTheirLog) {
    const auto guide = guide_with({sample_step("s1-3-o1365",
        "'category':'objectives','questId':1365,'targetLevel':37,"
        "'locations':[{'name':'','zone':'Desolace'}]")});
    // The usual opening level is 37 - 2 = 35, which is also the answer wherever the step is not
    // yet open. One level less is enough only if the character is in the step's zone and has its
    // quest: 34 in Desolace passes, while 33, another zone or another quest does not.
    const struct {
        std::uint32_t level;
        std::string zone;
        std::uint32_t quest;
        std::string next;
    } cases[] = {{34, "Desolace", 1365, "s1-3-o1365"},
        {33, "Desolace", 1365, "35"},
        {34, "Feralas", 1365, "35"},
        {34, "Desolace", 1366, "35"},
        {35, "Feralas", 1365, "s1-3-o1365"}};
    for (const auto& [level, zone, quest, next] : cases) {
        auto live = seen(level, zone);
        live.activeQuests = {{quest}};
        EXPECT_EQ(list_next(guide, {.live = live}), next) << level << zone << quest;
    }
}

// What is missing in the game's data, the marks tell.
TEST(NextSteps, WithoutTheGameFollowTheMarks) {
    const auto guide = guide_with({sample_step("both", "'category':'accept','questIds':[788,789]"),
        sample_step("one", "'category':'objectives','questId':788"),
        sample_step("other", "'category':'objectives','questId':789"),
        sample_step("end", "'category':'turn-in','questIds':[788,789]")});
    // With no level or quest log to go by, no step is held back and the route's order stands.
    // Later "both" is done and "one" postponed, yet "end" stays on the list although it also hands
    // in quest 788.
    EXPECT_EQ(list_next(guide, {}), "both one other end");
    EXPECT_EQ(list_next(guide, {.progress = {{"both", "done"}, {"one", "deferred"}}, .told = StepStatuses()}),
        "other end");
}

}  // namespace
}  // namespace tallowick
