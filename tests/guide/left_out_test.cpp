/*
 * Checks what the rules of a guide make of steps that a player skips or puts off: which others are
 * left out, which have to wait and which would be skipped along. Small guides are built by hand,
 * and look_ahead asks their rules with the player's marks and, if there is any, what the game
 * tells of the quest log. What the game tells can outweigh a mark. Steps with no mark that are
 * neither left out nor waiting count as possible.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "guided.h"
#include "sample_steps.h"
#include "text.h"

namespace tallowick {
namespace {

// Three steps of a quest: "a792" takes it, "o792" does it, "t792" turns it in.
void add_quest(std::vector<GuideStep>& steps, std::uint32_t id, const std::string& name) {
    for (const std::string category : {"accept", "objectives", "turn-in"}) {
        auto step = sample_step(category.front() + std::to_string(id), "'category':'" + category + "'");
        step.questId = id;
        // Only the middle step gets an objective. It names the quest and asks for it to be
        // complete, which ties the step to the state of the quest in the log.
        if (category == "objectives") step.questObjectives = {{name, id, {}, "complete"}};
        steps.push_back(step);
    }
}

GuideCompanionLive in_log(std::uint32_t quest, bool complete) {
    GuideCompanionLive live;
    live.activeQuests = {{quest, complete}};
    return live;
}

GuideOutlook look_ahead(
    const ActiveGuide& guide, const StepStatuses& progress, const GuideCompanionLive* live) {
    GuideFollower follower{.settings = orcWarrior, .progress = progress};
    // A null pointer means that the game has told nothing, which is different from a character
    // with an empty log. Then the marks alone decide.
    if (live) {
        follower.live = *live;
    } else {
        follower.told.emplace();  // all marks are news
    }
    return guide.rules.look_ahead(guide, follower);
}

std::string list_possible(
    const std::vector<GuideStep>& steps, const StepStatuses& progress, const GuideCompanionLive* live) {
    const auto outlook = look_ahead(guide_with(steps), progress, live);
    std::string possible;
    for (const auto& step : steps) {
        // Any mark closes a step here, "deferred" too, so a step that is put off is not in the
        // list itself. Only its effect on the others shows.
        const bool isOpen = !progress.contains(step.id) && !is_among(outlook.leftOut, step.id);
        if (isOpen && !is_among(outlook.waiting, step.id)) possible += step.id + " ";
    }
    return possible;
}

// Quest 792, "Vile Familiars", leads to 794.
TEST(LeftOut, LetsWaitWhatNeedsSomethingThatIsPutOff) {
    std::vector<GuideStep> steps;
    add_quest(steps, 792, "Vile Familiars");
    add_quest(steps, 794, "Burning Blade Medallion");
    add_quest(steps, 788, "Cutting Teeth");
    const auto taken = in_log(792, false), worked = in_log(792, true);
    const std::string others = "a788 o788 t788 ", followers = "a794 o794 t794 ";
    // With "a792" put off and no word from the game, the rest of 792 and all of 794 wait, and only
    // 788 is free. If the log has 792, it was taken after all and everything else opens. Putting
    // off "o792" holds back the turn-in until the log shows the quest as complete. A turn-in that
    // is put off still holds back 794, even when the work is done.
    const struct {
        StepStatuses progress;
        const GuideCompanionLive* live;
        std::string possible;
    } cases[] = {
        {{{"a792", "deferred"}}, nullptr, others},
        {{{"a792", "deferred"}}, &taken, "o792 t792 " + followers + others},
        {{{"a792", "done"}, {"o792", "deferred"}}, nullptr, others},
        {{{"a792", "done"}, {"o792", "deferred"}}, &taken, others},
        {{{"a792", "done"}, {"o792", "deferred"}}, &worked, "t792 " + followers + others},
        {{{"a792", "done"}, {"o792", "done"}, {"t792", "deferred"}}, &worked, others},
    };
    for (const auto& [progress, live, possible] : cases)
        EXPECT_EQ(list_possible(steps, progress, live), possible) << write_json(progress);
}

TEST(LeftOut, LetsWaitADungeonWhoseVisitIsPutOff) {
    const std::string path = "'path':'cave','category':";
    // Both steps labelled "Form a group" begin a visit. "a1" stands before the first one and
    // "other" is on no path, so neither has to wait.
    const std::vector<GuideStep> steps{sample_step("a1", path + "'accept','questId':1"),
        sample_step("enter", path + "'travel','noteLabel':'Form a group'"),
        sample_step("o1", path + "'objectives','questId':1"),
        sample_step("a2", path + "'accept','questId':2"),
        sample_step("back", path + "'travel'"),
        sample_step("t1", path + "'turn-in','questId':1"),
        sample_step("again", path + "'travel','noteLabel':'Form a group'"),
        sample_step("inside", path + "'note'"),
        sample_step("other", "'category':'accept','questId':9")};
    EXPECT_EQ(list_possible(steps, {{"enter", "deferred"}}, nullptr), "a1 other ");
    // The second visit has begun, so "inside" is possible. What belongs to the first visit still
    // waits.
    EXPECT_EQ(list_possible(steps, {{"enter", "deferred"}, {"again", "done"}}, nullptr), "a1 inside other ");
}

// Two halves in different zones are made into one thing.
TEST(LeftOut, KeepsAQuestOfWhichOnlyAPartIsSkipped) {
    const auto part = [](const std::string& id, const std::string& proof) {
        return sample_step(id,
            "'category':'objectives','questId':1,'questObjectives':[{'quest':'Trial','questId':1,"
            "'action':'partial'," +
                proof + "}]");
    };
    // Items 5 and 6 are each made into item 7, which "whole" asks for. This chain of items is how
    // the rules know that "whole" needs both halves.
    const std::vector<GuideStep> steps{sample_step("take", "'category':'accept','questId':1"),
        part("half", "'proof':[{'item':5,'count':1,'madeInto':7}]"),
        part("other", "'proof':[{'item':6,'count':1,'madeInto':7}]"),
        part("whole", "'proof':[{'item':7,'count':1}],'comesLast':true"),
        sample_step("end", "'category':'turn-in','questId':1")};
    auto live = in_log(1, false);
    const auto look = [&](const StepStatuses& progress) { return list_possible(steps, progress, &live); };
    // The skipped half does not stop the other one from being done. But "whole" and "end" are not
    // possible without both, so nothing is left once "other" is done as well.
    EXPECT_EQ(look({{"take", "done"}, {"half", "skipped"}}), "other ");
    EXPECT_EQ(look({{"take", "done"}, {"half", "skipped"}, {"other", "done"}}), "");
    // The character carries both halves, whatever the marks say. That counts for more than the
    // skipped step, so "whole" and "end" open.
    live.activeQuests[0].items = {{"5", 1}, {"6", 1}};
    EXPECT_EQ(look({{"take", "done"}, {"half", "skipped"}, {"other", "done"}}), "whole end ");

    live.activeQuests[0].items.clear();
    // With no half left to come, the quest cannot be finished, and even taking it is left out.
    const StepStatuses all{{"half", "skipped"}, {"other", "skipped"}};
    EXPECT_EQ(join(look_ahead(guide_with(steps), all, &live).leftOut, " "), "take whole end");

    // Authors of packs may delete the proof from their copy of such a step.
    auto copied = steps;
    // This is the step "whole". Without its proof nothing ties it to the halves, so nothing may be
    // left out on a guess.
    copied[3].questObjectives->front().proof.reset();
    EXPECT_EQ(look_ahead(guide_with(copied), all, &live).leftOut, std::vector<std::string>());
}

// Quest 792, "Vile Familiars", leads to 794. Quest 1499 can replace it.
TEST(LeftOut, TakesTheTurnInAndWhatFollowsAlong) {
    std::vector<GuideStep> steps;
    add_quest(steps, 792, "Vile Familiars");
    add_quest(steps, 794, "Burning Blade Medallion");
    add_quest(steps, 788, "Cutting Teeth");
    const auto guide = guide_with(steps);
    const std::string followers = "a794 o794 t794";
    const auto completed = [](std::uint32_t quest) {
        GuideCompanionLive live;
        live.completedQuestIds = {quest};
        return live;
    };
    // Skipping "a792" takes its other steps and all of 794 along, unless the log shows that 792
    // was taken. Having completed 1499 opens the way to 794 but does not bring back the steps of
    // 792. Having it only in the log is not enough. If 794 is already in the log, its steps stay.
    // The list inLog names a quest whose work was skipped while it still sits unfinished in the
    // log.
    const struct {
        StepStatuses progress;
        GuideCompanionLive live;
        std::string steps;
        std::vector<std::uint32_t> inLog;
    } cases[] = {
        {{}, {}, "", {}},
        {{{"a792", "skipped"}}, {}, "o792 t792 " + followers, {}},
        {{{"a792", "skipped"}}, in_log(792, false), "", {}},
        {{{"a792", "done"}, {"o792", "skipped"}}, {}, "t792 " + followers, {}},
        {{{"a792", "done"}, {"o792", "skipped"}}, in_log(792, false), "t792 " + followers, {792}},
        {{{"a792", "done"}, {"o792", "skipped"}}, in_log(792, true), "", {}},
        {{{"a792", "done"}, {"o792", "skipped"}, {"t792", "done"}}, {}, "", {}},
        {{{"a792", "done"}, {"o792", "done"}, {"t792", "skipped"}}, {}, followers, {}},
        {{{"a792", "skipped"}}, completed(1499), "o792 t792", {}},
        {{{"a792", "skipped"}}, in_log(1499, false), "o792 t792 " + followers, {}},
        {{{"a792", "skipped"}}, in_log(794, false), "o792 t792", {}},
    };
    for (const auto& [progress, live, expected, inLog] : cases) {
        // A case that tells nothing of the character is passed as null, so the rules go by the
        // marks and do not take the log for empty.
        const bool isSeen = !live.activeQuests.empty() || !live.completedQuestIds.empty();
        const auto outlook = look_ahead(guide, progress, isSeen ? &live : nullptr);
        EXPECT_EQ(join(outlook.leftOut, " "), expected) << write_json(progress);
        EXPECT_EQ(outlook.questsInLog, inLog) << write_json(progress);
    }
}

// Quest 1523, "Call of Fire", is the same one that other shamans get as 2984. If a character takes 6543,
// quest 6542 is no longer offered.
TEST(LeftOut, KnowsAnErrandThatSomebodyElseHasGiven) {
    std::vector<GuideStep> steps;
    add_quest(steps, 1523, "Call of Fire");
    add_quest(steps, 6542, "Report to Kadrak");
    const auto guide = guide_with(steps);
    // No step has a mark here, so what is left out follows from the log alone.
    const auto left = [&](const GuideCompanionLive& live) {
        return join(look_ahead(guide, {}, &live).leftOut, " ");
    };
    // The log has another number than the guide, but it is the same errand, so the steps of 1523
    // stay. Having 6541 does not rule out 6542 either, while 6543 does.
    EXPECT_EQ(left(in_log(2984, false)), "");
    EXPECT_EQ(left(in_log(6541, false)), "");
    EXPECT_EQ(left(in_log(6543, false)), "a6542 o6542 t6542");
}

TEST(LeftOut, TakesAWholeDungeonAlongBeforeItsEntrance) {
    const std::string path = "'path':'cave','category':",
                      enter = path + "'travel','noteLabel':'Form a group'";
    const std::vector<GuideStep> steps{sample_step("a1", path + "'accept','questId':1"),
        sample_step("other", "'category':'accept','questId':9"),
        sample_step("enter", enter),
        sample_step("o1", path + "'objectives','questId':1"),
        sample_step("o2", path + "'objectives','questId':2"),
        sample_step("again", enter),
        sample_step("o3", path + "'objectives','questId':3"),
        sample_step("t3", path + "'turn-in','questId':3"),
        sample_step("back", path + "'travel'"),
        sample_step("t1", path + "'turn-in','questId':1")};
    const auto guide = guide_with(steps);
    // The last step comes first and the named one at the end. Before the first visit, skipping
    // "a1" takes the whole path along, whether it has no mark or is put off. Once inside, "o2"
    // goes alone, because no other step has its quest. Skipping "again" takes only the second
    // visit: "o1" is done, so "back" and "t1" are still needed.
    const struct {
        StepStatuses progress;
        std::string_view step, skipped;
    } cases[] = {
        {{}, "a1", "t1 back t3 o3 again o2 o1 enter a1"},
        {{{"a1", "done"}}, "enter", "t1 back t3 o3 again o2 o1 enter"},
        {{{"enter", "done"}}, "o2", "o2"},
        {{{"enter", "done"}, {"o1", "done"}}, "again", "t3 o3 again"},
        {{{"a1", "deferred"}}, "a1", "t1 back t3 o3 again o2 o1 enter a1"},
        {{}, "other", "other"},
    };
    for (const auto& [progress, name, expected] : cases) {
        const auto skipped = guide.rules.find_skipped_with(
            guide, {.settings = orcWarrior, .progress = progress}, std::string(name));
        EXPECT_EQ(join(skipped.steps, " "), expected) << name;
    }
}

}  // namespace
}  // namespace tallowick
