/*
 * Feeds JSON shaped like the answers of Warcraft Logs to the reader of raid reports, and checks
 * which pulls stay, who the players are and which rankings belong to them. report() and rankings()
 * write the two answers and read() turns them into a RaidReport, which the tests then question
 * through choose_player, pulls_of and ranking_of. The rankings written here are for fight 1 only,
 * so parses are looked up on the first pull.
 */
#include "raid_report.h"

#include <gmock/gmock.h>

#include "failure_of.h"
#include "text.h"

namespace tallowick {
namespace {

using testing::ElementsAre;

// The text in more is pasted into the fight as raw JSON. Setting it replaces the default, so
// difficulty and size are then missing unless they are given again.
struct Fight {
    int encounter, seconds, players;
    std::string more = R"("difficulty": 3, "size": 40)";
};

// Fights are numbered from 1 by their place in the list, and players take the ids from 1 upwards.
// As a second fight, {9, 12, 3} gets id 2, an end of 12000 milliseconds and the players 1, 2 and
// 3.
std::string report(const std::vector<Fight>& fights) {
    std::vector<std::string> written;
    for (const auto& [encounter, seconds, players, more] : fights) {
        std::vector<std::string> ids;
        for (int id = 1; id <= players; ++id) ids.push_back(std::to_string(id));
        written.push_back(R"({"id": )" + std::to_string(written.size() + 1) + R"(, "encounterID": )" +
                          std::to_string(encounter) + R"(, "startTime": 0, "endTime": )" +
                          std::to_string(seconds * 1000) + ", " + more + R"(, "friendlyPlayers": [)" +
                          join(ids, ",") + "]}");
    }
    // Nulls, a missing server and an empty ability are there on purpose: the reader has to accept
    // them. Difficulty 5 has one size and difficulty 4 has two, which decides below whether a
    // ranking list names a size.
    return R"({"reportData": {"report": {
        "title": "Raid", "startTime": null,
        "zone": {"name": null, "difficulties": [{"id": 5, "sizes": [20]}, {"id": 4, "sizes": [10, 25]}]},
        "masterData": {"actors": [
            {"id": 3, "name": "zoe", "subType": "Mage", "server": "Sylvanas"},
            {"id": 1, "name": "Anna", "subType": "Druid", "server": null},
            {"id": 2, "name": "Bert", "subType": "Warlock"},
            {"id": 4, "name": "Wolf", "subType": "Pet"},
            {"id": 30, "name": "Away", "subType": "Mage"}], "abilities": [{"gameID": 5, "name": "Smite"}, {}]},
        "fights": [)" +
           join(written, ",") + "]}}}";
}

// The rankings of the first fight by damage and by healing.
std::string rankings(const std::string& byDamage, const std::string& byHealing) {
    // Takes roles without braces around them, and adds a null role that the reader has to pass
    // over.
    const auto list = [](const std::string& roles) {
        return R"({"data": [{"fightID": 1, "roles": {"tanks": null, )" + roles + "}}]}";
    };
    return R"({"reportData": {"report": {"endTime": 0, "dps": )" + list(byDamage) + R"(, "hps": )" +
           list(byHealing) + "}}}";
}

// The id 77 is not Bert's id in the report, which is 2, so the two are matched by name. Only this
// text knows his server.
const std::string bert = R"("dps": {"characters": [{"id": 77, "name": "Bert", "class": "Warlock",
    "spec": "Affliction", "rankPercent": 50.5, "server": {"name": "Old Blanchy", "region": "US"}}]})";

// An empty text for ranks stands for a report without rankings.
RaidReport read(const std::string& report, const std::string& ranks, Flavor flavor,
    const std::vector<WtfCharacter>& own = {}) {
    return read_raid_report({report}, ranks, flavor, own);
}

std::vector<int> kept(const std::vector<Fight>& fights) {
    std::vector<int> ids;
    for (const auto& pull : read(report(fights), "", Flavor::classic).pulls) ids.push_back(pull.id);
    return ids;
}

