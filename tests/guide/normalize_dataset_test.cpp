/*
 * Checks how written guide steps are turned into data that the rules can use. The first tests
 * cover the text helpers, which take a quest's name, a quest number or a level out of text and
 * give nothing if there is no usable one. The others send whole lists of steps through the
 * normalization, where a step can also learn from its neighbours: a quest number found in one step
 * serves others that name the same quest, and levels carry over.
 */
#include "normalize_dataset.h"

#include <gtest/gtest.h>

#include "sample_steps.h"
#include "step_text.h"

namespace tallowick {
namespace {

TEST(StepText, NamesQuests) {
    const std::tuple<std::string_view, std::string_view, std::string> cases[] = {
        {"accept", "Accept Your Place In The World from Kaltunk.", "your place"},
        {"accept", "Run on and accept  Hana’zua’s   Knife (1/2) at the rock.", "hana'zua's knife"},
        {"turn-in", "Turn in Cutting Teeth... Then go north.", "cutting teeth"},
        {"turn-in", "Turn in The Hunt — the scroll to Gornek", "the hunt"},
        {"travel", "Accept your fate.", ""},
        {"accept", "Talk to Kaltunk.", ""},
        {"accept", "Accept . from him", ""},
    };
    // A missing key is compared as an empty text. The name is cut at words such as "in", "from" or
    // "at", even inside a title, so "Your Place In The World" becomes "your place". Only steps
    // that accept or turn in a quest give a key, which is why the travel step has none.
    for (const auto& [category, text, key] : cases)
        EXPECT_EQ(quest_key_from_step_text(category, text).value_or(""), key) << text;
    EXPECT_EQ(strip_parenthetical("the hunt (1/2)"), "the hunt");
    EXPECT_EQ(strip_parenthetical("the hunt (north)"), "the hunt (north)");
    EXPECT_EQ(strip_parenthetical("the hunt (1/2) ends"), "the hunt (1/2) ends");
}

TEST(StepText, HoldsNumbers) {
    EXPECT_EQ(quest_id_from_url("https://db/quest=788/cutting-teeth"), 788u);
    // Zero is no quest number, and 4294967296 is one more than 32 bits can hold. Such links must
    // give nothing instead of a wrapped or empty number.
    for (const auto* url : {"quest=000", "quest=x1", "quest=4294967296", "item=5", "quest="})
        EXPECT_EQ(quest_id_from_url(url), std::nullopt) << url;
    EXPECT_EQ(parse_level_after("reach level 12+ here", "reach level "), 12u);
    EXPECT_EQ(parse_level_after("reach level 61", "reach level "), std::nullopt);
}

std::vector<GuideStep> normalized(std::vector<GuideStep> steps) {
    GuideDataset dataset;
    dataset.steps = std::move(steps);
    return normalize_dataset_steps(std::move(dataset)).steps;
}

TEST(NormalizedDataset, FindsQuestsInLinksAndNames) {
    const auto steps = normalized({
        sample_step("a",
            "'category':'accept','text':'Accept One from "
            "Gornek.','locations':[{'name':'Gornek','zone':'Durotar',"
            "'purpose':'Pick "
            "up','sourceUrl':'quest=7'},{'name':'Frang','zone':'Durotar','sourceUrl':'quest=8'}]"),
        sample_step("b", "'category':'turn-in','text':'Turn in One (2/2) to Gornek.'"),
        sample_step("c",
            "'category':'accept','locations':[{'name':'A','zone':'Z','sourceUrl':'quest=3'},"
            "{'name':'B','zone':'Z','sourceUrl':'quest=4'}]"),
        sample_step("d",
            "'category':'objectives','questObjectives':[{'quest':'One','action':'complete'},"
            "{'quest':'Two','action':'progress','sourceUrl':'quest=9'},{'quest':'Two','action':'start'}]"),
        sample_step("e", "'category':'accept','text':'Accept Two from him.','questId':10"),
        sample_step("f", "'category':'turn-in','text':'Turn in Two to him.'"),
    });
    // Step "a" links quests 7 and 8, but its text names Gornek and his location says "Pick up", so
    // it gets 7 alone. Step "b" has no link and finds 7 by the name "One", without its "(2/2)".
    // Step "c" has no hint which link counts and keeps both.
    EXPECT_EQ(steps[0].questId, 7u);
    EXPECT_EQ(steps[1].questId, 7u);
    EXPECT_EQ(steps[2].questIds, (std::vector<std::uint32_t>{3, 4}));
    EXPECT_EQ(steps[3].questObjectives->at(0).questId, 7u);
    // "Two" is linked to quest 9 in this step and has the number 10 in step "e", so the name alone
    // cannot decide. Step "f" stays without a number for the same reason.
    EXPECT_EQ(steps[3].questObjectives->at(2).questId, std::nullopt) << "two quests have this name";
    EXPECT_EQ(steps[5].questId, std::nullopt);
}

TEST(NormalizedDataset, GivesEveryStepALevelAndMarksWhatMatters) {
    const auto steps = normalized({
        sample_step("a"),
        sample_step("b", "'text':'Train level 6 skills.','path':'dungeon-wc'"),
        sample_step("c", "'path':'dungeon-wc'"),
        sample_step("d", "'section':'The Barrens (Level 12–15)','text':'Learn the flight path.'"),
        sample_step("e", "'audience':{'races':['human']}"),
        sample_step("f", "'orderBefore':'d'"),
        sample_step("g", "'category':'accept','audience':{'races':['tauren'],'classes':['druid']}"),
        sample_step("h", "'locations':[{'name':'the forge','zone':'Durotar','essential':true}]"),
        sample_step("i",
            "'category':'travel','text':'Take the zeppelin to Durotar.',"
            "'locations':[{'name':'the tower','zone':'Tirisfal Glades','essential':true}]"),
    });
    std::vector<std::uint32_t> levels;
    std::string essential;
    for (const auto& step : steps) {
        // Reading the value throws if a step was left without a level, so this line also proves
        // that each one got a level.
        levels.push_back(step.targetLevel.value());
        if (step.essential == true) essential += step.id;
    }
    // Step "b" takes 6 from its text in spite of its path, "c" gets 20 from the same path and "d"
    // takes 12 from its section. Step "e" has no sign of its own and follows "d", while "f", which
    // belongs before "d", has 20 like "c".
    EXPECT_EQ(levels, (std::vector<std::uint32_t>{1, 6, 20, 12, 12, 20, 20, 20, 20}));
    // A flight path, a quest for one race and class, and an essential location each mark a step.
    // Step "i" has such a location too, but it only travels on from there.
    EXPECT_EQ(essential, "dgh");
}

}  // namespace
}  // namespace tallowick
