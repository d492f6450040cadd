/*
 * Puts the same characters through the route rules in C++ and through the companion's Lua code,
 * and compares the two results as text. tell_routes() writes the C++ side, and play_routes()
 * writes the guide's Lua files to a temporary folder, runs a script on them and returns what it
 * prints. Most characters are random but come from fixed seeds, so a failure can be repeated. The
 * last test holds both sides against a file of expected results. Scripts and data have relative
 * paths, so the tests must run from the project's root folder.
 */
#include <gtest/gtest.h>

#include <cstdlib>
#include <random>

#include "catch_up.h"
#include "guide_lua.h"
#include "left_out.h"
#include "normalize_dataset.h"
#include "official_guide.h"
#include "quest_log.h"
#include "route.h"
#include "sample_steps.h"
#include "step_progress.h"
#include "write_file.h"

namespace tallowick {
namespace {

// Steps with every kind of rule, including those that the official guide does not use at the moment.
std::vector<GuideStep> odd_steps() {
    // "odd1" and "odd2" each want to come after the other, so both sides have to resolve the
    // circle in the same way. The rule about "odd3" in "odd1" is for arms only, and
    // sample_characters() sets "prot". The text of "odd5" has a tab, a backslash and a line break,
    // which must survive being written as Lua. Its objectives name quest 8, which is not among its
    // own quest ids.
    return {
        sample_step(
            "odd1", "'orderAfter':[{'stepId':'odd3','audience':{'specs':['arms']}},{'stepId':'odd2'}]"),
        sample_step("odd2", "'orderAfter':[{'stepId':'odd1'}],'completionFrom':['odd1','odd3']"),
        sample_step(
            "odd3", "'audience':{'anyOf':[{'legs':['mulgore']},{'excludeClasses':['mage','druid']}]}"),
        sample_step(
            "odd4", "'orderBefore':'odd2','questTracking':{'variants':[{'quests':[[788,'Cutting Teeth']]}]}"),
        sample_step("odd5",
            "'text':'Tab\\tand \\\\ \\n line','category':'objectives','questIds':[5,6,7],'questObjectives':["
            "{'quest':'A','questId':5,'action':'progress'},{'quest':'B','questId':8,'action':'start',"
            "'audience':{'races':['orc']}}]"),
    };
}

// One character for each standard route. Each has statuses for some of the steps.
GuidePersistedState sample_characters(const std::vector<GuideStep>& steps) {
    // The fixed seed ties the statuses to the order of the draws: an added step or route shifts
    // those of the steps after it.
    std::mt19937 random(3);
    GuidePersistedState state;
    for (const auto& settings : standard_routes()) {
        auto& character = state.characters.emplace_back();
        // The character is already in the list, so names begin at 101. With three digits each,
        // they sort as text in the same order as in the list.
        character.name = std::to_string(100 + state.characters.size());
        character.settings = settings;
        character.settings->spec = "prot";
        for (const auto& step : steps) {
            // The empty entry means no mark, so about a quarter of the steps stay open.
            constexpr std::string_view statuses[] = {"done", "skipped", "deferred", ""};
            const auto status = statuses[random() % 4];
            if (!status.empty()) character.progress[step.id] = status;
        }
    }
    return state;
}

// Writes one line for each character: its name, then for each step of its route a bar, the id, the
// status, the quests and a hyphen if the step is left out. Step "a" of character 101, done, with
// quest 12 and left out, gives "101|a done 12-". The script has to print exactly this form, spaces
// included.
std::string tell_routes(const GuidePersistedState& state, const GuideDataset& dataset) {
    std::string told;
    // A live record without content: no level, quests or zone are known, so what is left out
    // follows from route, settings and marks.
    const GuideCompanionLive seen;
    for (const auto& character : state.characters) {
        told += character.name;
        const auto route = build_character_route(character.settings, dataset.steps);
        // The settings are dereferenced only if there is a route.
        const auto leftOut = route.empty()
                                 ? std::vector<std::string>()
                                 : LeftOut(route, *character.settings, character.progress, &seen).steps();
        for (const auto* step : route) {
            std::vector<std::string> quests;
            for (const auto id : collect_step_quest_ids(*step, *character.settings))
                quests.push_back(std::to_string(id));
            // Uses the effective status, which can differ from the stored one, for example through
            // `completionFrom`.
            told += "|" + step->id + " " + std::string(effective_step_status(character.progress, *step)) +
                    " " + join(quests, ",") + (is_among(leftOut, step->id) ? "-" : "");
        }
        told += "\n";
    }
    return told;
}

// The companion's results for the files that it gets, in the form of tell_routes(). With players, see
// companion_routes.lua.
std::string play_routes(const GuidePersistedState& state, const GuideDataset& dataset,
    const std::string& players = "", const std::string& deed = "") {
    // Has to outlive the command and the reading of its output, as the files are gone with it.
    const TemporaryFolder folder;
    // Without players the path is empty, and the shell drops it from the command. A deed without
    // players would therefore slip into the place of the path, so pass a deed only together with
    // players.
    const auto playersPath = players.empty() ? "" : (folder.path() / "players.lua").native();
    if (!players.empty()) write_file(playersPath, players);
    const auto data = write_guide_data_lua({.packId = "odd", .dataset = dataset});
    write_file(folder.path() / "TallowickGuideData.lua", data);
    write_file(folder.path() / "TallowickGuideSync.lua", write_guide_sync_lua(state, ""));
    const auto told = folder.path() / "told";
    const auto command = "lua5.1 tests/guide/companion_routes.lua " + folder.path().native() + " " +
                         playersPath + " " + deed + " >" + told.native();
    // A failed run returns a text instead of throwing, so it shows up as the difference in the
    // caller's comparison.
    return std::system(command.c_str()) == 0 ? read_file(told).value() : "the companion failed";
}

TEST(CompanionRoutes, AreThoseOfTheDesktop) {
    const TemporaryFolder folder;
    auto dataset = load_builtin_guide_dataset(folder.path()).dataset;
    const auto odd = odd_steps();
    // The odd steps go in before the steps are normalized, so that they are treated like those of
    // the guide.
    dataset.steps.insert(dataset.steps.end(), odd.begin(), odd.end());
    dataset = normalize_dataset_steps(std::move(dataset));
    const auto state = sample_characters(dataset.steps);
    const auto there = play_routes(state, dataset), here = tell_routes(state, dataset);
    const auto theirs = split(there, '\n'), ours = split(here, '\n');
    // Also stops the test if the script failed, whose one-line message would otherwise be compared
    // with a route.
    ASSERT_EQ(theirs.size(), 59);
    for (std::size_t i = 0; i != theirs.size(); ++i) {
        const auto steps = split(theirs[i], '|'), expected = split(ours[i], '|');
        // The lengths must agree before the steps are compared by index. After that the first
        // difference ends the test, since one misplaced step shifts the ones behind it.
        ASSERT_EQ(steps.size(), expected.size()) << write_json(state.characters[i].settings);
        for (std::size_t step = 0; step != steps.size(); ++step) ASSERT_EQ(steps[step], expected[step]);
    }
}

// Whether a step is a part of a quest that is done in several zones.
bool is_part(const GuideStep* step) {
    return std::ranges::any_of(each(step->questObjectives), [](auto& it) { return it.proof.has_value(); });
}

// A part of a quest only brings things for it.
void finish_work(const GuideStep& step, GuideActiveQuestLive& quest) {
    for (const auto& objective : each(step.questObjectives)) {
        // An action "partial" leaves the quest as it is, and any other action completes it. With
        // |= a later partial objective cannot open the quest again.
        quest.complete |= objective.action != "partial";
        for (const auto& proof : each(objective.proof))
            quest.items[std::to_string(proof.item.value_or(0))] = proof.count.value_or(0);
    }
}

// Puts a character at a place on its route, up to four levels below the steps there. One of the earlier
// quests in `orderly` is still in the log, and the same number was never taken. Some open steps are postponed
// or skipped, most of all parts of quests.
void bring_to(std::size_t front, const GuideRoute& route, unsigned orderly, std::mt19937& random,
    GuideCharacterRecord& character) {
    auto& live = character.live.emplace();
    // One fate for each quest, kept for all its steps: 0 was never taken, 1 was accepted and got
    // no further, and anything higher is done as far as the front. With `orderly` at 3 each of
    // these is one case in three.
    std::map<std::uint32_t, std::uint32_t> fates;
    std::map<std::uint32_t, GuideActiveQuestLive> log;
    for (std::size_t place = 0; place != route.size(); ++place) {
        const auto& step = *route[place];
        const bool isWork = step.category == "objectives";
        bool isDone = place < front;
        for (const auto id : collect_step_quest_ids(step, *character.settings)) {
            // The number is drawn even if the quest already has its fate, and try_emplace() then
            // ignores it. Drawing only for new quests would change the random characters that
            // follow.
            const auto fate = fates.try_emplace(id, random() % orderly).first->second;
            // Stands before the check of isDone on purpose: a quest in the log shows its
            // objectives even if the work lies beyond the front or was not done.
            if (isWork && log.contains(id)) log[id].objectivesText = "Deeds: 0/1";
            isDone &= fate != 0 && (fate != 1 || step.category == "accept");
            if (!isDone) continue;
            // Only a quest that was accepted gets into the log, and the work and turn-in steps
            // below rely on that order along the route.
            if (step.category == "accept") log[id] = {id};
            if (isWork && log.contains(id)) finish_work(step, log[id]);
            if (step.category != "turn-in") continue;
            log.erase(id);
            live.completedQuestIds.push_back(id);
        }
        if (isDone) character.progress[step.id] = "done";
    }
    for (const auto& [id, quest] : log) live.activeQuests.push_back(quest);
    // The ids were collected in the order of the route.
    std::ranges::sort(live.completedQuestIds);
    for (const auto* step : route) {
        // Steps that have a mark keep it. Of the others, one in three parts of quests and one in
        // thirty other steps gets a mark, also beyond the front.
        if (character.progress.contains(step->id) || random() % (is_part(step) ? 3 : 30) != 0) continue;
        character.progress[step->id] = random() % 2 == 0 ? "deferred" : "skipped";
    }
    // At least 5 before up to 4 are taken off, so the level cannot fall below 1. A target of 20
    // gives 16 to 20, and a target of 3 or none gives 1 to 5.
    live.level = std::max<std::uint32_t>(5, route[front]->targetLevel.value_or(5)) - random() % 5;
    // Goes back from the step before the front to the nearest one with a location. The test for 0
    // comes before the decrement takes effect, so `place` is a valid index in the body.
    for (auto place = front; !live.zone && place-- != 0;) {
        if (!each(route[place]->locations).empty()) live.zone = route[place]->locations->front().zone;
    }
}

// A random place on a route, or one shortly before a part of a quest.
std::size_t choose_front(const GuideRoute& route, bool isNearPart, std::mt19937& random) {
    // Gives 1 up to the last index, so at least one step lies behind the character. The route
    // needs two steps or more, or the remainder would be taken by 0.
    const auto place = 1 + random() % (route.size() - 1);
    const auto part = std::find_if(route.begin() + place, route.end(), is_part);
    return isNearPart && part != route.end() ? part - route.begin() - random() % 10 : place;
}

// Writes one entry of the Lua table that the caller opens and closes, with its comma. `live` must
// be set. Of the objectives' text only its presence is told, as one empty entry in `lines`.
std::string write_player(const GuideCharacterRecord& character) {
    const auto& live = *character.live;
    auto text = "[\"" + character.name + "\"]={level=" + std::to_string(live.level) + ",zone=\"" +
                live.zone.value_or("") + "\",completed={";
    for (const auto id : live.completedQuestIds) text += "[" + std::to_string(id) + "]=true,";
    text += "},active={";
    for (const auto& quest : live.activeQuests) {
        text += "[" + std::to_string(quest.questId) + "]={complete=" + (quest.complete ? "true" : "false") +
                ",lines={" + (quest.objectivesText ? "{}" : "") + "},items={";
        for (const auto& [item, count] : quest.items)
            text += "[\"" + item + "\"]=" + std::to_string(count) + ",";
        text += "}},";
    }
    return text + "}},\n";
}

// Below this level, the game skips easy steps earlier than the page.
constexpr std::uint32_t levelOfBoth = 12;

// A character that was played without the guide. It is not too low for the quests that it has done.
void play_alone(const GuideRoute& route, std::mt19937& random, GuideCharacterRecord& character) {
    bring_to(choose_front(route, false, random), route, 3, random, character);
    auto& live = *character.live;
    // Has to run before the marks are cleared below, as they tell which steps were done. The level
    // rises to the highest target among them.
    for (const auto* step : route) {
        const bool isDone = status_in(character.progress, step->id) == "done";
        if (isDone) live.level = std::max(live.level, step->targetLevel.value_or(1));
    }
    // Adds 0 to 5 levels and keeps the result between 12 and 60, so that both sides skip easy
    // steps by the same rule.
    live.level = std::clamp<std::uint32_t>(live.level + random() % 6, levelOfBoth, 60);
    const auto& places = each(route[random() % route.size()]->locations);
    // In two cases out of three the character stands at some random step's place, which need not
    // fit its quests.
    if (random() % 3 != 0 && !places.empty()) live.zone = places[0].zone;
    // Without the guide nothing was marked. What was done shows only in the completed quests and
    // the log, from which both sides must find the beginning.
    character.progress.clear();
}

// A character that has reached its level without any quest of the guide.
void only_fight(std::uint32_t level, const GuideRoute& route, GuideCharacterRecord& character) {
    auto& live = character.live.emplace();
    live.level = level;
    for (const auto* step : route) {
        // The first step that is at most four levels below the character gives the zone. At level
        // 20 that is the first one with a target of 16 or more, and a step without a target counts
        // as 1.
        const bool isSuited = step->targetLevel.value_or(1) + 4 >= level && !each(step->locations).empty();
        if (isSuited && !live.zone) live.zone = step->locations->front().zone;
    }
}

TEST(CompanionRoutes, BeginWhereThePageBegins) {
    const TemporaryFolder folder;
    const auto dataset = normalize_dataset_steps(load_builtin_guide_dataset(folder.path()).dataset);
    std::mt19937 random(7);
    GuidePersistedState state;
    std::string players = "return {\n", here;
    // Takes the character by value. `state` and `players` get it before its progress is concluded,
    // so the companion has to reach the same conclusions by itself, and the caller can pass
    // `other` again unchanged.
    const auto begin = [&](GuideCharacterRecord character, const GuideRoute& route) {
        character.name = std::to_string(1001 + state.characters.size());
        state.characters.push_back(character);
        players += write_player(character);
        sync_progress_from_quest_log(character, *character.live, dataset, true);
        // Must follow the sync, because it decides by the progress that was just filled in.
        const LeftOut leftOut(route, *character.settings, character.progress, &*character.live);
        here += character.name;
        for (std::size_t place = 0; place != route.size(); ++place) {
            if (leftOut.is_open(place)) here += "|" + route[place]->id;
        }
        here += "\n";
    };
    std::uint32_t level = levelOfBoth;
    for (const auto& settings : standard_routes()) {
        const auto route = build_character_route(settings, dataset.steps);
        // `other` is copied while `one` holds only its settings, so nothing of play_alone() gets
        // into it.
        GuideCharacterRecord one{.settings = settings}, other = one;
        play_alone(route, random, one);
        // The level goes up by one with each route, from 12 to at most 60, so that the routes are
        // tried at different levels.
        only_fight(std::min(level++, 60u), route, other);
        begin(one, route);
        begin(other, route);
        other.live->zone.reset();  // a place where the guide has no work
        begin(other, route);
    }
    // The bracket closes the table that `players` has opened.
    const auto there = play_routes(state, dataset, players + "}", "begin");
    const auto theirs = split(there, '\n'), ours = split(here, '\n');
    ASSERT_EQ(theirs.size(), ours.size()) << there.substr(0, 500);
    // Does not stop at the first difference, so that one run names each character that begins
    // elsewhere.
    for (std::size_t i = 0; i != ours.size(); ++i) EXPECT_EQ(theirs[i], ours[i]);
}

// routes.json contains the expected results for every part of Tallowick that has these rules.
struct ExpectedRoute {
    GuideRouteSettings settings;
    StepStatuses progress;
    std::vector<std::string> route;
};
// Names the members that are read from the JSON. C++ cannot list them by itself, so a new member
// of the struct needs an entry here too.
constexpr auto describe(Type<ExpectedRoute>) {
    return record(
        field<&ExpectedRoute::settings>, field<&ExpectedRoute::progress>, field<&ExpectedRoute::route>);
}

struct ExpectedRoutes {
    std::vector<GuideStep> steps;
    std::vector<ExpectedRoute> characters;
};
constexpr auto describe(Type<ExpectedRoutes>) {
    return record(field<&ExpectedRoutes::steps>, field<&ExpectedRoutes::characters>);
}

TEST(CompanionRoutes, AreThoseThatTheRulesAskFor) {
    const auto expected = read_json<ExpectedRoutes>(read_file("tests/guide/routes.json").value());
    GuideDataset dataset{.id = std::string(officialGuide)};
    // The steps are used as they stand in the file, without being normalized first as in the other
    // tests.
    dataset.steps = expected.steps;
    GuidePersistedState state;
    std::string told;
    for (const auto& one : expected.characters) {
        auto& character = state.characters.emplace_back();
        character.name = std::to_string(state.characters.size());
        character.settings = one.settings;
        character.progress = one.progress;
        told += character.name;
        // An expected entry holds the id and the status, such as "a done". The space added here is
        // the one that tell_routes() puts before the quests, so an entry matches a step that has
        // no quests and is not left out.
        for (const auto& step : one.route) told += "|" + step + " ";
        told += "\n";
    }
    EXPECT_EQ(tell_routes(state, dataset), told);
    // Comparing both sides with the file, and not just with each other, also finds a mistake that
    // they share.
    EXPECT_EQ(play_routes(state, dataset), told);
}

}  // namespace
}  // namespace tallowick