// Length alone does not decide: 9 seconds are dropped beside a pull of 300, but 3 seconds stay if
// there is nothing else, and so do 8 beside 12 with three players. Encounter 0 and completeRaid
// are dropped however long they last.
TEST(RaidReport, KeepsThePullsThatSaySomething) {
    EXPECT_THAT(kept({{9, 300, 20}, {9, 9, 20}, {0, 60, 20}}), ElementsAre(1));
    EXPECT_THAT(kept({{9, 12, 3}, {9, 8, 3}}), ElementsAre(1, 2));
    EXPECT_THAT(kept({{9, 3, 20}}), ElementsAre(1));
    EXPECT_THAT(kept({{9, 300, 20}, {99, 9000, 20, R"("completeRaid": true)"}}), ElementsAre(1));
    EXPECT_EQ(failure_of([] { kept({{0, 60, 20}}); }),
        "This report doesn't contain any boss pulls (only trash or short stub fights).");
    // A null report is still valid JSON, so it needs a sentence of its own.
    EXPECT_EQ(failure_of([] { read(R"({"reportData": {"report": null}})", "", Flavor::classic); }),
        "Report not found on Warcraft Logs (check the report code or whether it is marked private).");
}

TEST(RaidReport, IsAskedForAgainUntilItsKillsAreRanked) {
    EXPECT_EQ(lifetime_of_rankings({rankings(bert, bert)}), halfAnHour);
    // Renaming the key leaves both lists in place but without their data, as if nothing were
    // ranked yet.
    EXPECT_LT(lifetime_of_rankings({replace_all(rankings(bert, bert), "data", "nothing")}), halfAnHour);
    // Rankings that come with this message get no lifetime at all, even though they are complete.
    EXPECT_EQ(lifetime_of_rankings({rankings(bert, bert), "no database points remaining", true}), 0u);
}

// Both players are in both lists with different numbers. Anna has 7 by damage and 91 by healing,
// zoe 64 and 3, so a parse from the wrong list shows at once.
TEST(RaidReport, RanksHealersByHealing) {
    const auto ranked = [](int percentOfHealer, int percentOfMage) {
        const auto role = [](const char* name, const char* character, const char* spec, int percent) {
            return "\"" + std::string(name) + R"(": {"characters": [{"name": ")" + character +
                   R"(", "spec": ")" + spec + R"(", "rankPercent": )" + std::to_string(percent) + "}]}";
        };
        return role("healers", "Anna", "Restoration", percentOfHealer) + ", " +
               role("dps", "zoe", "Frost", percentOfMage);
    };
    const auto raid = read(report({{9, 300, 4}}), rankings(ranked(7, 64), ranked(91, 3)), Flavor::classic);
    EXPECT_EQ(raid.ranking_of(raid.pulls.front(), "Anna").rankPercent, 91);
    EXPECT_EQ(raid.ranking_of(raid.pulls.front(), "zoe").rankPercent, 64);
}

// The second pull has 23 players but size 25, so the list must follow the size of the raid and not
// the number of players.
TEST(RaidReport, EachPullBelongsInTheListOfItsOwnKind) {
    const auto raid = read(report({{9, 300, 20, R"("difficulty": 5, "size": 20)"},
                               {9, 300, 23, R"("difficulty": 4, "size": 25)"}}),
        rankings(bert, bert),
        Flavor::retail);
    const auto bert = choose_player(raid.players, "Bert", {});
    const auto pulls = pulls_of(bert, raid);
    EXPECT_EQ(pulls[0].list, (RankingList{"Warlock", "Affliction", false, 9, 5, {}}));  // there is one size
    // The rankings know nothing of the second fight, yet Bert's specialization is still expected
    // for it.
    EXPECT_EQ(pulls[1].list, (RankingList{"Warlock", "Affliction", false, 9, 4, 25}));
    EXPECT_EQ(ranking_page_query({*pulls[1].list, 2}),
        R"(characterRankings(className: "Warlock", specName: "Affliction", metric: dps, page: 2, difficulty: 4, size: 25))");
    // Anna is in the pull but not in the rankings, so there is no specialization to find a list
    // by.
    EXPECT_EQ(pulls_of(choose_player(raid.players, "Anna", {}), raid)[0].list, std::nullopt);
}

