#include "coach.h"

#include <gmock/gmock.h>

#include <string>

namespace tallowick {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

std::vector<CoachTip> tips_for(const std::vector<PlayerSummary>& players,
    const std::vector<DeathRecord>& deaths, std::uint64_t duration, bool isBoss, bool atLevel60 = true) {
    return build_coach_tips(
        {.summary = {.isBoss = isBoss, .durationMs = duration}, .players = players, .deaths = deaths},
        atLevel60);
}

std::vector<std::string> titles(const std::vector<PlayerSummary>& players,
    const std::vector<DeathRecord>& deaths = {{}}, std::uint64_t duration = 60'000, bool isBoss = false) {
    std::vector<std::string> titles;
    for (const auto& tip : tips_for(players, deaths, duration, isBoss)) titles.push_back(tip.title);
    if (deaths.size() == 1 && deaths[0].playerName.empty())
        titles.erase(titles.begin());  // of a death that only mutes the praise
    return titles;
}

PlayerSummary fighter(std::string_view name, std::string_view role = "dps") {
    return {.name = name,
        .className = "Rogue",
        .role = role,
        .activePct = 100,
        .consumables = {"Elixir of the Mongoose"}};
}

TEST(Coach, WarnsOfTheFirstFourDeathsWithoutAPotion) {
    auto careful = fighter("Bert");
    careful.conduct.savedItself = true;
    const auto died = [](std::string_view name) {
        return DeathRecord{name, "Rogue", 165'350, "Ragnaros", "Melee", 600, {}};
    };
    const std::vector deaths = {died("Anna"), died("Bert"), died("Nobody"), died("Anna"), died("Anna")};
    const auto tips = tips_for({fighter("Anna"), careful}, deaths, 9'000, true);
    ASSERT_EQ(tips.size(), 3u);
    EXPECT_EQ(write_json(tips[1]),
        R"({"severity":"high","category":"Survival","targetPlayer":"Nobody",)"
        R"("title":"Nobody died to Melee (Ragnaros) without using a Healing/Protection Potion or Healthstone",)"
        R"("detail":"Died at 165.4s to Melee (600 dmg). Pre-potting an elemental Protection Potion or popping Major Healing Potion / )"
        R"(Healthstone prevents lethal spikes.","marketQuery":"Major Healing Potion"})");
}

TEST(Coach, WarnsTanksOfCrushingBlows) {
    const auto tank = [](std::uint32_t crushing, std::uint32_t hits) {
        auto tank = fighter("Anna", "tank");
        tank.damageTakenAbilities = {
            {.name = "Melee", .hits = hits, .crushing = crushing}, {.name = "Cleave", .hits = 90}};
        return tank;
    };
    EXPECT_THAT(titles({tank(3, 20)}), ElementsAre("Anna took 3 Crushing Blows (15% of boss melee swings)"));
    EXPECT_THAT(titles({tank(3, 21)}), IsEmpty());
    EXPECT_THAT(titles({tank(2, 2)}), IsEmpty());
    EXPECT_THAT(titles({tank(3, 0)}), IsEmpty());
}

TEST(Coach, SuggestsElixirsInBossFights) {
    std::vector<PlayerSummary> players;
    for (const auto name : {"Anna", "Bert", "Carl", "Dora"})
        players.push_back({.name = name, .className = "Rogue", .role = "dps", .activePct = 100});
    players[1].specName = "Balance";
    const auto tips = tips_for(players, {{}}, 25'000, true);
    ASSERT_EQ(tips.size(), 4u);  // the death and three players
    EXPECT_EQ(tips[1].marketQuery, "Elixir of the Mongoose");
    EXPECT_EQ(tips[2].marketQuery, "Greater Arcane Elixir");
    EXPECT_THAT(titles(players, {{}}, 24'999, true), IsEmpty());
    EXPECT_THAT(titles(players, {{}}, 25'000, false), IsEmpty());
}

TEST(Coach, SuggestsToMissLessAndDoMore) {
    const auto misser = [](std::uint32_t hits, std::uint32_t misses) {
        auto player = fighter("Anna");
        player.damageAbilities = {
            {.hits = hits, .misses = misses}, {.hits = 99, .misses = 99, .isPet = true}};
        return player;
    };
    EXPECT_THAT(titles({misser(21, 4)}), ElementsAre("Anna lost 16.0% of attacks to Miss / Dodge / Parry"));
    EXPECT_THAT(titles({misser(0, 24)}), IsEmpty());
    EXPECT_THAT(titles({misser(22, 4)}), IsEmpty());
    EXPECT_THAT(titles({misser(21, 4)}, {{}}, 29'999), IsEmpty());

    auto idle = fighter("Anna");
    idle.activePct = 67.5;
    idle.cpm = 12;
    EXPECT_THAT(
        titles({idle}), ElementsAre("Anna had 68% active combat casting/attacking uptime (12.0 CPM)"));
    idle.activePct = 68;
    EXPECT_THAT(titles({idle}), IsEmpty());
}

TEST(Coach, PraisesABossFightWithoutDeaths) {
    auto interrupter = fighter("Anna");
    interrupter.interrupts = 5;
    const auto tips = tips_for({interrupter, fighter("Bert")}, {}, 9'000, true);
    EXPECT_EQ(write_json(tips),
        R"([{"severity":"good","category":"Survival","targetPlayer":null,"title":"Deathless pull — 0 player deaths recorded!",)"
        R"("detail":"Clean survival execution across all 2 raid members with 5 successful interrupts."}])");
    EXPECT_EQ(tips_for({}, {}, 0, true).at(0).detail, "Clean survival execution across all 0 raid members.");
    EXPECT_THAT(tips_for({interrupter}, {}, 9'000, false), IsEmpty());
}

}  // namespace
}  // namespace tallowick
