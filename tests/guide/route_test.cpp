/*
 * Checks how a guide's steps are chosen and ordered for one character. Small tables cover complete
 * settings, spec keys and audiences. The order is checked in three ways: short rules with the
 * expected letters written out, random guides compared with PlainRoute, which moves steps about in
 * a list, and stored routes with the status of each step. Routes hold pointers to steps, so the
 * steps have to outlive them.
 */
#include "route.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

#include "guided.h"
#include "playable.h"
#include "sample_steps.h"
#include "step_progress.h"
#include "write_file.h"

namespace tallowick {
namespace {

const GuideRouteSettings taurenDruid{"tauren", "druid", "tauren", ""};

std::string order_of(const GuideRoute& route) {
    std::string order;
    for (const auto* step : route) order += step->id;
    return order;
}

TEST(GuideRoute, NeedsSettingsThatChooseOne) {
    // The third setting is judged together with the first two: "anywhere" completes a skyborne
    // mage but not a skyborne hunter, who passes with "teldrassil". Blanks alone count as missing.
    const std::pair<GuideRouteSettings, bool> cases[] = {
        {orcWarrior, true},
        {{"orc", "druid", "durotar"}, false},
        {{"", "warrior", "durotar"}, false},
        {{"tauren", "druid", "elwynn"}, false},
        {{"human", "warrior", "anywhere"}, true},
        {{"human", "warrior", "  "}, false},
        {{"skyborne", "mage", "anywhere"}, true},
        {{"skyborne", "hunter", "teldrassil"}, true},
        {{"skyborne", "hunter", "anywhere"}, false},
    };
    for (const auto& [settings, complete] : cases)
        EXPECT_EQ(route_settings_complete(settings), complete) << write_json(settings);
    EXPECT_FALSE(route_settings_complete(std::nullopt));
}

TEST(GuideRoute, KnowsTheSpecsOfEachClass) {
    // An unknown spec falls back to a default of the class, as "fury" does to "arms", and is not
    // valid. An empty one is valid, even where it normalizes to something else, as for the druid.
    const std::tuple<std::string_view, std::string_view, std::string_view, bool> cases[] = {
        {"warrior", "fury", "arms", false},
        {"warrior", "prot", "prot", true},
        {"paladin", "Prot", "ret", false},
        {"druid", "", "feral", true},
        {"monk", "", "", true},
        {"monk", "any", "", false},
    };
    for (const auto& [playedClass, spec, normalized, valid] : cases) {
        EXPECT_EQ(normalize_spec_key(playedClass, spec), normalized) << playedClass;
        EXPECT_EQ(spec_valid_for_class(playedClass, spec), valid) << playedClass;
    }
}

TEST(GuideRoute, HoldsWhatAnAudienceIncludes) {
    // An empty list of classes admits nobody, while an empty list of exclusions shuts nobody out.
    // Where `anyOf` is present it decides alone: the last case holds the tauren druid through the
    // nested entry, although `races` beside it says orc.
    const std::tuple<std::string_view, bool, bool> cases[] = {
        {"{}", true, true},
        {R"({"specs":["arms"]})", true, false},
        {R"({"legs":["mulgore"]})", false, true},
        {R"({"starts":["mulgore"]})", false, false},
        {R"({"excludeClasses":["druid"]})", true, false},
        {R"({"excludeClasses":[]})", true, true},
        {R"({"classes":[]})", false, false},
        {R"({"anyOf":[],"races":["orc"]})", false, false},
        {R"({"anyOf":[{"races":["elf"]},{"anyOf":[{"classes":["druid"]}]}],"races":["orc"]})", false, true},
    };
    for (const auto& [json, warrior, druid] : cases) {
        const auto audience = read_json<GuideAudience>(json);
        EXPECT_EQ(audience_matches(audience, orcWarrior), warrior) << json;
        EXPECT_EQ(audience_matches(audience, taurenDruid), druid) << json;
    }
}

TEST(GuideRoute, FollowsTheOrderRules) {
    const auto order = [](std::vector<std::string> rules) {
        std::vector<GuideStep> steps;
        for (const auto& rule : rules) steps.push_back(sample_step(std::string(1, 'A' + steps.size()), rule));
        const auto guide = guide_with(steps);
        return order_of(find_route(guide, orcWarrior));
    };
    const auto after = [](const std::string& id) { return "'orderAfter':[{'stepId':'" + id + "'}]"; };
    EXPECT_EQ(order({"", "'audience':{'classes':['mage']}", ""}), "AC");
    EXPECT_EQ(order({after("B"), after("C"), "", ""}), "CBAD");
    EXPECT_EQ(order({after("B"), after("A"), ""}), "BAC") << "a circle ends";
    EXPECT_EQ(order({after("A"), "", ""}), "BCA") << "a step behind itself goes to the end";
    EXPECT_EQ(order({after("X"), "", "'orderBefore':'C'"}), "ABC");
    // The first anchor whose audience fits is used. The troll entry does not fit the orc, so A
    // goes behind C, giving BCAD, and then D goes before B.
    EXPECT_EQ(
        order({"'orderAfter':[{'stepId':'B','audience':{'races':['troll']}},{'stepId':'C'},{'stepId':'B'}]",
            "",
            "",
            "'orderBefore':'B'"}),
        "DBCA");
}

// The rules as one would tell them: steps are taken out of a list and put back elsewhere.
class PlainRoute {
public:
    explicit PlainRoute(const std::vector<GuideStep>& steps) {
        for (const auto& step : steps) route_.push_back(&step);
        for (const auto& step : steps) place(step);
        // Moves change route_, so the loop runs over a copy. A step that names itself is left out
        // here, since move would send it to the end.
        const auto order = route_;
        for (const auto* step : order) {
            if (step->orderBefore && *step->orderBefore != step->id) move(*step, *step->orderBefore, 0);
        }
    }
    std::string order() const { return order_of(route_); }

private:
    GuideRoute::iterator find(const std::string& id) { return std::ranges::find(route_, id, &GuideStep::id); }

