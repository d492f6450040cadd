#include "coach.h"

#include <gmock/gmock.h>

#include <string>

namespace tallowick {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

std::vector<CoachTip> tips_for(const std::vector<PlayerSummary>& players,
    const std::vector<DeathRecord>& deaths, std::uint64_t duration, bool isBoss, Game game = Game::era) {
    const FightSummary summary{.isBoss = isBoss, .kill = isBoss, .durationMs = duration};
    return build_coach_tips({.summary = summary, .players = players, .deaths = deaths}, game);
}

// A death without a known cause. It never leads to a tip, but it prevents praise.
const std::vector<DeathRecord> unexplained = {{}};

std::vector<std::string> titles(const std::vector<PlayerSummary>& players,
    const std::vector<DeathRecord>& deaths = unexplained, std::uint64_t duration = 60'000,
    bool isBoss = false) {
    std::vector<std::string> titles;
    for (const auto& tip : tips_for(players, deaths, duration, isBoss)) titles.push_back(tip.title);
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
        return DeathRecord{.playerName = name,
            .offsetMs = 165'350,
            .killingSource = "Ragnaros",
            .killingAbility = "Lava Burst",
            .killingAmount = 600,
            .killedByMagic = true};
    };
    const std::vector deaths = {died("Anna"), died("Bert"), died("Nobody"), died("Anna"), died("Anna")};
    const auto tips = tips_for({fighter("Anna"), careful}, deaths, 9'000, true);
    ASSERT_EQ(tips.size(), 3u);
    EXPECT_EQ(write_json(tips[1]),
        R"({"severity":"high","category":"Survival","targetPlayer":"Nobody",)"
        R"("title":"Nobody died to Lava Burst (Ragnaros) without using a Healing/Protection Potion or Healthstone",)"
        R"("detail":"Died at 165.4s to Lava Burst (600 dmg). Pre-potting an elemental Protection Potion or popping Major Healing Potion / )"
        R"(Healthstone prevents lethal spikes.","marketQuery":"Major Healing Potion"})");
}

TEST(Coach, BlamesNobodyForAFall) {
    const auto told = [](std::string_view source, std::string_view ability) {
        return titles({fighter("Anna")}, {{"Anna", "Rogue", 9'000, source, ability, 4'000, {}}}).size();
    };
    EXPECT_EQ(told("Environment", "Falling"), 0u);
    EXPECT_EQ(told("Environment", "Lava"), 1u);
    EXPECT_EQ(told("Ragnaros", "Falling"), 1u);
}

