#include "character_guide.h"

#include <gtest/gtest.h>

#include "sample_steps.h"

namespace tallowick {
namespace {

TEST(CharacterGuide, HoldsWhatIsForTheCharacter) {
    const GuideRouteSettings orc{"orc", "warrior", "durotar", "arms"};
    const std::string forTrolls = "'audience':{'races':['troll']}";
    GuideDataset guide;
    guide.steps = {sample_step("a", forTrolls),
        sample_step("b",
            "'text':'Old','questId':7,'textVariants':[{'text':'No'," + forTrolls +
                "},{'text':'New'}],'locations':[{'name':'N','zone':'Z'," + forTrolls +
                "},{'name':'M','zone':'Z'}]")};
    const auto steps = guide_for(guide, orc, nullptr).steps;
    ASSERT_EQ(steps.size(), 1);
    EXPECT_EQ(write_json(steps[0]),
        R"({"id":"b","text":"New","section":"note","category":"note","secondaryCategories":[],"conditions":[],)"
        R"("noteLabel":"","questIds":[7],"locations":[{"name":"M","zone":"Z"}]})");
}

TEST(CharacterGuide, AsksForTheHearthstoneOnlyWhereItLeadsThere) {
    GuideDataset guide;
    guide.steps = {sample_step("a", "'text':'Set your hearthstone to Brill.'"),
        sample_step("b", "'text':'Set your hearthstone to the Undercity.'"),
        sample_step(
            "c", "'text':'Use your hearthstone.','locations':[{'name':'The Undercity','zone':'Undercity'}]")};
    const std::pair<std::string_view, std::string_view> cases[] = {
        {"Undercity", "Use your hearthstone."},
        {"Brill", "Make your way to The Undercity. Your hearthstone would take you to Brill."},
        {"Unterstadt", "Use your hearthstone."},  // in German
    };
    for (const auto& [bound, text] : cases) {
        GuideCompanionLive live;
        live.bindLocation = bound;
        EXPECT_EQ(guide_for(guide, {{"orc", "warrior", "durotar"}}, &live).steps[2].text, text) << bound;
    }
}

}  // namespace
}  // namespace tallowick
