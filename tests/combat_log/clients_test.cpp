#include <gmock/gmock.h>

#include <string>
#include <vector>

#include "event_query.h"
#include "fights.h"
#include "log_samples.h"

namespace tallowick {
namespace {

using testing::ElementsAre;

// The differences between the clients in the log of the same fight: the time, the text after players' names,
// the unit state from the health on, and the text after a spell's numbers.
struct Client {
    const char* name;
    const char* clock;
    const char* arvenna;
    const char* realm;
    const char* bossState;
    const char* playerState;
    const char* rest;
};

constexpr const char* zeros16 = "0,0,0,0,0,-1,0,0,0,0.00,0.00,1453,0.0000,0";

const Client clients[] = {
    {"Classic Era 1.13",
        "1/22 20:00:%02d.112  ",
        "Arvenna",
        "Tarnhold",
        "412300,1099230,0,0,0,-1,0,0,0,838.31,-831.47,1453,4.1757,63",
        "88,100,0,0,0,-1,0,0,0,842.10,-820.06,1453,1.0713,71",
        ""},
    {"Retail 10",
        "1/22 20:00:%02d.112  ",
        "Arvenna",
        "Tarnhold",
        "412300,1099230,0,0,1470,0,1,0,0,0,838.31,-831.47,1453,4.1757,63",
        "61200,70400,1081,960,2305,0,0,27562,30000,0,842.10,-820.06,1453,1.0713,71",
        ""},
    {"Classic Era 1.15",
        "1/22/2026 20:00:%02d.1121  ",
        "Arvenna",
        "Tarnhold-EU",
        "412300,1099230,0,0,0,0,0,-1,0,0,0,838.31,-831.47,1453,4.1757,63",
        "88,100,0,0,0,0,0,-1,0,0,0,842.10,-820.06,1453,1.0713,71",
        ",ST"},
    {"Retail 12",
        "1/22/2026 20:00:%02d.112-6  ",
        "Arvenna",
        "Tarnhold-US",
        "412300,1099230,0,0,1470,0,0,0,1,0,0,0,838.31,-831.47,1453,4.1757,63",
        "61200,70400,1081,960,2305,340,0,0,9|0,3|27562,5|30000,3|1500,842.10,-820.06,1453,1.0713,71",
        ",AOE"},
    {"WoW Forever 1.60",
        "1/22/2026 20:00:%02d.1121  ",
        "Arvenna-Fernhollow",
        "Normal-EU",
        "412300,1099230,0,0,1470,0,0,0,1,0,0,0,838.31,-831.47,0,4.1757,63",
        "61200,70400,1081,960,2305,340,0,0,0,27562,30000,0,842.10,-820.06,0,1.0713,71",
        ",ST"},
    {"Classic Era 1.13, simple log", "1/22 20:00:%02d.112  ", "Arvenna", "Tarnhold", zeros16, zeros16, ""},
    {"Mists Classic, simple log",
        "1/22/2026 20:00:%02d.112-6  ",
        "Arvenna",
        "Tarnhold-US",
        "0,0,0,0,0,0,0,-1,0,0,0,0.00,0.00,1453,0.0000,0",
        "0,0,0,0,0,0,0,-1,0,0,0,0.00,0.00,1453,0.0000,0",
        ",ST"},
};

std::string fight_of(const Client& client) {
    const std::string name(client.arvenna), realm(client.realm), rest(client.rest);
    const auto arvenna = "Player-4821-0B3C51D7,\"" + name + "-" + realm + "\",0x511,0x80000000,";
    const auto beldric = "Player-4821-0B77A0E2,\"Beldric-" + realm + "\",0x514,0x80000000,";
    const std::string vask =
        "Creature-0-4511-409-2211-11502-00003C91AF,\"Emberlord Vask\",0x10a48,0x80000000,";
    const auto state_of = [](const std::string& unit, const char* state) {
        return unit.substr(0, unit.find(',')) + ",0000000000000000," + state + ",";
    };
    const auto bossState = state_of(vask, client.bossState),
               playerState = state_of(beldric, client.playerState);
    const std::string events[] = {
        "ENCOUNTER_START,672,\"Emberlord Vask\",9,40,409",
        "MAP_CHANGE,1453,\"Sunken Vale\",1666.666626,-1133.333252,3449.999756,-750.000000",
        "SPELL_DAMAGE," + arvenna + vask + "10181,\"Frostbolt\",0x10," + bossState +
            "1819,827,120,16,0,0,0,1,nil,nil" + rest,
        "SWING_DAMAGE," + vask + beldric + bossState + "2114,7132,-1,1,0,0,0,nil,nil,1",
        "SWING_DAMAGE_LANDED," + vask + beldric + "2114,7132,-1,1,0,0,0,nil,nil,1",
        "SPELL_HEAL," + beldric + arvenna + "10917,\"Flash Heal\",0x2," + playerState + "1342,1342,276,0,1",
        "SPELL_DAMAGE,0000000000000000,nil,0x514,0x80000000," + beldric + "19698,\"Inferno\",0x4," +
            playerState + "400,400,-1,4,0,0,0,nil,nil,nil" + rest,
        "ENVIRONMENTAL_DAMAGE," + nobody + "," + beldric + playerState +
            "Falling,752,752,0,1,0,0,0,nil,nil,nil",
        "UNIT_DIED," + nobody + "," + beldric + "0",
        "SPELL_CAST_SUCCESS," + arvenna + vask + "10181,\"Frostbolt\",0x10," +
            playerState.substr(0, playerState.size() - 1),
        "SPELL_ABSORBED," + vask + arvenna + beldric + "10901,\"Power Word: Shield\",0x2,570,1593",
        "SPELL_ABSORBED," + vask + arvenna + "21333,\"Lava Breath\",0x4," + beldric +
            "10901,\"Power Word: Shield\",0x2,524,722",
        "SPELL_INTERRUPT," + arvenna + vask + "2139,\"Counterspell\",0x40,19698,\"Inferno\",4",
        "ENCOUNTER_END,672,\"Emberlord Vask\",9,40,1,214220",
    };
    std::string log;
    for (int second = 0; const auto& event : events) {
        char header[40];
        std::snprintf(header, sizeof header, client.clock, second++);
        log += header + event + "\r\n";
    }
    return log;
}

TEST(Clients, WriteTheSameFightInTheirWays) {
    for (const auto& client : clients) {
        SCOPED_TRACE(client.name);
        const auto log = analyze(fight_of(client), {Game::era, "", "", 2026});
        EXPECT_EQ(log.realm, client.realm);
        EXPECT_EQ(log.durationMs, 13'000u);
        const auto& fight = log.fights.at(0);
        ASSERT_EQ(fight.players.size(), 2u);

        const auto &arvenna = fight.players[0], &beldric = fight.players[1];
        EXPECT_EQ(arvenna.name, client.realm == std::string("Normal-EU") ? "Arvenna Fernhollow" : "Arvenna");
        EXPECT_EQ(arvenna.damageDone, 1'699u);
        EXPECT_EQ(arvenna.damageAbilities.at(0).crits, 1u);
        EXPECT_EQ(beldric.damageTaken, 2'514u);
        EXPECT_EQ(beldric.damageTakenAbilities.at(0).crushing, 1u);
        EXPECT_EQ(beldric.healingDone, 1'066u);
        EXPECT_EQ(beldric.healingAbilities.at(0).overheal, 276u);
        EXPECT_EQ(beldric.healingAbilities.at(0).crits, 1u);

        const auto& death = fight.deaths.at(0);
        EXPECT_EQ(death.playerName, "Beldric");
        EXPECT_EQ(death.killingSource, "Environment");
        EXPECT_EQ(death.killingAbility, "Falling");
        EXPECT_EQ(death.killingAmount, 752u);
        EXPECT_EQ(death.events.at(1).sourceName, "Environment");

        const bool isAdvanced = std::string_view(client.bossState).starts_with("412300");
        EXPECT_EQ(fight.replayFrames.size(), isAdvanced ? 2u : 0u);
    }
}

TEST(Clients, HaveTheirEventsListedAlike) {
    for (const auto& client : clients) {
        SCOPED_TRACE(client.name);
        auto lines = lines_of(fight_of(client));
        std::vector<std::string> rows;
        for (const auto& row : query_combat_log_events(lines, {}).events) {
            if (row.detail.empty()) continue;
            rows.push_back(row.sourceName.substr(0, 7) + " " + row.spellName + ": " + row.detail);
        }
        EXPECT_THAT(rows,
            ElementsAre(" Emberlord Vask: ENCOUNTER_START",
                "Arvenna Frostbolt: 1819 (Crit) [120 overkill]",
                "Emberlo Melee: 2114",
                "Beldric Flash Heal: +1066 (Crit) (276 overheal)",
                " Inferno: 400",
                " Falling: 752",
                "Emberlo Melee: 570 absorbed (Power Word: Shield)",
                "Emberlo Lava Breath: 524 absorbed (Power Word: Shield)",
                "Arvenna Counterspell: Inferno",
                " Emberlord Vask: ENCOUNTER_END"));
    }
}

TEST(Clients, LetPlayersBeFoundByBothNames) {
    auto lines = lines_of(fight_of(clients[4]));
    const auto page = query_combat_log_events(lines, {.eventType = "damage", .actor = "arvenna fernhollow"});
    ASSERT_EQ(page.events.size(), 1u);
    EXPECT_EQ(page.events[0].sourceName, "Arvenna Fernhollow");

    lines = lines_of(fight_of(clients[4]));
    const auto map = query_combat_log_events(lines, {.text = "map_change"}).events.at(0);
    EXPECT_EQ(map.sourceName, "");
    EXPECT_EQ(map.destName, "Sunken Vale");
}

}  // namespace
}  // namespace tallowick
