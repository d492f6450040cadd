/*
 * Checks that the analyzer recognizes the class, specialization and role of players from their
 * log. The table of games lists raiders with their deeds in a short code. night_of() plays them in
 * rounds, deed() turns each code into a line of the log, and the test compares every player with
 * the row it came from. The index in the name of a raider is the link back to that row. Smaller
 * tests ask directly for the way of fighting, and try a game without tables and a change of
 * talents.
 */
#include <gmock/gmock.h>

#include <sstream>

#include "classes.h"
#include "log_samples.h"

// Nights with every class. Each starts a fight with the spells that real players use.
namespace tallowick {
namespace {

// The repeated actions of a player: d is damage, h is a heal, c is a cast without effect, b is a buff on
// oneself, and t is damage from another player's buff. After each letter comes the number of the spell.
struct Raider {
    // The first three fields are what the analysis should find; the others decide what goes into
    // the log.
    const char* className;
    const char* spec;
    const char* role;
    // Done once at the start, while the deeds are repeated every two seconds. So an opening may
    // contradict the role: a healer who opens with damage does it once and then heals in 30
    // rounds.
    const char* opening;
    // Codes with spaces between them, all done in the same millisecond of a round. A code that is
    // repeated happens that often, as the three t9910 of a warrior whose shield of thorns is hit
    // by several blows.
    const char* deeds;
    // If this is empty, no COMBATANT_INFO is written for the raider.
    const char* described = "";  // from COMBATANT_INFO, if the game writes it
    // The boss then hits the raider in each round. In the table this is set for every tank and for
    // nobody else.
    bool isStruck = false;
};

// Inside this namespace the name hides tallowick::Game, so tests that mean the latter write it in
// full or bring it in with a using declaration.
struct Game {
    const char* name;
    int project;
    // The fields between the fixed start of COMBATANT_INFO and the description of the raider, with
    // the comma at their end. A warrior of WoW Forever thus gets 1,198,720,1491 and so on.
    const char* undescribed;
    std::vector<Raider> raiders;
};

constexpr bool isStruck = true;

// How WoW Forever describes a player. Its numbers for talents do not tell the specialization.
constexpr auto aMage = "1482,[(104976,129637,5)],(0,0,0,0)", aDruid = "1484,[(104976,129637,5)],(0,0,0,0)",
               aHunter = "1485,[(104976,129637,5)],(0,0,0,0)",
               aPaladin = "1486,[(104976,129637,5)],(0,0,0,0)",
               aPriest = "1487,[(104976,129637,5)],(0,0,0,0)", aRogue = "1488,[(104976,129637,5)],(0,0,0,0)",
               aShaman = "1489,[(104976,129637,5)],(0,0,0,0)",
               aWarlock = "1490,[(104976,129637,5)],(0,0,0,0)",
               aWarrior = "1491,[(104976,129637,5)],(0,0,0,0)";

// Where a description has three numbers in round brackets, they are points in the three talent
// trees, and the largest belongs to the expected specialization: (17,34,0) is Fury. They do not
// settle the role, since the Era warrior with these points appears both as dps and as tank, and so
// does the druid with (14,32,5). There the deeds and the blows of the boss make the difference.
// Where the specialization cannot be told, the name of the class is expected in its place.
const Game games[] = {
    {"Era",
        2,
        "",
        {{"Warrior", "Fury", "dps", "b12970", "d23894 d1680", "0,(17,34,0),()"},
            {"Warrior", "Fury", "tank", "c355", "d23894 c11597", "0,(17,34,0),()", isStruck},
            {"Warrior",
                "Protection",
                "tank",
                "c2687",
                "d23925 c11597 t9910 t9910 t9910",
                "0,(0,10,41),()",
                isStruck},
            {"Warrior", "Arms", "dps", "c25289", "d21553 d1680", "0,(31,20,0),()"},
            {"Paladin", "Holy", "healer", "c20271", "h25292 h19943", "0,(35,11,5),()"},
            {"Paladin", "Retribution", "dps", "h19943", "d20424 d20271", "0,(0,8,43),()"},
            {"Hunter", "Marksmanship", "dps", "c19574", "d75 d20904", "0,(10,31,10),()"},
            {"Rogue", "Combat", "dps", "c1787", "d11294 d11300", "0,(15,31,5),()"},
            {"Priest", "Shadow", "dps", "c10901", "d18807 d10947", "0,(13,0,38),()"},
            {"Priest", "Discipline", "healer", "d10934", "h10917 h10965", "0,(31,20,0),()"},
            {"Shaman", "Enhancement", "dps", "d10414", "d17364 d10414", "0,(0,31,20),()"},
            {"Shaman", "Restoration", "healer", "d10414", "h10623 h10396", "0,(0,5,46),()"},
            {"Mage", "Fire", "dps", "c12042", "d10207 d25306", "0,(17,31,3),()"},
            {"Warlock", "Destruction", "dps", "c11722", "d25307 d25311", "0,(7,7,37),()"},
            {"Druid", "Feral (Tank)", "tank", "h25299", "d9881 d9908", "0,(14,32,5),()", isStruck},
            {"Druid", "Feral", "dps", "h25299", "d9830 d31018", "0,(14,32,5),()"},
            {"Druid", "Restoration", "healer", "d9835", "h25299 h9858", "0,(11,0,40),()"}}},
    {"Season of Discovery, whose runes let others tank",
        2,
        "",
        {{"Rogue", "Combat", "tank", "c410412", "d400012 d424785", "0,(15,31,5),()", isStruck},
            {"Warlock", "Demonology", "tank", "c403789", "d403835 d403841", "0,(0,31,20),()", isStruck},
            {"Mage", "Arcane", "healer", "c400610", "h401417 h401460", "0,(31,0,20),()"}}},
    {"Anniversary, in a log without talents",
        5,
        "",
        {{"Warrior", "Fury", "dps", "b12970", "d30335 d1680"},
            {"Warrior", "Protection", "tank", "c2048", "d30356 d30022", "", isStruck},
            {"Paladin", "Protection", "tank", "h27137", "c27179 d27173", "", isStruck},
            {"Paladin", "Retribution", "dps", "h27137", "d35395 d27170"},
            {"Hunter", "Beast Mastery", "dps", "c27044", "d34120 c19574"},
            {"Rogue", "Combat", "dps", "c1787", "d26862 c13750"},
            {"Priest", "Shadow", "dps", "c25218", "d25387 d34917"},
            // It is not clear whether the player is holy or discipline.
            {"Priest", "Priest", "healer", "d25364", "h25235 h25213"},
            {"Shaman", "Enhancement", "dps", "d25454", "d17364 d25454"},
            {"Shaman", "Elemental", "dps", "c16166", "d25449 c30706"},
            {"Shaman", "Restoration", "healer", "d25454", "h25423 c32594"},
            {"Mage", "Fire", "dps", "c27126", "d27070 c11129"},
            {"Warlock", "Affliction", "dps", "c27228", "d27209 d30405"},
            {"Druid", "Feral (Tank)", "tank", "h26982", "d33987 d33745", "", isStruck},
            {"Druid", "Feral", "dps", "h26982", "d33983 d27002"},
            {"Druid", "Balance", "dps", "c768", "d26986 b24858"},
            {"Druid", "Restoration", "healer", "c768", "h33763 h26982"}}},
    {"WoW Forever, which names the class",
        18,
        "720,",
        {{"Warrior", "Arms", "dps", "c25289", "d21553 d1310222", aWarrior},
            {"Warrior", "Fury", "dps", "b12970", "d23894 d1680", aWarrior},
            {"Warrior", "Protection", "tank", "c2687", "d23925 c11597", aWarrior, isStruck},
            {"Paladin", "Holy", "healer", "c20271", "h25292 h19943 h1311595", aPaladin},
            {"Paladin", "Protection", "tank", "h19943", "c20928 d10333", aPaladin, isStruck},
            {"Paladin", "Retribution", "dps", "h19943", "d20424 d10333 d20920", aPaladin},
            {"Hunter", "Beast Mastery", "dps", "c19574", "d75 d20904 c1293527", aHunter},
            {"Hunter", "Marksmanship", "dps", "b1299348", "d75 d20904 d1310786", aHunter},
            {"Hunter", "Survival", "dps", "c14268", "d75 d1317257", aHunter},
            {"Rogue", "Assassination", "dps", "c1787", "d1241582 d11300", aRogue},
            {"Rogue", "Combat", "dps", "c13750", "d11294 d11300 c13877", aRogue},
            {"Rogue", "Subtlety", "dps", "c1787", "d16511 d1316709", aRogue},
            {"Priest", "Discipline", "healer", "d10934", "h10917 h1316995", aPriest},
            {"Priest", "Holy", "healer", "d10934", "h10917 h1240827", aPriest},
            {"Priest", "Shadow", "dps", "c10901", "d18807 d10947", aPriest},
            {"Shaman", "Elemental", "dps", "c16166", "d15208 d10605", aShaman},
            {"Shaman", "Enhancement", "dps", "d10414", "d17364 d10414", aShaman},
            {"Shaman", "Restoration", "healer", "d10414", "h10623 h1239243", aShaman},
            {"Mage", "Arcane", "dps", "c12042", "d1239700 d1326082", aMage},
            {"Mage", "Fire", "dps", "c11129", "d10207 d18809", aMage},
            {"Mage", "Frost", "dps", "c13033", "d25304 d1240047", aMage},
            {"Warlock", "Affliction", "dps", "c11722", "d1316697 d25311", aWarlock},
            {"Warlock", "Demonology", "dps", "c18788", "d25307 d25311", aWarlock},
            {"Warlock", "Destruction", "dps", "c11722", "d1293813 d1293818", aWarlock},
            {"Druid", "Balance", "dps", "b24858", "d9876 d9835", aDruid},
            {"Druid", "Feral", "dps", "h25299", "d9830 d1328618", aDruid},
            {"Druid", "Feral (Tank)", "tank", "h25299", "d9881 d1238073", aDruid, isStruck},
            {"Druid", "Restoration", "healer", "d9835", "h25299 h1238215", aDruid},
            // Nothing tells their specializations.
            {"Hunter", "Hunter", "dps", "c14268", "d75 d14287", aHunter},
            {"Shaman", "Shaman", "dps", "h10623", "d15208 d10605", aShaman}}},
    {"Mists, which names neither class nor specialization",
        19,
        "14089,",
        {{"Warrior", "Arms", "dps", "b132365", "d12294 d7384", "71,(,2,0,0,1,1,1,-1),()"},
            {"Warrior", "Protection", "tank", "b132365", "d23922 d20243", "0,(,2,0,0,1,1,1,-1),()", isStruck},
            {"Monk", "Brewmaster", "tank", "b132365", "d121253 d100784", "0,(,2,0,0,1,1,1,-1),()", isStruck},
            {"Monk", "Mistweaver", "healer", "d100780", "h115151 h124682", "1,(,2,0,0,1,1,1,-1),()"},
            {"Druid", "Guardian", "tank", "b132365", "d33745 d6807", "48,(,2,0,0,1,1,1,-1),()", isStruck},
            {"Druid", "Feral", "dps", "h774", "d5221 c52610", "48,(,2,0,0,1,1,1,-1),()"},
            {"Death Knight", "Frost", "dps", "c57330", "d49020 d49143", "0,(,2,0,0,1,1,1,-1),()"},
            {"Priest", "Discipline", "healer", "c17", "h47540 d585", "0,(,2,0,0,1,1,1,-1),()"},
            {"Rogue", "Subtlety", "dps", "c1784", "d53 d16511", "0,(,2,0,0,1,1,1,-1),()"},
            // Spells that the table does not have yet.
            {"Unknown", "Unknown", "healer", "c1", "h2 h3", "0,(,2,0,0,1,1,1,-1),()"}}},
    {"Retail, which names all",
        1,
        "2361,",
        {{"Demon Hunter", "Vengeance", "tank", "c188499", "d228477", "581,[(81523,102493,1)]", isStruck},
            {"Evoker", "Augmentation", "dps", "h361469", "d395160", "1473,[(81523,102493,1)]"},
            {"Mage", "Frost", "dps", "c1459", "d44614", "64,[(81523,102493,1)]"}}},
};

constexpr int nightMs = 60'000;

std::string name_of(std::size_t raider) { return "Raider" + std::to_string(raider); }

// Takes a single code such as d23894: the letter chooses the event, and the rest is the number of
// the spell. All spells get the same name, so the name does not set one raider apart from another.
std::string deed(int ms, const std::string& self, const std::string& what, bool inEnglish) {
    const auto number = what.substr(1);
    const auto spell = number + (inEnglish ? ",\"Flurry\"" : ",\"Wirbel\"") + ",0x1";
    // The source is always the raider. Heals and buffs also land on the raider, damage and casts
    // on the boss.
    const auto on = [&](const char* event, const std::string& target, const char* rest) {
        return at(ms, std::string(event) + "," + self + "," + target + "," + spell + rest);
    };
    switch (what[0]) {
        case 'd':
            return on("SPELL_DAMAGE", ragnaros, ",900,900,-1,1,0,0,0,nil,nil,nil");
        case 'h':
            return on("SPELL_HEAL", self, ",900,900,0,0,nil");
        case 't':
            return on("DAMAGE_SHIELD", ragnaros, ",18,18,-1,8,0,0,0,nil,nil,nil");
        case 'b':
            return on("SPELL_AURA_APPLIED", self, ",BUFF");
        // Takes c and every letter without a case of its own, so a new letter needs a case above
        // or it is written as a cast.
        default:
            return on("SPELL_CAST_SUCCESS", ragnaros, "");
    }
}

std::string night_of(const Game& game, bool inEnglish) {
    auto log = at(0,
        "COMBAT_LOG_VERSION,22,ADVANCED_LOG_ENABLED,1,BUILD_VERSION,1,PROJECT_ID," +
            std::to_string(game.project));
    log += at(0, "ENCOUNTER_START,672,\"Ragnaros\",9,40,409");
    for (std::size_t i = 0; i != game.raiders.size(); ++i) {
        const std::string described = game.raiders[i].described;
        if (!described.empty())
            log += at(0, "COMBATANT_INFO,Player-1-" + name_of(i) + ",1,198," + game.undescribed + described);
    }
    // The lines are joined as they come and nothing sorts them, so the rounds must be the outer
    // loop and the raiders the inner one to keep the order of time. There are 30 rounds, from 0 to
    // 58'000.
    for (int ms = 0; ms < nightMs; ms += 2'000) {
        for (std::size_t i = 0; i != game.raiders.size(); ++i) {
            const auto& raider = game.raiders[i];
            const auto self = "Player-1-" + name_of(i) + ",\"" + name_of(i) + "-Emberfall\",0x512,0x0";
            std::istringstream deeds(raider.deeds);
            // The opening is written before the deeds of the first round, so it is the first act
            // that the log shows of this raider.
            if (ms == 0) log += deed(ms, self, raider.opening, inEnglish);
            for (std::string what; deeds >> what;) log += deed(ms, self, what, inEnglish);
            if (raider.isStruck) log += swing(ms, ragnaros, self, 500);
        }
    }
    return log + at(nightMs, "ENCOUNTER_END,672,\"Ragnaros\",9,40,1");
}

TEST(Raiders, AreWhatMostOfTheirNightSays) {
    for (const auto& game : games) {
        // The language of the client must not change the result, so each night is played with both
        // names of the spell.
        for (const bool inEnglish : {true, false}) {
            SCOPED_TRACE(game.name);
            // No game is given, so only the PROJECT_ID in the log tells it.
            const auto log = analyze(night_of(game, inEnglish), {{}, "", "", 2026});
            for (const auto& player : log.fights.at(0).players) {
                // Cuts off the six letters of Raider from name_of() to get the index of the row.
                // If a realm follows, stoul stops at the hyphen.
                const auto& raider = game.raiders.at(std::stoul(std::string(player.name.substr(6))));
                EXPECT_EQ(player.className, raider.className) << raider.deeds;
                EXPECT_EQ(player.specName, raider.spec) << raider.deeds;
                EXPECT_EQ(player.role, raider.role) << raider.className << " " << raider.deeds;
                EXPECT_GT(player.damageDone + player.healingDone, 0u) << raider.deeds;
                // Each raider acts every two seconds, so nobody may seem idle, whatever the role.
                EXPECT_GT(player.activePct, 90) << raider.deeds;
            }
        }
    }
}

TEST(Raiders, FightInTheWayOfTheirGame) {
    using tallowick::Game;
    // The way can change with the game, as it does for Survival. The name of the class in place of
    // the specialization stands for an unknown one: a priest is a caster all the same, while for
    // the druid the answer is empty.
    struct {
        std::optional<Game> game;
        std::string_view className, specName, way;
        bool heals = false;
    } cases[] = {
        {Game::retail, "Hunter", "Survival", "melee"},
        {Game::era, "Hunter", "Survival", "ranged"},
        {Game::retail, "Evoker", "Devastation", "caster"},
        {Game::mists, "Priest", "Discipline", "caster", true},
        {Game::era, "Priest", "Priest", "caster"},
        {Game::era, "Druid", "Druid", ""},  // this cannot be known
        {Game::era, "Shaman", "Enhancement", "melee"},
        {Game::mists, "DeathKnight", "Blood", "melee"},  // the spelling of Warcraft Logs
        {std::nullopt, "Mage", "Fire", "caster"},
    };
    for (const auto& [game, className, specName, way, heals] : cases) {
        EXPECT_EQ(way_of_fighting(game, className, specName), way) << className << specName;
        EXPECT_EQ(is_healer(game, className, specName), heals) << className << specName;
    }
}

// There are no tables for the games between the second and the fifth.
TEST(Raiders, HaveAClassInOlderGames) {
    // Unlike deed(), this takes the name of the spell from the caller, so that one player can have
    // a name that fits one class and the other a name that fits three.
    const auto cast = [](int ms, const std::string& from, const char* spell) {
        return at(ms,
            "SPELL_DAMAGE," + from + "," + ragnaros + "," + spell + ",0x4,900,900,-1,4,0,0,0,nil,nil,nil");
    };
    const auto log =
        analyze(at(0, "COMBAT_LOG_VERSION,9,ADVANCED_LOG_ENABLED,1,BUILD_VERSION,3.4.3,PROJECT_ID,11") +
                    at(0, "ENCOUNTER_START,672,\"Ragnaros\",9,40,409") +
                    at(0, "COMBATANT_INFO,Player-1-0A,1,198,18488,0,(20,51,0),(),[(231167,76)]") +
                    cast(0, anna, "42833,\"Fireball\"") + cast(0, bert, "1,\"Flurry\"") +
                    at(60'000, "ENCOUNTER_END,672,\"Ragnaros\",9,40,1"),
            {tallowick::Game::mists, "", "", 2026});
    const auto& players = log.fights.at(0).players;
    EXPECT_EQ(players.at(0).className, "Mage");
    // Of the talents (20,51,0), most are in the second tree, which is Fire once the class is known
    // to be a mage.
    EXPECT_EQ(players.at(0).specName, "Fire");
    EXPECT_EQ(players.at(1).className, "Unknown");  // could be a warrior, a shaman or a mage
}

// A player who heals at two bosses, changes the specialization and then does damage at one.
TEST(Raiders, AreSomebodyElseAfterAChangeOfTalents) {
    const std::string priest = "Player-1-0A,\"Anna-Emberfall\",0x512,0x0";
    const auto pull = [&](int ms, const char* deeds) {
        auto log = at(ms, "ENCOUNTER_START,672,\"Ragnaros\",9,40,409");
        // ms is a copy that the loop moves on, so the line after it gets the time of the end. Each
        // pull has 20 deeds, one a second, and the next pull starts 10 seconds after its end.
        for (const int end = ms + 20'000; ms != end; ms += 1'000) log += deed(ms, priest, deeds, true);
        return log + at(ms, "ENCOUNTER_END,672,\"Ragnaros\",9,40,1");
    };
    // The table above gives 10917 to Discipline and Holy alike, so the second pull alone does not
    // decide between them. Holy is expected for it, as for the pull before.
    const auto log = analyze(pull(0, "h724") + pull(30'000, "h10917") + pull(60'000, "d18807"),
        {tallowick::Game::forever, "", "", 2026});
    std::vector<std::string> told;
    for (const auto& fight : log.fights) {
        const auto& player = fight.players.at(0);
        told.push_back(std::string(player.specName).append(" ").append(player.role));
    }
    EXPECT_THAT(told, testing::ElementsAre("Holy healer", "Holy healer", "Shadow dps"));
    // For the whole log, the specialization of two fights counts more than that of the latest one.
    EXPECT_EQ(log.participants.at(0).specName, "Holy");
}

}  // namespace
}  // namespace tallowick
