#include "character_guide.h"

#include <gtest/gtest.h>

#include "client_guide.h"
#include "sample_steps.h"

namespace tallowick {
namespace {

ActiveGuide official() { return {.dataset = {.id = std::string(officialGuide)}}; }

TEST(CharacterGuide, HoldsWhatIsForTheCharacter) {
    const GuideRouteSettings orc{"orc", "warrior", "durotar", "arms"};
    const std::string forTrolls = "'audience':{'races':['troll']}";
    auto guide = official();
    guide.dataset.steps = {sample_step("a", forTrolls),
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
    auto guide = official();
    guide.dataset.steps = {sample_step("a", "'text':'Set your hearthstone to Brill.'"),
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

TEST(CharacterGuide, NamesTheTrainerWhoIsThere) {
    auto guide = official();
    guide.dataset.steps = {
        sample_step("a",
            "'category':'train','text':'Train level 12 with Frang.','locations':[{'name':'Frang',"
            "'zone':'Durotar'}]"),
        sample_step("b",
            "'category':'train','text':'Train level 16 with "
            "Torm.','locations':[{'name':'Torm','zone':'Mulgore'}]")};
    const std::pair<std::uint32_t, std::string_view> cases[] = {{15, "Train level 16 with Torm."},
        {16, "Learn what Frang has for you."},
        {18, "Train level 16 with Torm."}};
    for (const auto& [level, text] : cases) {
        GuideCompanionLive live;
        live.level = level;
        live.zone = "Durotar";
        EXPECT_EQ(guide_for(guide, {{"orc", "warrior", "durotar"}}, &live).steps[1].text, text) << level;
    }
}

// Whatever its steps seem to say of races, hearthstones and levels.
TEST(CharacterGuide, GivesAPackAsItsAuthorWroteIt) {
    ActiveGuide guide{.faction = "all"};
    guide.dataset.steps = {
        sample_step("a", "'text':'Use your hearthstone.','locations':[{'name':'A','zone':'A'}]"),
        sample_step("b", "'audience':{'races':['troll']}"),
        sample_step("c", "'text':'Set your hearthstone to Brill.'")};
    GuideCompanionLive live{.unknownRace = "Draenei", .bindLocation = "Brill"};
    const auto stranger = guide_for(guide, std::nullopt, &live);
    EXPECT_EQ(stranger.strangersRace, std::nullopt);
    ASSERT_EQ(stranger.steps.size(), 2);
    EXPECT_EQ(stranger.steps[0].text, "Use your hearthstone.");
    const GuideRouteSettings human{"human", "warrior", "elwynn", "arms"};
    EXPECT_EQ(guide_for(guide, human, nullptr).steps.size(), 2);
    guide.faction = "horde";  // also where its author did not say it
    EXPECT_EQ(guide_for(guide, human, nullptr).strangersSide, "alliance");
    guide.dataset.steps.erase(guide.dataset.steps.begin() + 1);
    EXPECT_EQ(guide_for(guide, human, nullptr).steps.size(), 2);
}

TEST(CharacterGuide, LeadsNobodyThroughTheOtherSide) {
    auto guide = official();
    guide.dataset.steps = {sample_step("a", "'audience':{'races':['orc','skyborne']}")};
    GuideCompanionLive live;
    live.raceKey = "skyborne";
    for (const std::string side : {"horde", "alliance"}) {
        live.faction = side;
        const auto start = side == "horde" ? "tauren" : "elwynn";
        const auto own = guide_for(guide, {{"skyborne", "warrior", start}}, &live);
        EXPECT_EQ(own.steps.empty(), side == "alliance");
        EXPECT_EQ(own.strangersSide.value_or("horde"), side);
    }
    live = {.unknownRace = "Draenei"};
    EXPECT_EQ(guide_for(guide, std::nullopt, &live).strangersRace, "Draenei");
}

TEST(ClientGuide, HoldsWhatThereIsInTheGame) {
    const auto is_followed = [](const std::string& flavor, Game game) {
        return !adapt_to_game({.flavor = flavor}, game).madeFor;
    };
    const std::pair<Game, bool> games[] = {{Game::retail, false},
        {Game::mists, false},
        {Game::anniversary, true},
        {Game::era, true},
        {Game::forever, true}};
    for (const auto& [game, isFollowed] : games) EXPECT_EQ(is_followed("forever", game), isFollowed);
    EXPECT_TRUE(is_followed(" Mists ", Game::mists));
    EXPECT_FALSE(is_followed("anniversary", Game::retail));
    EXPECT_EQ(adapt_to_game({.flavor = "retail"}, Game::era).madeFor, "Retail");
    for (const auto game : allGames) {
        const auto plans = adapt_to_game({}, game).dataset.classGuides;
        EXPECT_EQ(plans.empty(), game == Game::retail || game == Game::mists) << "plans of another world";
        if (!plans.empty()) EXPECT_EQ(plans[0].specs[0].talents.empty(), game == Game::anniversary);
    }

    GuideDataset guide{.id = std::string(officialGuide)};
    guide.steps = {sample_step("new", "'category':'accept','questId':97279"),
        sample_step("both",
            "'category':'objectives','text':'Do Teeth and Weapons together.','questIds':[788,97279],"
            "'questObjectives':[{'quest':'Weapons','questId':97279,'action':'complete'}]"),
        sample_step("gate", "'path':'ruins','category':'travel'"),
        sample_step("inside", "'path':'ruins','category':'objectives','questId':90000"),
        sample_step(
            "way", "'category':'travel','locations':[{'name':'Skywatcher Plateau','zone':'Mulgore'}]"),
        sample_step("round",
            "'text':'One round for these quests: Teeth, Weapons and "
            "Claws.','questTracking':{'variants':[{'quests':"
            "[{'id':788,'name':'Teeth'},{'id':97279,'name':'Weapons'},{'id':789,'name':'Claws'}]}]}")};
    const auto steps_in = [&](Game game, const std::string& flavor) {
        return adapt_to_game({.flavor = flavor, .dataset = guide}, game).dataset.steps;
    };
    EXPECT_EQ(steps_in(Game::forever, "forever").size(), 6);
    const auto steps = steps_in(Game::era, "forever");
    ASSERT_EQ(steps.size(), 2);
    EXPECT_EQ(steps[0].questIds, (std::vector<std::uint32_t>{788}));
    EXPECT_EQ(steps[0].text, "Do Teeth.");
    EXPECT_EQ(steps[1].text, "One round for these quests: Teeth, Claws.");
    EXPECT_EQ(steps[1].questTracking->variants[0].quests.size(), 2);
    EXPECT_EQ(steps_in(Game::era, "classic_era").size(), 6) << "its seasons have new quests, too";
}

}  // namespace
}  // namespace tallowick