TEST(RaidReport, KnowsThePlayersAndWhoIsMeant) {
    const auto raid = read(report({{9, 300, 4}}), rankings(bert, bert), Flavor::classic, {{.name = "bert"}});
    std::vector<std::string> names;
    for (const auto& player : raid.players) names.push_back(player.name);
    // Wolf has one of the four ids but is a pet, and Away is in no pull, so neither is a player.
    EXPECT_THAT(names, ElementsAre("Anna", "Bert", "zoe"));
    ASSERT_EQ(raid.ownCharacters.size(), 1u);
    // The report names no server for Bert; the slug comes from "Old Blanchy" in the rankings.
    EXPECT_EQ(raid.ownCharacters.front().serverSlug, "old-blanchy");
    EXPECT_EQ(raid.ranking_of(raid.pulls.front(), "BERT").rankPercent, 50.5);

    // The cases show the order of choice: the whole name, ignoring case and outer blanks, then the
    // first own character in the raid, then a part of a name. So "n" means Anna only while no own
    // character is there.
    const auto choose = [&](const char* wanted, const std::vector<WtfCharacter>& own) {
        return choose_player(raid.players, wanted, own).name;
    };
    EXPECT_EQ(choose(" ZOE ", {}), "zoe");
    EXPECT_EQ(choose("n", {}), "Anna");
    EXPECT_EQ(choose("Nobody", {{.name = "Zoe"}}), "zoe");
    EXPECT_EQ(choose("n", {{.name = "Zoe"}}), "zoe");  // a part of a name is used last
    EXPECT_EQ(choose("", {{.name = "Zoe"}, {.name = "Anna"}}), "zoe");
    EXPECT_EQ(choose("", {}), "Bert");  // the only one in the rankings
}

// Two players are called Zoe, and only their realms tell them apart. The report writes "Area52"
// where the rankings write "Area 52", and both have to count as one realm.
TEST(RaidReport, TellsPlayersOfOneNameApart) {
    const std::vector<WtfCharacter> own = {
        {.name = "Bert", .realm = "Azjol-Nerub"}, {.name = "Zoe", .realm = "Kel'Thuzad"}};
    const auto raid = read(R"({"reportData": {"report": {
        "masterData": {"actors": [
            {"id": 1, "name": "Zoe", "subType": "Mage", "server": "Area52"},
            {"id": 2, "name": "Zoe", "subType": "Priest", "server": "Kel'Thuzad"},
            {"id": 3, "name": "Bert", "subType": "Rogue", "server": "Area52"}]},
        "fights": [{"id": 1, "encounterID": 9, "startTime": 0, "endTime": 90000}]}}})",
        rankings(R"("dps": {"characters": [
            {"id": 71, "name": "Zoe", "class": "Mage", "spec": "Frost", "rankPercent": 90,
             "server": {"name": "Area 52", "region": "US"}},
            {"id": 72, "name": "Zoe", "class": "Priest", "spec": "Shadow", "rankPercent": 20,
             "server": {"name": "Kel'Thuzad", "region": "US"}}]})",
            R"("dps": null)"),
        Flavor::retail,
        own);
    // Looks up by name alone, so the two Zoes need different names within the raid, or both would
    // get the same parse.
    const auto parse_of = [&](const WclReportPlayer& player) {
        return raid.ranking_of(raid.pulls.front(), player.name).rankPercent;
    };
    for (const auto& player : raid.players) {
        const auto chosen = choose_player(raid.players, player.name, {});
        EXPECT_EQ(chosen.id, player.id);
        // This Bert is not in the rankings, so he has no id or parse to compare.
        if (player.id == 3) continue;
        EXPECT_EQ(chosen.wclCharacterId, player.id == 1 ? 71u : 72u);
        EXPECT_EQ(parse_of(chosen), player.id == 1 ? 90 : 20);
    }
    // "zoe" alone fits two players, and the own realm Kel'Thuzad decides for id 2. The own Bert is
    // on Azjol-Nerub, so asking for Bert also ends at the own Zoe.
    for (const auto* wanted : {"", "zoe", "Bert"})  // this raid's Bert is somebody else
        EXPECT_EQ(choose_player(raid.players, wanted, own).id, 2u) << wanted;
    ASSERT_EQ(raid.ownCharacters.size(), 1u);
    EXPECT_EQ(raid.ownCharacters.front().name, "Zoe");
}

}  // namespace
}  // namespace tallowick