TEST(Coach, BlamesNobodyForASingleBlow) {
    const auto told = [](bool isMagic, Game game) {
        const DeathRecord death{.playerName = "Anna",
            .killingAbility = "Blow",
            .killingAmount = 9'000,
            .killedByMagic = isMagic,
            .killedAtOnce = true};
        return tips_for({fighter("Anna")}, {death}, 9'000, true, game).size();
    };
    EXPECT_EQ(told(false, Game::era), 0u);
    EXPECT_EQ(told(true, Game::era), 1u);  // a potion against this kind of magic reduces the damage
    EXPECT_EQ(told(true, Game::retail), 0u);
}

TEST(Coach, WarnsTanksOfCrushingBlows) {
    const auto tank = [](std::uint32_t crushing, std::uint32_t hits, std::string_view className = "Warrior") {
        auto tank = fighter("Anna", "tank");
        tank.className = className;
        tank.damageTakenAbilities = {
            {.name = "Melee", .hits = hits, .crushing = crushing}, {.name = "Cleave", .hits = 90}};
        return tank;
    };
    EXPECT_THAT(titles({tank(3, 20)}), ElementsAre("Anna took 3 Crushing Blows (15% of boss melee swings)"));
    EXPECT_THAT(titles({tank(3, 21)}), IsEmpty());
    EXPECT_THAT(titles({tank(2, 2)}), IsEmpty());
    EXPECT_THAT(titles({tank(3, 0)}), IsEmpty());
    EXPECT_THAT(titles({tank(9, 9, "Druid")}), IsEmpty());  // this tank has no shield
}

TEST(Coach, SuggestsElixirsInBossFights) {
    std::vector<PlayerSummary> players;
    for (const auto name : {"Anna", "Bert", "Carl", "Dora"})
        players.push_back({.name = name, .className = "Rogue", .role = "dps", .activePct = 100});
    players[1].className = "Druid", players[1].specName = "Balance";
    const auto tips = tips_for(players, unexplained, 25'000, true);
    ASSERT_EQ(tips.size(), 3u);
    EXPECT_EQ(tips[0].marketQuery, "Elixir of the Mongoose");
    EXPECT_EQ(tips[1].marketQuery, "Greater Arcane Elixir");
    EXPECT_THAT(titles(players, unexplained, 24'999, true), IsEmpty());
    EXPECT_THAT(titles(players, unexplained, 25'000, false), IsEmpty());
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
    EXPECT_THAT(titles({misser(21, 4)}, unexplained, 29'999), IsEmpty());

    auto idle = fighter("Anna");
    idle.activePct = 67.5;
    idle.cpm = 12;
    EXPECT_THAT(
        titles({idle}), ElementsAre("Anna had 68% active combat casting/attacking uptime (12.0 CPM)"));
    idle.activePct = 68;
    EXPECT_THAT(titles({idle}), IsEmpty());
}

TEST(Coach, TellsNobodyToAimWhereThatIsNoHelp) {
    const auto told = [](std::string_view className, const AbilityRow& attack, Game game) {
        auto player = fighter("Anna");
        player.className = className;
        player.damageAbilities = {attack};
        return tips_for({player}, unexplained, 60'000, false, game).size();
    };
    using enum Game;
    const AbilityRow missed{.hits = 80, .misses = 20}, parried{.hits = 80, .misses = 10, .parries = 10};
    EXPECT_EQ(told("Rogue", missed, era), 1u);
    EXPECT_EQ(told("Rogue", missed, retail), 0u);
    EXPECT_EQ(told("Rogue", parried, retail), 1u);
    EXPECT_EQ(told("Druid", missed, era), 0u);
    EXPECT_EQ(told("Druid", parried, era), 1u);
    EXPECT_EQ(told("Mage", {.hits = 80, .misses = 20, .isMagic = true}, era), 0u);
    EXPECT_EQ(told("Rogue", {.hits = 80, .misses = 20, .stopped = 15}, era), 0u);
    EXPECT_EQ(told("Warrior", {.spellId = 11597, .misses = 90}, era), 0u);  // Sunder Armor does no damage
}

TEST(Coach, TellsNobodyOfAPauseThatTheBossMade) {
    // Repeats an action from one second of the minute to another.
    const auto busy = [](std::string_view name,
                          std::string_view className,
                          std::initializer_list<std::pair<int, int>>
                              spans,
                          int firstSecond = 0) {
        auto player = fighter(name);
        player.className = className;
        player.conduct.firstSecond = firstSecond;
        player.conduct.activeSeconds.resize(60);
        for (const auto& [from, to] : spans)
            std::fill_n(player.conduct.activeSeconds.begin() + from, to - from, true);
        const auto seconds = std::ranges::count(player.conduct.activeSeconds, true);
        player.activeTimeMs = 1'000 * seconds;
        player.activePct = 100.0 * seconds / (60 - firstSecond);
        return player;
    };
    const auto idler = busy("Idler", "Rogue", {{0, 10}, {40, 50}});
    struct {
        const char* name;
        std::vector<PlayerSummary> players;
        std::size_t told;
    } cases[] = {
        {"nobody else shows that there was something to do", {idler}, 1},
        {"another rogue did", {idler, busy("Anna", "Rogue", {{0, 60}})}, 1},
        {"all five of a dungeon waited",
            {busy("Anna", "Rogue", {{0, 10}, {50, 60}}),
                busy("Bert", "Warrior", {{0, 11}, {51, 60}}),
                busy("Carl", "Mage", {{0, 9}, {50, 60}})},
            0},
        {"a mage reaches a boss in the air",
            {busy("Anna", "Rogue", {{0, 30}}),
                busy("Bert", "Rogue", {{0, 30}}),
                busy("Carl", "Mage", {{0, 60}}),
                busy("Dora", "Mage", {{0, 60}})},
            0},
        {"each paused for himself", {busy("Anna", "Rogue", {{0, 30}}), busy("Bert", "Rogue", {{30, 60}})}, 2},
        {"one of them idled beside the pause",
            {idler, busy("Anna", "Rogue", {{0, 10}, {30, 60}}), busy("Bert", "Rogue", {{0, 10}, {30, 60}})},
            1},
    };
    for (const auto& [name, players, told] : cases) EXPECT_EQ(titles(players).size(), told) << name;
    EXPECT_EQ(titles({idler, idler}, unexplained, UINT64_MAX).size(), 0u);  // numbers from damaged logs
}

// Consumables for level 60 cannot be used in the Deadmines, and no elemental potion helps against physical
// attacks.
TEST(Coach, NamesOnlyWhatHelps) {
    auto tank = fighter("Tank", "tank");
    tank.className = "Warrior";
    tank.damageTakenAbilities = {{.name = "Melee", .hits = 10, .crushing = 5}};
    auto rogue = fighter("Rogue");
    rogue.consumables.clear();
    rogue.damageAbilities = {{.hits = 80, .misses = 20}};
    rogue.activePct = 50;
    const FightDetail fight{.summary = {.isBoss = true, .durationMs = 60'000},
        .players = {tank, rogue},
        .deaths = {{.playerName = "Tank", .killingAbility = "Melee", .killingAmount = 600}}};
    const auto told = [&](Game game, std::uint32_t foeLevel) {
        std::string told;
        for (const auto& tip : build_coach_tips(fight, game, foeLevel))
            told += tip.detail + std::string(tip.marketQuery.value_or("")) + "\n";
        return told;
    };
    using testing::HasSubstr;
    using testing::Not;
    for (const auto* item : {"Major Healing Potion", "Greater Stoneshield", "Mongoose", "Weapon Skill"}) {
        for (const std::uint32_t level : {0, 57, 63}) EXPECT_THAT(told(Game::era, level), HasSubstr(item));
        EXPECT_THAT(told(Game::era, 20), Not(HasSubstr(item)));
    }
    EXPECT_THAT(told(Game::forever, 63), HasSubstr("Reaching about 9% Hit (90 points)"));
    EXPECT_THAT(told(Game::forever, 63), Not(HasSubstr("Weapon Skill")));
    EXPECT_THAT(told(Game::burning_crusade, 73), HasSubstr("A flask"));
    EXPECT_THAT(told(Game::burning_crusade, 20), HasSubstr("An elixir"));
    EXPECT_THAT(told(Game::burning_crusade, 73), HasSubstr("Ironshield"));
    EXPECT_THAT(told(Game::burning_crusade, 20), Not(HasSubstr("Ironshield")));
    for (const auto* word : {"Protection Potion", "spells"})
        EXPECT_THAT(told(Game::era, 63), Not(HasSubstr(word)));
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

    const auto reset = [](std::uint64_t duration) {
        return build_coach_tips({.summary = {.isBoss = true, .durationMs = duration}}, Game::era).size();
    };
    EXPECT_EQ(reset(24'999), 0u);
    EXPECT_EQ(reset(25'000), 1u);
    // If the log ends during a pull, nobody knows its result.
    const FightSummary cut{.isBoss = true, .durationMs = 60'000, .unfinished = true};
    EXPECT_THAT(build_coach_tips({.summary = cut}, Game::era), IsEmpty());
}

}  // namespace
}  // namespace tallowick
