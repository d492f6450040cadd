#include "known_steps.h"

#include <gtest/gtest.h>

#include "guided.h"
#include "sample_steps.h"
#include "text.h"

namespace tallowick {
namespace {

// Steps by their ids. A letter tells what is done with the quest whose number follows. Steps without a quest
// are travel steps.
GuideDataset guide_of(std::string_view names) {
    GuideDataset guide{.id = std::string(officialGuide)};
    for (const auto name : split_words(names)) {
        const auto quest = parse_whole<std::uint32_t>(name.substr(1));
        const std::string category = !quest ? "travel" : name.front() == 'a' ? "accept" : "turn-in";
        guide.steps.push_back(sample_step(std::string(name), "'category':'" + category + "'"));
        guide.steps.back().questId = quest;
    }
    return guide;
}

TEST(KnownSteps, LeaveEverybodyWhereTheyWereInANewerGuide) {
    const auto former = list_steps(guide_of("go a1 t1 ride a2 t2 fly a3 t3").steps, {});
    std::string manyNew;
    for (int quest = 100; quest != 150; ++quest) manyNew += "a" + std::to_string(quest) + " ";
    const struct {
        std::string done, guide, next;
        // The quests that the game knows of the character; none if it does not know the character.
        std::optional<std::vector<std::uint32_t>> told = {{1, 2, 3}};
    } cases[] = {
        {"", "new go a1 t1", "new go a1 t1 "},
        // The character has passed it.
        {"go a1 t1", "new go a1 t1 ride a2", "ride a2 "},
        // The character has not reached it yet.
        {"go a1 t1 ride a2 t2", "go a1 t1 ride a2 t2 new fly a3", "new fly a3 "},
        {"go a1 ride a2 t2", "go a1 t1 ride a2 t2 fly a3", "t1 fly a3 "},  // this one stays open
        {"go a1 t1 a2", "go a1 t1 ride a2 t2", "ride t2 "},        // this one stays open and has no quest
        {"go a1 t1 ride", "go a1 t1 a9 t9 ride a2", "a9 t9 a2 "},  // new quests are offered
        // Nobody can tell what this character has done of them.
        {"go a1 t1 ride", "go a1 t1 a9 t9 ride a2", "a2 ", std::nullopt},
        {"go ride fly", "go " + manyNew + "ride " + manyNew + "fly a9", "a9 ", std::nullopt},
        // The companion was removed after the first quest.
        {"go a1 t1 ride a2 t2", "go a8 a1 t1 ride a9 t9 a2 t2 a3", "a8 a3 ", {{1}}},
    };
    for (const auto& [done, names, expected, told] : cases) {
        GuideCharacterRecord character{.settings = {{"orc", "warrior", "durotar", "arms"}}};
        for (const auto name : split_words(done)) character.progress[std::string(name)] = "done";
        const auto guide = guide_of(names);
        ActiveGuide active{.dataset = guide};
        for (const auto& step : list_steps(guide.steps, former)) {
            if (step.isNew) active.newSteps.insert(step.id);
        }
        const auto seen = seen_as({.completedQuestIds = told.value_or(std::vector<std::uint32_t>())});
        pass_new_steps(character, told ? &seen : nullptr, active);
        std::string next;
        for (const auto& step : guide.steps)
            next += character.progress.contains(step.id) ? "" : step.id + " ";
        EXPECT_EQ(next, expected) << done << " in " << names;
    }
}

TEST(KnownSteps, AreOpenAgainForAQuestThatTheyDidNotHave) {
    const std::vector<GuideStep> steps{
        sample_step("a", "'category':'accept','questIds':[1,9],'targetLevel':32"),
        sample_step("o", "'category':'objectives','questId':9,'targetLevel':32"),
        sample_step("t", "'category':'turn-in','questIds':[1,9],'targetLevel':32"),
        sample_step("next", "'category':'accept','questId':2,'targetLevel':32")};
    const auto look = [&](std::uint32_t level, const std::vector<std::uint32_t>& completed) {
        GuideCharacterRecord character{.settings = {{"orc", "warrior", "durotar", "arms"}},
            .progress = {{"a", "done"}, {"t", "done"}, {"next", "done"}}};
        const auto seen = seen_as({.level = level, .completedQuestIds = completed});
        const ActiveGuide guide{
            .dataset = {.id = std::string(officialGuide), .steps = steps}, .newSteps = {"o"}};
        pass_new_steps(character, &seen, guide);
        std::string done;
        for (const auto& [step, status] : character.progress) done += step + " ";
        return done;
    };
    EXPECT_EQ(look(33, {1, 2}), "next ");
    EXPECT_EQ(look(33, {1, 2, 9}), "a next o t ");
    EXPECT_EQ(look(40, {1, 2}), "a next o t ") << "the character is too high for it";
}

}  // namespace
}  // namespace tallowick
