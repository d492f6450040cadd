/*
 * Checks two stages that turn a stored guide into what a player sees. `adapt_to_game` fits a guide
 * to the game: its class plans, spell names, places and steps. `guide_for` then fits it to one
 * character: race, side, inn and nearby trainer. In both, the official guide may be rewritten
 * freely, while what a pack's author wrote is kept unless it is known to be a copy or to have the
 * places of another map. Each stage is tested on its own, with small sample steps or with the
 * built-in guide.
 */
#include "character_guide.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "client_guide.h"
#include "game_facts.h"
#include "leveling_packs.h"
#include "official_guide.h"
#include "route.h"
#include "sample_steps.h"
#include "text.h"
#include "write_file.h"

namespace tallowick {
namespace {

// The id is what makes a guide official. Without it, `guide_for` leaves hearthstone texts as they
// are and turns no unknown race away.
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
    // Comparing the whole JSON also shows that the variants and audiences themselves are gone and
    // that `questId` has become a list.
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
    // Step b sets the hearthstone to the Undercity, where c wants to go. Bound to Brill, which
    // step a names, the player is told to travel instead. "Unterstadt" is named by no step, so it
    // is no proof of a wrong inn and the text stays.
    const std::pair<std::string_view, std::string_view> cases[] = {
        {"Undercity", "Use your hearthstone."},
        {"Brill", "Make your way to The Undercity. Your hearthstone would take you to Brill."},
        {"Unterstadt", "Use your hearthstone."},  // the zone's name in German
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
    // The player is in Durotar with Frang, while the step sends them to Torm in Mulgore. At 15 the
    // training is not due yet. At 16 Frang, who is at hand, takes Torm's place, and at 18 the step
    // reads as written again.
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

// The texts of its steps are not changed, even if they seem to be about races, hearthstones and levels.
TEST(CharacterGuide, GivesAPackAsItsAuthorWroteIt) {
    ActiveGuide guide{.faction = "all"};
    guide.dataset.steps = {
        sample_step("a", "'text':'Use your hearthstone.','locations':[{'name':'A','zone':'A'}]"),
        sample_step("b", "'audience':{'races':['troll']}"),
        sample_step("c", "'text':'Set your hearthstone to Brill.'")};
    GuideCompanionLive live{.unknownRace = "Draenei", .bindLocation = "Brill"};
    // Bound to Brill and of an unknown race, this player would get a changed text or be turned
    // away by the official guide.
    const auto stranger = guide_for(guide, std::nullopt, &live);
    EXPECT_EQ(stranger.strangersRace, std::nullopt);
    ASSERT_EQ(stranger.steps.size(), 2);
    EXPECT_EQ(stranger.steps[0].text, "Use your hearthstone.");
    const GuideRouteSettings human{"human", "warrior", "elwynn", "arms"};
    EXPECT_EQ(guide_for(guide, human, nullptr).steps.size(), 2);
    guide.faction = "horde";  // even if its author did not say so
    EXPECT_EQ(guide_for(guide, human, nullptr).strangersSide, "alliance");
    // The step for trolls, which was held back before, so the same two remain. They are shown to a
    // human even though the guide is now for the Horde.
    guide.dataset.steps.erase(guide.dataset.steps.begin() + 1);
    guide.rules = {};  // they know the former steps
    EXPECT_EQ(guide_for(guide, human, nullptr).steps.size(), 2);
}

TEST(CharacterGuide, LeadsNobodyThroughTheOtherSide) {
    auto guide = official();
    guide.dataset.steps = {sample_step("a", "'audience':{'races':['orc','skyborne']}")};
    GuideCompanionLive live;
    live.raceKey = "skyborne";
    // Skyborne can be on either side, so the side that the game reports must decide, not the race.
    // The step names them, yet one in the Alliance gets no steps.
    for (const std::string side : {"horde", "alliance"}) {
        live.faction = side;
        const auto start = side == "horde" ? "tauren" : "elwynn";
        const auto own = guide_for(guide, {{"skyborne", "warrior", start}}, &live);
        EXPECT_EQ(own.steps.empty(), side == "alliance");
        // For the Horde the side may be unset, which counts as "horde" here. For the Alliance it
        // must be set, or the comparison fails.
        EXPECT_EQ(own.strangersSide.value_or("horde"), side);
    }
    // Replaces the whole state, so the race and side from the loop are gone.
    live = {.unknownRace = "Draenei"};
    EXPECT_EQ(guide_for(guide, std::nullopt, &live).strangersRace, "Draenei");
}

TEST(ClientGuide, HoldsWhatThereIsInTheGame) {
    const auto is_followed = [](const std::string& flavor, Game game) {
        // `madeFor` is set only if the guide does not suit the game, and then names the game it
        // was written for.
        return !adapt_to_game({.flavor = flavor}, game).madeFor;
    };
    const std::pair<Game, bool> games[] = {{Game::retail, false},
        {Game::mists, false},
        {Game::burning_crusade, true},
        {Game::era, true},
        {Game::forever, true}};
    for (const auto& [game, isFollowed] : games) EXPECT_EQ(is_followed("forever", game), isFollowed);
    // Case and spaces around the flavor do not matter.
    EXPECT_TRUE(is_followed(" Mists ", Game::mists));
    EXPECT_FALSE(is_followed("anniversary", Game::retail));
    EXPECT_EQ(adapt_to_game({.flavor = "retail"}, Game::era).madeFor, "Retail");
    for (const auto game : allGames) {
        // The guide passed in is empty, so these plans come from the game's own data.
        const auto plans = adapt_to_game({}, game).dataset.classGuides;
        EXPECT_EQ(plans.empty(), game == Game::retail || game == Game::mists) << "plans of another world";
        // Games whose expansion is above 1 keep the class plans but get them without talents.
        if (!plans.empty()) EXPECT_EQ(plans[0].specs[0].talents.empty(), facts_of(game).expansion > 1);
    }
}

// Packs that were made from the official guide have copies of its plans, and those of older programs have
// Classic Era's.
TEST(ClientGuide, HasThePlansOfTheGame) {
    // Takes the plans by value, so the pack can own them and the caller's copy stays as it was for
    // the next call. The spells are returned as a copy, too, because the adapted plans end with
    // this function.
    const auto spells_at_6 = [](std::vector<GuideClassPlan> plans, Game game) {
        const ActiveGuide pack{
            .packId = "mine", .flavor = "forever", .dataset = {.classGuides = std::move(plans)}};
        const auto adapted = adapt_to_game(pack, game).dataset.classGuides;
        return find_class_spec_plan(adapted, {.class_ = "paladin"})->training[2].train;
    };
    const auto isNew = [](const std::vector<std::string>& spells) {
        return std::ranges::count(spells, "Holy Strike (R1)") == 1;
    };
    for (const auto writtenFor : {Game::forever, Game::era}) {
        auto plans = load_bundled_class_guides(writtenFor);
        // One differing spell of this kind must not make the plans look like the author's own:
        // they are still replaced by those of the game.
        plans[3].specs[0].training[11].train.back() = "Redemption (R1)";  // as older programs had it
        EXPECT_TRUE(isNew(spells_at_6(plans, Game::forever)));
        EXPECT_FALSE(isNew(spells_at_6(plans, Game::era)));
        // This matches no known plan, so it counts as the author's work and stays.
        plans[3].specs[0].training[2].train = {"Dancing"};
        EXPECT_EQ(spells_at_6(plans, Game::forever), std::vector<std::string>{"Dancing"})
            << "the author's plan";
    }
    const TemporaryFolder folder;
    const auto official = load_builtin_guide_dataset(folder.path()).dataset;
    for (const auto game : {Game::forever, Game::era}) {
        std::set<std::string> words;
        for (const auto& step :
            adapt_to_game({.flavor = "forever", .dataset = official}, game).dataset.steps) {
            for (const auto& variant : each(step.textVariants)) {
                for (const auto spell : {"Bane of Agony", "Curse of Agony"}) {
                    if (contains(variant.text, spell)) words.insert(spell);
                }
            }
        }
        // An exact comparison: the game's own name for the spell must appear and the other game's
        // must not.
        EXPECT_EQ(words, std::set<std::string>{game == Game::forever ? "Bane of Agony" : "Curse of Agony"});
    }
}

TEST(ClientGuide, LeavesAPacksAuthorTheLastWord) {
    const TemporaryFolder folder;
    auto dataset = load_builtin_guide_dataset(folder.path()).dataset;
    // A reference into the dataset, so the change below is part of both packs in the loop.
    auto& changed = *std::ranges::find(dataset.steps, "s1-a788", &GuideStep::id);
    changed.text = "Take all quests of Gornek.";
    for (const std::string pack : {std::string("mine"), std::string(builtInPack)}) {
        const auto guide =
            adapt_to_game({.packId = pack, .flavor = "forever", .dataset = dataset}, Game::era);
        const auto& text = std::ranges::find(guide.dataset.steps, changed.id, &GuideStep::id)->text;
        // The same changed text stays in the author's pack, but in the built-in one the game's
        // text takes its place.
        EXPECT_EQ(text == changed.text, pack == "mine") << text;
    }
}

// The official guide of an older program, and packs made from it, have the places of the older maps.
TEST(ClientGuide, LeadsToThePlacesOfTheGamesOwnMaps) {
    const TemporaryFolder folder;
    auto dataset = load_builtin_guide_dataset(folder.path()).dataset;
    // Reads the dataset anew with each call, so coordinates changed between calls count. The place
    // is returned as a copy, since the adapted steps end here.
    const auto place_in = [&](const char* step, const std::string& flavor, std::optional<Game> game) {
        const auto steps = adapt_to_game({.flavor = flavor, .dataset = dataset}, game).dataset.steps;
        return *std::ranges::find(steps, step, &GuideStep::id)->locations->at(0).coordinates;
    };
    using Place = std::vector<double>;
    const Place inForever{46.7, 63.4}, inOlderGames{47.5, 60.2}, own{50, 50};
    const auto baine = "s1-a746";
    // Whichever of the two known places the guide holds, the result must be the one for the game
    // being played, so a place that is already right must not be moved again.
    for (const auto& given : {inForever, inOlderGames}) {
        std::ranges::find(dataset.steps, baine, &GuideStep::id)->locations->at(0).coordinates = given;
        for (const std::string flavor : {"forever", "classic_era"}) {
            EXPECT_EQ(place_in(baine, flavor, Game::forever), inForever) << flavor;
            EXPECT_EQ(place_in(baine, flavor, Game::era), inOlderGames) << flavor;
            EXPECT_EQ(place_in(baine, flavor, Game::burning_crusade), inOlderGames) << flavor;
        }
    }
    // Matches neither known place, so it is taken for the author's choice.
    std::ranges::find(dataset.steps, baine, &GuideStep::id)->locations->at(0).coordinates = own;
    EXPECT_EQ(place_in(baine, "forever", Game::era), own) << "the author has moved it";
}

// Authors write down the places of their own game. If a pack names no game, it counts as one for WoW Forever,
// so nothing is known about its places in older games.
TEST(ClientGuide, LeadsToThePlacesOfPacksForOlderGames) {
    const GuideDataset dataset{.id = "mine",
        .steps = {sample_step("a",
            "'locations':[{'name':'Baine','zone':'Mulgore','coordinates':[47.5,60.2]},"
            "{'name':'Boars','zone':'Mulgore','area':[40,60,50,70]},"
            "{'name':'Gornek','zone':'Durotar','coordinates':[42.1,68.4]}]")}};
    struct {
        std::string flavor;
        Game game;
        bool isMoved;
    } cases[] = {{"classic_era", Game::forever, true},
        {"anniversary", Game::forever, true},
        {"forever", Game::forever, false},
        {"mists", Game::forever, false},
        {"classic_era", Game::burning_crusade, false},
        {"forever", Game::era, false}};
    using Places = std::vector<double>;
    for (const auto& [flavor, game, isMoved] : cases) {
        const auto guide = adapt_to_game({.flavor = flavor, .dataset = dataset}, game);
        const auto& places = *guide.dataset.steps[0].locations;
        EXPECT_EQ(places[0].coordinates, isMoved ? Places({46.7, 63.4}) : Places({47.5, 60.2})) << flavor;
        // The places fit x * 0.84 + 6.8 and y * 0.84 + 12.8, rounded to tenths: Baine's 47.5
        // becomes 46.7 and his 60.2 becomes 63.4. Both corners of an area move alike, so 40
        // becomes 40.4 and 50 becomes 48.8. Durotar's places stay the same.
        EXPECT_EQ(places[1].area, isMoved ? Places({40.4, 63.2, 48.8, 71.6}) : Places({40, 60, 50, 70}));
        EXPECT_EQ(places[2].coordinates, Places({42.1, 68.4}));
    }
}

// Everything that only exists in WoW Forever is left out: its quests, its dungeon, its people and its towns.
// No other step may mention them.
TEST(ClientGuide, SpeaksOfNothingThatOnlyForeverHas) {
    const TemporaryFolder folder;
    const auto official = load_builtin_guide_dataset(folder.path()).dataset;
    const auto steps_in = [&](Game game, const std::string& flavor) {
        return adapt_to_game({.flavor = flavor, .dataset = official}, game).dataset.steps;
    };
    std::set<std::string> added, old;
    // Quests numbered from 70000 count as added. One without a number counts as old, which keeps
    // its name out of the search.
    for (const auto& step : official.steps) {
        for (const auto& objective : each(step.questObjectives))
            (objective.questId.value_or(0) >= 70'000 ? added : old).insert(objective.quest);
    }
    // A name that an old quest shares may well appear in the older game. This must come before the
    // three words below are inserted, so that none of them can be removed.
    for (const auto& name : old) added.erase(name);
    added.insert({"Skyborne", "Zephras", "Skywatcher"});
    // Makes sure that the search at the end has something to look for.
    EXPECT_GT(added.size(), 50);
    EXPECT_EQ(steps_in(Game::forever, "forever").size(), official.steps.size());
    EXPECT_EQ(steps_in(Game::era, "classic_era").size(), official.steps.size())
        << "its seasons have new quests, too";
    const auto steps = steps_in(Game::era, "forever");
    // Leaving out too much would also pass the search for names, so more than half of the steps
    // must remain.
    EXPECT_GT(steps.size(), official.steps.size() / 2);
    for (const auto& step : steps) {
        for (const auto& name : added)
            EXPECT_FALSE(contains(step.text, name)) << step.id << ": " << step.text;
    }
}

}  // namespace
}  // namespace tallowick
