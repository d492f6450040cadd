#include <gtest/gtest.h>

#include <algorithm>

#include "guided.h"
#include "sample_steps.h"
#include "step_progress.h"
#include "text.h"

namespace tallowick {
namespace {

// Quest 792, "Vile Familiars", leads to 794. Quest 788 needs neither.
const std::string path = "'path':'cave','category':", enter = path + "'travel','noteLabel':'Form a group'";
const std::vector<GuideStep> steps{sample_step("a792", "'category':'accept','questId':792"),
    sample_step("t792", "'category':'turn-in','questIds':[792,788]"),
    sample_step("a794", "'category':'accept','questId':794"),
    sample_step("a788", "'category':'accept','questId':788"),
    sample_step("enter", enter),
    sample_step("o1", path + "'objectives','questId':1"),
    sample_step("again", enter),
    sample_step("o2", path + "'objectives','questId':2"),
    sample_step("o3", path + "'objectives','questId':3")};

const auto guide = guide_with(steps);

void reopen(GuideCharacterRecord& character, const std::string& step, bool isSeen = false) {
    const auto seen = seen_as({.level = 5});
    const auto follower = as_follower(character, isSeen ? &seen : nullptr, guide);
    const auto together = guide.rules.find_reopened_with(guide, follower, {step});
    reopen_steps(character, find_steps(guide, together.steps));
}

// The steps that come back, in the route's order.
std::string list_reopened(
    const StepStatuses& progress, const std::string& id, const std::set<std::string>& byPlayer) {
    GuideCharacterRecord character{
        .settings = orcWarrior, .progress = progress, .markTimes = MarkTimes{50, {}}};
    for (const auto& step : byPlayer) character.markTimes->steps[step] = 1000;
    reopen(character, id);
    std::string returned;
    for (const auto& step : steps) returned += character.keptOpen.contains(step.id) ? step.id + " " : "";
    return returned;
}

TEST(Reopened, BringsBackWhatTheGuideHasSkippedOfAQuest) {
    const struct {
        StepStatuses progress;
        std::string step, returned;
        std::set<std::string> byPlayer = {};
    } cases[] = {
        {{{"a792", "deferred"}}, "a792", "a792 t792 a794 "},
        {{{"a792", "skipped"}, {"t792", "skipped"}, {"a794", "skipped"}}, "a792", "a792 t792 a794 "},
        // It cannot be had without the quest before it.
        {{{"a792", "skipped"}, {"a794", "skipped"}}, "a794", "a792 t792 a794 "},
        // The player does not want the next quest.
        {{{"a792", "skipped"}, {"a794", "skipped"}}, "a792", "a792 t792 ", {"a792", "a794"}},
        // This step was only done for the other quest.
        {{{"a792", "skipped"}, {"t792", "done"}}, "a792", "a792 t792 a794 "},
        {{{"a792", "done"}, {"t792", "skipped"}}, "a792", "a792 "},
        // If the guide skipped the quest before it, this one could no longer be had.
        {{{"a794", "deferred"}}, "a794", "a792 t792 a794 "},
    };
    for (const auto& [progress, step, returned, byPlayer] : cases)
        EXPECT_EQ(list_reopened(progress, step, byPlayer), returned) << write_json(progress);
}

// "Do this step now" marks all steps before it as done, also those of quests that the character never had.
TEST(Reopened, BelievesTheGameWhichQuestsAreDone) {
    GuideCharacterRecord character{
        .settings = orcWarrior, .progress = {{"a792", "skipped"}, {"t792", "done"}, {"a794", "skipped"}}};
    reopen(character, "a794", true);
    EXPECT_FALSE(character.progress.contains("a792"));
}

TEST(Reopened, BringsBackAllThatOneClickHasSkippedOfADungeon) {
    for (const auto& [done, clicked] :
        {std::pair("", "enter"), {"", "o1"}, {"enter", "again"}, {"enter", "o3"}}) {
        GuideCharacterRecord character{.settings = orcWarrior};
        if (*done) character.progress = {{done, "done"}};
        const auto before = character.progress;
        const auto together =
            guide.rules.find_skipped_with(guide, as_follower(character, nullptr, guide), clicked);
        skip_steps(character, find_steps(guide, together.steps));
        for (const auto& [step, status] : StepStatuses(character.progress)) {
            auto copy = character;
            if (status != "skipped") continue;
            reopen(copy, step);
            EXPECT_EQ(copy.progress, before) << clicked << ", then " << step;
        }
    }
}

}  // namespace
}  // namespace tallowick
