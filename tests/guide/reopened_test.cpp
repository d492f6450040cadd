#include "reopened.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "left_out.h"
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

const GuideStep& step_of(std::string_view id) { return *std::ranges::find(steps, id, &GuideStep::id); }

// The steps that come back, in the route's order.
std::string reopen(const StepStatuses& progress, std::string_view id, const std::set<std::string>& byPlayer) {
    GuideCharacterRecord character{.settings = {{"orc", "warrior", "durotar", "arms"}},
        .progress = progress,
        .markTimes = MarkTimes{50, {}}};
    for (const auto& step : byPlayer) character.markTimes->steps[step] = 1000;
    reopen_steps(character, find_reopened_with({&step_of(id)}, steps, character));
    std::string returned;
    for (const auto& step : steps) returned += character.keptOpen.contains(step.id) ? step.id + " " : "";
    return returned;
}

TEST(Reopened, BringsBackWhatTheGuideHasSkippedOfAQuest) {
    const struct {
        StepStatuses progress;
        std::string_view step, returned;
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
        EXPECT_EQ(reopen(progress, step, byPlayer), returned) << write_json(progress);
}

// "Do this step now" marks all steps before it as done, also those of quests that the character never had.
TEST(Reopened, BelievesTheGameWhichQuestsAreDone) {
    GuideCharacterRecord character{.settings = {{"orc", "warrior", "durotar", "arms"}},
        .progress = {{"a792", "skipped"}, {"t792", "done"}, {"a794", "skipped"}},
        .live = GuideCompanionLive{.level = 5}};
    reopen_steps(character, find_reopened_with({&step_of("a794")}, steps, character));
    EXPECT_FALSE(character.progress.contains("a792"));
}

TEST(Reopened, BringsBackAllThatOneClickHasSkippedOfADungeon) {
    for (const auto& [done, clicked] :
        {std::pair("", "enter"), {"", "o1"}, {"enter", "again"}, {"enter", "o3"}}) {
        GuideCharacterRecord character{.settings = {{"orc", "warrior", "durotar", "arms"}}};
        if (*done) character.progress = {{done, "done"}};
        const auto before = character.progress;
        skip_steps(character, find_skipped_with(step_of(clicked), steps, character));
        for (const auto& [step, status] : StepStatuses(character.progress)) {
            auto copy = character;
            if (status != "skipped") continue;
            reopen_steps(copy, find_reopened_with({&step_of(step)}, steps, copy));
            EXPECT_EQ(copy.progress, before) << clicked << ", then " << step;
        }
    }
}

}  // namespace
}  // namespace tallowick
