/*
 * Writes the combat log of an invented boss fight for several clients and checks the advice that
 * the analyzer gives for it. The constructor of Night collects timed events, and log() joins them
 * into the text that analyze() reads. In between, keep() sets the rhythm, swing(), strike(),
 * cast() and tick() fill it with deeds, and act() counts the time from the pull before add()
 * stores the event. The same script is played once well and once with mistakes, so that the tips
 * can be compared with what was done.
 */
#include <gmock/gmock.h>

#include <functional>
#include <map>
#include <set>

#include "log_samples.h"

// A boss fight of two minutes like a real one. Each class has its own rhythm, and the log is that of one
// client.
namespace tallowick {
namespace {

struct Client {
    std::optional<Game> game;  // if there is no client, only the log tells the game
    int project;
    bool inGerman;
    const char* elixir;
    const char* potion;
};

constexpr Client clients[] = {
    {Game::era, 2, false, "17538,\"Elixir of the Mongoose\"", "17534,\"Healing Potion\""},
    {{}, 2, true, "17538,\"Elixier des Mungos\"", "17534,\"Heiltrank\""},
    {Game::forever, 18, false, "17538,\"Elixir of the Mongoose\"", "17534,\"Healing Potion\""},
    {Game::retail,
        1,
        false,
        "431971,\"Flask of Tempered Aggression\"",
        "1234768,\"Silvermoon Health Potion\""},
};

struct Spell {
    const char* id;
    const char* english;
    const char* german;
    const char* school = "0x1";
};

constexpr Spell sunder = {"11597", "Sunder Armor", "Rüstung zerreißen"},
                bloodthirst = {"23894", "Bloodthirst", "Blutdurst"},
                mortalStrike = {"21553", "Mortal Strike", "Tödlicher Stoß"},
                sinisterStrike = {"11294", "Sinister Strike", "Finsterer Stoß"},
                frostbolt = {"25304", "Frostbolt", "Frostblitz", "0x10"},
                pyroblast = {"18809", "Pyroblast", "Pyroschlag", "0x4"},
                shadowBolt = {"25307", "Shadow Bolt", "Schattenblitz", "0x20"},
                corruption = {"25311", "Corruption", "Verderbnis", "0x20"},
                aimedShot = {"20904", "Aimed Shot", "Gezielter Schuss"},
                feignDeath = {"5384", "Feign Death", "Totstellen"},
                autoShot = {"75", "Auto Shot", "Automatischer Schuss"},
                blizzard = {"10187", "Blizzard", "Blizzard", "0x10"},
                flashHeal = {"10917", "Flash Heal", "Blitzheilung", "0x2"};

constexpr int fightMs = 120'000;

class Night {
public:
    // In the second night, each player makes one mistake.
    Night(const Client& client, bool isGood) : client_(client), isGood_(isGood) {
        add(0,
            "COMBAT_LOG_VERSION,9,ADVANCED_LOG_ENABLED,1,BUILD_VERSION,1,PROJECT_ID," +
                std::to_string(client.project));
        for (const auto* name :
            {"Tank", "Healer", "Fury", "Arms", "Rogue", "Frost", "Fire", "Lock", "Hunter"})
            if (isGood || name != std::string_view("Rogue")) drink(name);
        // This must be added before fight(), because the pet is summoned in the same millisecond
        // and events of equal time keep the order in which they were added.
        add(10'000, "ENCOUNTER_START,663,\"Lucifron\",9,40,409");
        // Only retail (project 1) gets the number of the specialization here. The others get 0, so
        // for them this line tells nothing about it.
        for (const auto& [name, spec] : specs)
            add(10'000,
                "COMBATANT_INFO," + guid(name) + ",1,198," + std::to_string(client.project == 1 ? spec : 0) +
                    ",[(231167,76)],()");
        fight();
        add(10'000 + fightMs, "ENCOUNTER_END,663,\"Lucifron\",9,40,1");
    }

    std::string log() const {
        std::string log;
        // The multimap has sorted the events by time. This is needed because fight() writes the
        // whole fight of one player before it turns to the next.
        for (const auto& [ms, event] : events_) log += at(ms, event);
        return log;
    }

private:
    static constexpr std::pair<const char*, int> specs[] = {{"Tank", 73},
        {"Healer", 257},
        {"Fury", 72},
        {"Arms", 71},
        {"Rogue", 260},
        {"Frost", 64},
        {"Fire", 63},
        {"Lock", 265},
        {"Hunter", 254}};

    void add(int ms, const std::string& event) { events_.emplace(ms, event); }

    static std::string guid(std::string_view name) { return "Player-1-" + std::string(name); }
    static std::string unit(std::string_view name) {
        return guid(name) + ",\"" + std::string(name) + "-Everlook\",0x512,0x0";
    }

    // Times here count from the pull, ten seconds into the log, so an act at 60'000 is stored at
    // 70'000.
    void act(
        int ms, const char* event, const std::string& from, const std::string& to, const std::string& rest) {
        add(10'000 + ms, std::string(event) + "," + from + "," + to + "," + rest);
    }
    std::string said(const Spell& spell) const {
        const auto* name = client_.inGerman ? spell.german : spell.english;
        return std::string(spell.id) + ",\"" + name + "\"," + spell.school;
    }
    void drink(std::string_view name) {
        add(5'000,
            "SPELL_AURA_APPLIED," + unit(name) + "," + unit(name) + "," + client_.elixir + ",0x1,BUFF");
    }

    // Repeats the actions until the boss is dead. A player who `pauses` does nothing in every second quarter
    // of a minute.
    void keep(int everyMs, bool pauses, const std::function<void(int ms, int count)>& deed) {
        for (int ms = everyMs, count = 0; ms < fightMs; ms += everyMs) {
            // Integer division numbers the quarters: 14'000 is in quarter 0 and counts, 16'000 is
            // in quarter 1 and is left out. The count rises only with a deed, so after a pause the
            // pattern of misses goes on where it stopped.
            if (!pauses || ms / 15'000 % 2 == 0) deed(ms, count++);
        }
    }

    // The number of misses in a hundred attacks.
    void swing(
        const char* name, int everyMs, int misses, const char* how = "MISS", const char* hand = "nil") {
        keep(everyMs, false, [=, this](int ms, int count) {
            // Spreads the misses evenly and without chance, so each run gives the same log. An
            // attack is lost when the running total reaches the next whole number: with 24 misses,
            // count 4 goes from 96 / 100 = 0 to 120 / 100 = 1, and count 8 from 1 to 2.
            const bool isLost = count * misses / 100 != (count + 1) * misses / 100;
            if (isLost) return act(ms, "SWING_MISSED", unit(name), boss, std::string(how) + "," + hand);
            act(ms, "SWING_DAMAGE", unit(name), boss, "400,400,-1,1,0,0,0,nil,nil,nil");
        });
    }
    void strike(const char* name, const Spell& spell, int everyMs) {
        keep(everyMs, false, [=, this](int ms, int) { hit(ms, name, spell); });
    }
    void hit(int ms, const char* name, const Spell& spell) {
        act(ms, "SPELL_CAST_SUCCESS", unit(name), boss, said(spell));
        act(ms, "SPELL_DAMAGE", unit(name), boss, said(spell) + ",900,900,-1,1,0,0,0,nil,nil,nil");
    }
    // Without hit on the gear, every sixth spell is resisted.
    void cast_at_boss(int ms, const char* name, const Spell& spell, int count) {
        if (count % 6 != 0) return hit(ms, name, spell);
        act(ms, "SPELL_CAST_SUCCESS", unit(name), boss, said(spell));
        act(ms, "SPELL_MISSED", unit(name), boss, said(spell) + ",RESIST,nil,0");
    }
    void cast(const char* name, const Spell& spell, int lastsMs, bool pauses) {
        // The rhythm gives the end of each cast, with 200 ms of rest between two casts, so the
        // start is logged earlier. The first Frostbolt starts at 200 and ends at 3'200.
        keep(lastsMs + 200, pauses, [=, this](int ms, int count) {
            act(ms - lastsMs, "SPELL_CAST_START", unit(name), nobody, said(spell));
            cast_at_boss(ms, name, spell, count);
        });
    }
    void tick(int everyMs, const std::string& from, const Spell& spell) {
        keep(everyMs, false, [=, this](int ms, int) {
            act(ms, "SPELL_PERIODIC_DAMAGE", from, boss, said(spell) + ",200,200,-1,32,0,0,0,nil,nil,nil");
        });
    }
    // The potion falls between two blows that are two seconds apart. The death has the time of the
    // second blow and must be added after it to follow it in the log.
    void die(int ms, const char* name, bool drinksBefore) {
        if (drinksBefore)
            act(ms - 1'000, "SPELL_CAST_SUCCESS", unit(name), nobody, client_.potion + std::string(",0x1"));
        for (const int blow : {ms - 2'000, ms})
            act(blow, "SWING_DAMAGE", boss, unit(name), "3000,3000,0,1,0,0,0,nil,nil,nil");
        act(ms, "UNIT_DIED", nobody, unit(name), "0");
    }

    void fight() {
        const bool isBad = !isGood_;
        strike("Tank", sunder, 3'000);
        keep(2'000, false, [&](int ms, int count) {
            // Of the 59 blows, 15 crush in the bad night (counts 0, 4, up to 56) and 6 in the good
            // one (0, 10, up to 50). In the retail log none does, and no tip for the tank is
            // expected there.
            const bool crushes = client_.project != 1 && count % (isBad ? 4 : 10) == 0;
            act(ms,
                "SWING_DAMAGE",
                boss,
                unit("Tank"),
                std::string("1500,2500,-1,1,0,0,0,nil,nil,") + (crushes ? "1" : "nil"));
            act(ms + 500, "SPELL_HEAL", unit("Healer"), unit("Tank"), said(flashHeal) + ",1400,1400,0,0,nil");
        });

        swing("Fury", 2'700, 24);  // with two weapons, every fourth attack misses
        swing("Fury", 2'600, 24, "MISS", "1");
        strike("Fury", bloodthirst, 6'000);
        swing("Arms", 3'800, isBad ? 40 : 5, "PARRY");  // the attack comes from the front
        strike("Arms", mortalStrike, 6'000);
        swing("Rogue", 2'600, 22);
        swing("Rogue", 1'500, 22, "MISS", "1");
        strike("Rogue", sinisterStrike, 4'000);

        cast("Frost", frostbolt, 3'000, isBad);
        cast("Fire", pyroblast, 6'000, false);
        cast("Lock", shadowBolt, 2'500, isBad);
        // The ticks go on while the Lock pauses, so damage alone does not show that this player is
        // idle.
        tick(3'000, unit("Lock"), corruption);

        keep(2'900, isBad, [&](int ms, int) {
            act(ms, "RANGE_DAMAGE", unit("Hunter"), boss, said(autoShot) + ",300,300,-1,1,0,0,0,nil,nil,nil");
        });
        // A player who only pretends to die is in the list of deaths. Newer clients mark this.
        act(60'000, "SPELL_CAST_SUCCESS", unit("Hunter"), nobody, said(feignDeath));
        // add() takes the time in the log, so these are 10 ms before and 10 ms after the cast of
        // Feign Death, which act() puts at 70'000. On either side of the cast, the entry must not
        // count as a death.
        for (const int ms : {69'990, 70'010})
            add(ms, "UNIT_DIED," + nobody + "," + unit("Hunter") + (client_.project == 1 ? ",1" : ""));
        act(0, "SPELL_SUMMON", unit("Hunter"), wolf, "883,\"Call Pet\",0x1");
        keep(1'300, false, [&](int ms, int) {
            act(ms, "SWING_DAMAGE", wolf, boss, "90,90,-1,1,0,0,0,nil,nil,nil");
        });
        // Both die, but only the Fury has drunk no potion, and only that death is expected to
        // bring a tip.
        if (isBad) {
            die(90'000, "Fury", false);
            die(100'000, "Healer", true);
        }
    }

    inline static const std::string boss = "Creature-0-1-409-0-12118-02,\"Lucifron\",0x10a48,0x0";
    // Only a reference is kept, so the client must outlive the Night. Here it is an element of the
    // constant array above.
    const Client& client_;
    bool isGood_;
    std::multimap<int, std::string> events_;
};

// Which player gets which advice.
std::set<std::string> advice(const FightDetail& fight) {
    std::set<std::string> advice;
    // A tip without a player is for all. The set drops duplicates, so the test of the bad night
    // compares the number of tips too.
    for (const auto& tip : fight.coachTips)
        advice.insert(std::string(tip.targetPlayer.value_or("All")) + ": " + std::string(tip.category));
    return advice;
}

TEST(RaidNight, PraisesThoseWhoPlayWell) {
    for (const auto& client : clients) {
        SCOPED_TRACE(client.elixir);
        const auto log = analyze(Night(client, true).log(), {client.game, "", "", 2026});
        const auto& fight = log.fights.at(0);
        // The Hunter pretends to die in this night too, so the praise for survival shows that this
        // was not counted.
        EXPECT_THAT(advice(fight), testing::ElementsAre("All: Survival"));
        EXPECT_EQ(fight.coachTips.at(0).severity, "good");
        for (const auto& player : fight.players) EXPECT_GT(player.activePct, 90) << player.name;
    }
}

TEST(RaidNight, ReproachesEachWithWhatWasDone) {
    for (const auto& client : clients) {
        SCOPED_TRACE(client.elixir);
        const auto log = analyze(Night(client, false).log(), {client.game, "", "", 2026});
        const auto& fight = log.fights.at(0);
        std::set<std::string> expected = {"Fury: Survival",
            "Rogue: Consumables",
            "Arms: Throughput",
            "Frost: Throughput",
            "Lock: Throughput",
            "Hunter: Throughput"};
        if (client.project != 1) expected.insert("Tank: Mitigation");
        EXPECT_EQ(advice(fight), expected);
        EXPECT_EQ(fight.coachTips.size(), expected.size());

        for (const auto& tip : fight.coachTips) {
            if (tip.category == "Consumables") EXPECT_TRUE(tip.marketQuery);
            // The rest is about retail, where only the tip about the elixir may lead to the market
            // and no advice may contain these words.
            if (client.project != 1) continue;
            EXPECT_EQ(tip.marketQuery.has_value(), tip.category == "Consumables") << tip.title;
            for (const auto* word : {"Mongoose", "Major", "Skill", "elemental"})
                EXPECT_FALSE(contains(tip.detail, word)) << tip.detail;
        }
    }
}

}  // namespace
}  // namespace tallowick
