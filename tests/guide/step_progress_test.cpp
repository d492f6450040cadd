/*
 * Checks how a step's status is worked out from its own entry or from other steps, and how changes
 * to a character's progress are made, undone and redone. Progress maps step ids to statuses, and a
 * change on the undo list holds the statuses from before it. The last test jumps along a route of
 * pointers into a vector, so edits to the vector's steps show in the route.
 */
#include "step_progress.h"

#include <gtest/gtest.h>

#include "sample_steps.h"

namespace tallowick {
namespace {

TEST(StepProgress, CanComeFromOtherSteps) {
    const auto combined = sample_step("x", "'completionFrom':['a','b','c']");
    // All sources need a status before x gets one; then "deferred" outweighs "skipped", which
    // outweighs "done". An entry of x's own comes first, even an empty one.
    const std::pair<StepStatuses, std::string_view> cases[] = {
        {{{"a", "done"}, {"b", "done"}, {"c", "done"}}, "done"},
        {{{"a", "done"}, {"b", "skipped"}, {"c", "done"}}, "skipped"},
        {{{"a", "done"}, {"b", "skipped"}}, ""},
        {{{"a", "deferred"}, {"b", "skipped"}, {"c", "done"}}, "deferred"},
        {{{"a", "done"}, {"b", "done"}, {"c", "done"}, {"x", ""}}, ""},
        {{{"x", "skipped"}}, "skipped"},
    };
    for (const auto& [progress, status] : cases)
        EXPECT_EQ(effective_step_status(progress, combined), status) << write_json(progress);

    // A tracker takes over "skipped" from the step it stands before, but not "deferred".
    const auto tracker = sample_step("t", "'questTracking':{'variants':[]},'orderBefore':'a'");
    EXPECT_EQ(effective_step_status({{"a", "skipped"}}, tracker), "skipped");
    EXPECT_EQ(effective_step_status({{"a", "deferred"}}, tracker), "");
}

TEST(StepProgress, IsTakenBackAndDoneAgain) {
    GuideCharacterRecord character;
    const auto step = sample_step("x", "'completionFrom':['a','b']");
    character.progress = {{"a", "done"}, {"b", "done"}};
    EXPECT_FALSE(apply_step_status(character, step, "done"));
    EXPECT_TRUE(reopen_steps(character, {&step}));
    // x has no entry of its own, so reopening it clears the steps it draws on, as one change that
    // a single undo takes back.
    EXPECT_EQ(character.progress, StepStatuses{});
    EXPECT_FALSE(reopen_steps(character, {&step}));

    EXPECT_TRUE(undo_character_progress(character));
    EXPECT_EQ(character.progress.size(), 2);
    EXPECT_FALSE(undo_character_progress(character));
    EXPECT_TRUE(redo_character_progress(character));
    EXPECT_EQ(character.progress.size(), 0);
    EXPECT_TRUE(undo_character_progress(character));
    EXPECT_TRUE(apply_step_status(character, step, "skipped"));
    EXPECT_TRUE(character.redo.empty());

    for (int i = 0; i != 101; ++i) apply_step_status(character, sample_step(std::to_string(i)), "done");
    EXPECT_EQ(character.undo.size(), 100);
    // One change for x and 101 for the numbers make 102, so the oldest two are dropped and the
    // change of step 1 leads, with the empty status it had before.
    EXPECT_EQ(character.undo.front(), (StepChange{{"1", ""}}));
}

TEST(StepProgress, JumpsToAStep) {
    std::vector<GuideStep> steps;
    for (const std::string id : {"a", "b", "c", "d", "e"}) steps.push_back(sample_step(id));
    steps[4].completionFrom = {"a"};
    GuideRoute route;
    for (const auto& step : steps) route.push_back(&step);

    GuideCharacterRecord character;
    character.progress = {{"b", "deferred"}, {"c", "skipped"}, {"d", "done"}};
    EXPECT_TRUE(apply_active_step(character, route, 3));
    // d lies at index 3 and loses its "done". a stays open, since finishing it would also finish
    // e, which lies behind d; without that link the next jump marks a as done.
    EXPECT_EQ(character.progress, (StepStatuses{{"b", "deferred"}, {"c", "skipped"}}));
    EXPECT_EQ(character.undo.size(), 1);
    steps[4].completionFrom.reset();
    EXPECT_TRUE(apply_active_step(character, route, 3));
    EXPECT_EQ(character.progress.at("a"), "done");
    EXPECT_FALSE(apply_active_step(character, route, 3));
    EXPECT_TRUE(apply_step_status(character, steps[3], "deferred"));
    EXPECT_FALSE(character.chosen) << "what is put off does not come first";
}

}  // namespace
}  // namespace tallowick
