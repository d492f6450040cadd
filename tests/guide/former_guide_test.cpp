/*
 * Checks how carry_over brings a character's marks from the former steps of a guide into a changed
 * one. Short strings such as "go a1 t1" describe both guides: guide_of makes steps of them, and
 * list_steps turns the former guide into the list that carry_over compares with. A step counts as
 * passed if the returned marks hold its id, whatever the mark says.
 */
#include "former_guide.h"

#include <gtest/gtest.h>

#include "sample_steps.h"

namespace tallowick {
namespace {

// Steps by their names: a letter for what is done with the quest behind it. Those without a quest lead
// somewhere.
std::vector<GuideStep> guide_of(std::string_view names) {
    std::vector<GuideStep> steps;
    for (const auto name : split_words(names)) {
        // Only what follows the first letter is read as a number, and all of it must be one. "a1"
        // gives quest 1, while "go2" leaves "o2" and "ride2" leaves "ide2", so both stay travel
        // steps.
        const auto quest = parse_whole<std::uint32_t>(name.substr(1));
        const std::string category = !quest ? "travel" : name.front() == 'a' ? "accept" : "turn-in";
        steps.push_back(sample_step(std::string(name), "'category':'" + category + "'"));
        steps.back().questId = quest;
    }
    return steps;
}

TEST(FormerGuide, LeavesEverybodyWhereTheyWere) {
    const GuideRouteSettings orc{"orc", "warrior", "durotar", "arms"};
    const auto former = list_steps(guide_of("go a1 t1 ride a2 t2 fly a3 t3 walk a4 t4"));
    const struct {
        std::string_view done, guide, next;
    } cases[] = {
        {"", "go2 a1 t1", "go2 a1 t1 "},
        {"go a1 t1 ride a2", "go2 a1 t1 ride2 a2 t2 fly2 a3", "t2 fly2 a3 "},                 // other names
        {"go a1 t1 ride a2 t2", "go2 a1 t1 ride2 a2 t2 fly2 a3", "fly2 a3 "},                 // not there yet
        {"go a1 t1 ride a2 t2 fly", "go2 a1 t1 ride2 a2 t2 fly2 a3", "a3 "},                  // there already
        {"go a1 ride a2 t2", "go2 a1 t1 ride2 a2 t2 fly2 a3", "t1 fly2 a3 "},                 // left open
        {"go a1 t1 ride a2 t2", "go2 a1 t1 a9 t9 ride2 a2 t2 fly2 a3", "fly2 a3 "},           // new quests
        {"go a1 t1 ride a2 t2", "go2 a1 t1 a4 t4 ride2 a2 t2 fly2 a3 t3", "fly2 a3 t3 "},     // another order
        {"go a1 t1 ride a2 t2 fly a3 t3 walk a4 t4", "a1 t1 a4 t4 go5 a5 t5", "go5 a5 t5 "},  // goes on
    };
    // The marks in "done" use the former names. In the case that is left open, go, a1, ride, a2
    // and t2 are done, so go2 and ride2 count as passed under their new names, and "t1 fly2 a3 "
    // remains. Quests 9 and 4 stand before the place that was reached, so they must count as
    // passed although nobody did them.
    for (const auto& [done, guide, expected] : cases) {
        StepStatuses progress;
        for (const auto name : split_words(done)) progress[std::string(name)] = "done";
        const auto steps = guide_of(guide);
        const auto carried = carry_over(progress, orc, former, steps);
        std::string next;
        for (const auto& step : steps) next += carried.contains(step.id) ? "" : step.id + " ";
        EXPECT_EQ(next, expected) << done << " in " << guide;
    }
}

// The broken guide lacks t1 and a2. Their marks must still be in "kept", or the way back to the
// whole guide could not restore them. A missing mark makes at() throw, which fails the test too.
TEST(FormerGuide, KeepsTheMarksOfStepsThatAreMissing) {
    const GuideRouteSettings orc{"orc", "warrior", "durotar", "arms"};
    const StepStatuses progress{{"a1", "done"}, {"t1", "skipped"}, {"a2", "done"}};
    const auto whole = guide_of("a1 t1 a2 t2 a3"), broken = guide_of("a1 a3");
    const auto kept = carry_over(progress, orc, list_steps(whole), broken);
    const auto back = carry_over(kept, orc, list_steps(broken), whole);
    for (const auto& [step, status] : progress) EXPECT_EQ(back.at(step), status) << step;
}

TEST(FormerGuide, KeepsTheMarksOfOtherRoutes) {
    const GuideRouteSettings inDurotar{"orc", "warrior", "durotar", "arms"};
    auto steps = guide_of("a1 a2");
    steps[0].audience = GuideAudience{.legs = std::vector<std::string>{"mulgore"}};
    const auto former = list_steps(steps);
    // The new step comes in after the former list was made, so that list does not know it. The
    // whole map is compared: a0 must stay without a mark although a1 behind it is done, because a1
    // belongs to another leg than the character's.
    steps.insert(steps.begin(), sample_step("a0", "'questId':7"));
    const StepStatuses progress{{"a1", "done"}, {"a2", "deferred"}};
    EXPECT_EQ(carry_over(progress, inDurotar, former, steps), progress);
}

}  // namespace
}  // namespace tallowick