    // Places the anchor first, so that chains come out right. Noting the id before the recursion
    // ends a circle: with A behind B and B behind A, the inner call for A returns at once, B goes
    // behind A, then A behind B. Reading one anchor is enough, as the random steps have no more.
    void place(const GuideStep& step) {
        if (!step.orderAfter || is_among(placed_, step.id)) return;
        placed_.push_back(step.id);
        const auto anchor = step.orderAfter->front().stepId;
        if (const auto found = find(anchor); found != route_.end()) place(**found);
        move(step, anchor, 1);
    }

    // Erasing shifts the list, so the anchor is looked up again. If it is gone, the step was its
    // own anchor and goes to the end. A distance of 1 inserts behind the anchor, 0 before it; an
    // unknown anchor changes nothing.
    void move(const GuideStep& step, const std::string& anchor, int distance) {
        if (find(anchor) == route_.end()) return;
        route_.erase(find(step.id));
        const auto place = find(anchor);
        route_.insert(place == route_.end() ? place : place + distance, &step);
    }

    GuideRoute route_;
    std::vector<std::string> placed_;
};

TEST(GuideRoute, IsTheSameAsWhenListsAreMovedByHand) {
    std::mt19937 random(7);
    for (int round = 0; round != 60; ++round) {
        std::vector<GuideStep> steps;
        for (int group = 0; group != 50; ++group) {
            const std::size_t count = 2 + random() % 8;
            const auto name = [&](std::size_t i) { return std::to_string(group) + char('A' + i); };
            // The index may be one past the last step, so some rules name a step that does not
            // exist; others name the step itself.
            const auto any = [&] { return name(random() % (count + 1)); };
            for (std::size_t i = 0; i != count; ++i) {
                auto step = sample_step(name(i));
                if (random() % 2 == 0) step.orderAfter = {{std::nullopt, any()}};
                if (random() % 3 == 0) step.orderBefore = any();
                steps.push_back(std::move(step));
            }
        }
        const auto guide = guide_with(steps);
        ASSERT_EQ(order_of(find_route(guide, orcWarrior)), PlainRoute(steps).order()) << write_json(steps);
    }
}

struct ExpectedRoute {
    GuideRouteSettings settings;
    StepStatuses progress;
    std::vector<std::string> route;
};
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

// The file has steps with every kind of rule.
TEST(GuideRoute, IsTheOneThatTheRulesAskFor) {
    const auto expected = read_json<ExpectedRoutes>(read_file("tests/guide/routes.json").value());
    const auto guide = guide_with(expected.steps);
    for (const auto& one : expected.characters) {
        std::vector<std::string> route;
        // A step without a status gives its id and a trailing space, and the stored routes have to
        // be written the same way.
        for (const auto* step : find_route(guide, one.settings))
            route.push_back(step->id + " " + std::string(effective_step_status(one.progress, *step)));
        EXPECT_EQ(route, one.route) << write_json(one.settings);
    }
}
}  // namespace
}  // namespace tallowick
