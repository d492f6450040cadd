/*
 * Tests the analysis that turns the text of a log into fights with players, deaths, auras, replays
 * and tips, and the functions that divide a growing log into evenings and raids. Small helpers
 * write single lines with times in milliseconds after 4/21 20:00, and the tests join them, so the
 * order of the pieces is the order of the lines. Tests of whole fights call analyze and read its
 * result. Those of live logs call find_evenings or find_raid_begin, which work with byte positions
 * in the text. Several limits are tested from both sides.
 */
#include "fights.h"

#include <gmock/gmock.h>

#include <string>
#include <vector>

#include "failure.h"
#include "log_samples.h"

namespace tallowick {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

CombatLogAnalysis analyze(
    const std::string& log, std::optional<Game> game = Game::era, const std::string& title = "") {
    return analyze(log, LogOrigin{game, "", title, 2026});
}

// The name must be in the fight, as the result of the search is used without comparing it with the
// end. The reference points into the fight, so the analysis has to be kept as long as it is used.
const PlayerSummary& player(const FightDetail& fight, std::string_view name) {
    return *std::ranges::find(fight.players, name, &PlayerSummary::name);
}

std::string start(int ms) { return at(ms, "ENCOUNTER_START,672,\"Ragnaros\",9,40,409"); }
std::string end(int ms, int success = 1) {
    return at(ms, "ENCOUNTER_END,672,\"Ragnaros\",9,40," + std::to_string(success));
}
std::string spell(
    int ms, const char* event, const std::string& from, const std::string& to, const std::string& rest) {
    return at(ms, std::string(event) + "," + from + "," + to + "," + rest);
}
std::string death(int ms, const std::string& unit, const char* unconscious = "0") {
    return spell(ms, "UNIT_DIED", nobody, unit, unconscious);
}

TEST(Fights, CreditEveryoneInABossFight) {
    // Anna's damage is 1'000 - 200 overkill + 2'000 + 500 by her wolf = 3'300, and 3'300 / 60 s =
    // 55.0. An overkill of -1 takes nothing away. Bert's heal is 5'000 - 3'000 overheal + 500
    // absorbed = 2'500, or 41.7 a second.
    const auto log =
        analyze(at(0, "ZONE_CHANGE,409,\"Molten Core\",0") +
                spell(0, "SPELL_SUMMON", anna, wolf, "883,\"Call Pet\",0x1") + start(0) +
                swing(1'000, anna, ragnaros, 1'000, "200,1,0,0,0,1,1,nil") +
                spell(2'000,
                    "SPELL_DAMAGE",
                    anna,
                    ragnaros,
                    "21553,\"Mortal Strike\",0x1,2000,-1,1,0,0,0,nil,nil,nil") +
                swing(3'000, ragnaros, anna, 600, "100,1,0,0,0,nil,nil,1") +
                spell(4'000, "SPELL_HEAL", bert, anna, "10917,\"Flash Heal\",0x2,5000,3000,500,1") +
                swing(5'000, wolf, ragnaros, 500) + spell(6'000, "SWING_MISSED", anna, ragnaros, "DODGE") +
                spell(6'000, "SWING_MISSED", anna, ragnaros, "BLOCK") +
                spell(6'500, "SPELL_MISSED", anna, ragnaros, "21553,\"Mortal Strike\",0x1,PARRY") +
                spell(7'000, "SPELL_INTERRUPT", anna, ragnaros, "6554,\"Pummel\",0x1,19698,\"Inferno\",4") +
                spell(8'000, "SPELL_STOLEN", bert, ragnaros, "988,\"Dispel Magic\",0x2") +
                spell(9'000, "SPELL_CAST_SUCCESS", anna, nobody, "17534,\"Major Healing Potion\",0x1") +
                death(10'000, anna) + end(60'000));

    EXPECT_EQ(log.title, "Molten Core (1 Boss Kills)");
    EXPECT_EQ(log.realm, "Emberfall");
    EXPECT_EQ(log.startedAt, 1'776'801'600);  // April 21, 2026, 20:00
    EXPECT_EQ(log.durationMs, 60'000u);
    ASSERT_EQ(log.fights.size(), 1u);
    const auto& fight = log.fights[0];
    EXPECT_EQ(write_json(fight.summary),
        R"({"fightId":1,"encounterId":672,"name":"Ragnaros","isBoss":true,"kill":true,"startOffsetMs":0,)"
        R"("durationMs":60000,"raidSize":2,"raidDps":55.0,"raidHps":41.7,"totalDamage":3300,"totalHealing":2500,)"
        R"("deathsCount":1,"rawStartLine":3,"rawEndLine":16})");

    const auto& fighter = player(fight, "Anna");
    EXPECT_EQ(fighter.specName, "Arms");
    EXPECT_EQ(fighter.damageDone, 3'300u);
    EXPECT_EQ(fighter.dps, 55.0);
    EXPECT_EQ(fighter.damagePct, 100.0);
    // Damage taken includes overkill: the blow of 600 counts in full, although 100 of it were
    // overkill.
    EXPECT_EQ(fighter.damageTaken, 600u);
    EXPECT_EQ(fighter.activeTimeMs, 9'000u);  // there is no long pause before the ninth second
    // Nine of 60 seconds are 15 percent. The cpm is 1.0 although she also strikes and interrupts,
    // since she has one SPELL_CAST_SUCCESS line in this minute.
    EXPECT_EQ(fighter.activePct, 15.0);
    EXPECT_EQ(fighter.cpm, 1.0);
    EXPECT_EQ(fighter.interrupts, 1u);
    EXPECT_THAT(fighter.consumables, ElementsAre("Major Healing Potion"));
    // Rows are in order of their totals. The wolf's blows have a row of their own although they
    // share spell 1 with hers. A BLOCK adds to misses, while DODGE and PARRY have their own
    // counts.
    EXPECT_EQ(write_json(fighter.damageAbilities),
        R"([{"spellId":21553,"name":"Mortal Strike","total":2000,"overheal":0,"hits":1,"crits":0,"glancing":0,"crushing":0,)"
        R"("misses":0,"dodges":0,"parries":1,"maxHit":2000,"isPet":false},)"
        R"({"spellId":1,"name":"Melee","total":800,"overheal":0,"hits":1,"crits":1,"glancing":1,"crushing":0,)"
        R"("misses":1,"dodges":1,"parries":0,"maxHit":800,"isPet":false},)"
        R"({"spellId":1,"name":"Pet: Melee","total":500,"overheal":0,"hits":1,"crits":0,"glancing":0,"crushing":0,)"
        R"("misses":0,"dodges":0,"parries":0,"maxHit":500,"isPet":true}])");
    EXPECT_EQ(fighter.damageTakenAbilities.at(0).crushing, 1u);

    const auto& healer = player(fight, "Bert");
    EXPECT_EQ(healer.role, "healer");
    EXPECT_EQ(healer.rawHealing, 5'000u);
    // The 2'500 that count as healing are half of the raw 5'000. The 3'000 written as overheal
    // would make it 60 percent.
    EXPECT_EQ(healer.overhealPct, 50.0);
    EXPECT_EQ(healer.healingAbilities.at(0).overheal, 3'000u);
    EXPECT_EQ(healer.dispels, 1u);

    // The killing blow is the last damage before the death, not the last event: the heal at 4'000
    // comes later and is listed, but the 600 by Ragnaros are named.
    EXPECT_EQ(write_json(fight.deaths),
        R"([{"playerName":"Anna","playerClass":"Warrior","offsetMs":10000,"killingSource":"Ragnaros","killingAbility":"Melee",)"
        R"("killingAmount":600,"events":[{"offsetMs":3000,"kind":"dmg","sourceName":"Ragnaros","abilityName":"Melee","spellId":1,)"
        R"("amount":600,"overkill":100,"crit":false,"crushing":true},{"offsetMs":4000,"kind":"heal","sourceName":"Bert",)"
        R"("abilityName":"Flash Heal","spellId":10917,"amount":2500,"overkill":0,"crit":true,"crushing":false}]}])");
    // SPELL_STOLEN counts as a dispel. Its line ends before the name of what was taken, so Spell
    // stands in its place.
    EXPECT_EQ(write_json(fight.mechanics),
        R"([{"offsetMs":7000,"kind":"interrupt","actorName":"Anna","actorClass":"Warrior","targetName":"Ragnaros","extraSpellName":"Inferno"},)"
        R"({"offsetMs":8000,"kind":"dispel","actorName":"Bert","actorClass":"Priest","targetName":"Ragnaros","extraSpellName":"Spell"}])");
    // A point covers two seconds, and 60 s give 60 / 2 + 1 = 31 points. The first is 800 / 2 =
    // 400, the second 2'000 / 2 and the third 500 / 2. The heal at 4'000 also falls into the
    // third: 2'500 / 2 = 1'250.
    EXPECT_EQ(fight.timelineDps.size(), 31u);
    EXPECT_THAT(std::vector(fight.timelineDps.begin(), fight.timelineDps.begin() + 4),
        ElementsAre(400, 1'000, 250, 0));
    EXPECT_EQ(fight.timelineHps[2], 1'250u);
    EXPECT_FALSE(fight.replayBounds);

    EXPECT_EQ(write_json(log.participants),
        R"([{"name":"Anna","className":"Warrior","specName":"Arms","role":"dps","totalDamage":3300,"totalHealing":0,"deaths":1},)"
        R"({"name":"Bert","className":"Priest","specName":"Priest","role":"healer","totalDamage":0,"totalHealing":2500,"deaths":0}])");
}

struct Cut {
    std::string log;
    std::vector<std::string> fights;  // "name start duration boss kill"
};

// If the log has no fight, analyze throws. Then the message is checked and the list stays empty,
// so the tables write {} for no fight.
std::vector<std::string> fights_of(const std::string& log) {
    std::vector<std::string> fights;
    try {
        // A structured binding has to name every member, so this line must grow together with the
        // struct.
        for (const auto& [summary, rest1, rest2, rest3, rest4, rest5, rest6, rest7, rest8, rest9, rest10] :
            analyze(log).fights) {
            fights.push_back(std::string(summary.name) + " " + std::to_string(summary.startOffsetMs) + " " +
                             std::to_string(summary.durationMs) + (summary.isBoss ? " boss" : "") +
                             (summary.kill ? " kill" : ""));
        }
    } catch (const Failure& failure) {
        EXPECT_STREQ(failure.what(),
            "No valid combat encounters or damage events were found in this WoWCombatLog file.");
    }
    return fights;
}

TEST(Fights, BeginAndEndWithTheBlows) {
    const auto blow = [](int ms) { return swing(ms, anna, boar, 10); };
    // A fight needs 5'000 ms; one of 4'999 is dropped. A pause of 26'000 ms keeps trash together,
    // while 26'001 ms, from 6'000 to 32'001, begin a new fight. A boss fight without an end line
    // holds out longer: a blow after 179'999 ms still belongs to it, one after 180'000 does not.
    // ENCOUNTER_START closes the trash before it. An encounter of 500 ms is shown as 1'000.
    const Cut cases[] = {
        {at(0, "COMBAT_LOG_VERSION,9") + at(0, "ZONE_CHANGE,1,\"Durotar\",0") + at(0, "COMBATANT_INFO,x"),
            {}},
        {blow(0) + blow(4'999), {}},
        {blow(0) + blow(5'000), {"Elder Boar 0 5000"}},
        {blow(0) + blow(26'000), {"Elder Boar 0 26000"}},
        {blow(0) + blow(6'000) + blow(32'001) + blow(38'001), {"Elder Boar 0 6000", "Elder Boar 32001 6000"}},
        {blow(0) + blow(5'000) + death(7'000, boar), {"Elder Boar 0 7000 kill"}},
        // Misses keep a fight open. But without any damage or healing, it is not a fight.
        {spell(0, "SWING_MISSED", anna, boar, "MISS") + spell(6'000, "SWING_MISSED", boar, anna, "MISS"), {}},
        {start(0) + end(500), {"Ragnaros 0 1000 boss kill"}},
        {start(0) + blow(9'000), {"Ragnaros 0 9000 boss"}},
        {blow(0) + blow(5'000) + start(6'000) + blow(50'000) + blow(90'000) + end(90'500, 0),
            {"Elder Boar 0 5000", "Ragnaros 6000 84500 boss"}},
        {at(0, "ENCOUNTER_START,7,\"\"") + end(9'000), {"Encounter #7 0 9000 boss kill"}},
        // A player leaves before the boss dies, and returns to weaker enemies. But a boss may also just be
        // out of reach for a long time.
        {start(0) + blow(9'000) + blow(189'000) + blow(194'000),
            {"Ragnaros 0 9000 boss", "Elder Boar 189000 5000"}},
        {start(0) + blow(9'000) + blow(188'999) + end(400'000), {"Ragnaros 0 400000 boss kill"}},
        // The log begins in the middle of a boss fight. What is too short to be a fight does not count.
        {blow(0) + blow(5'000) + end(6'000), {"Ragnaros 0 6000 boss kill"}},
        {blow(0) + blow(5'000) + death(5'500, boar) + end(6'000, 0), {"Ragnaros 0 6000 boss"}},
        {blow(0) + end(4'999), {}},
    };
    for (const auto& [log, fights] : cases) EXPECT_EQ(fights_of(log), fights) << log;
}

constexpr int minute = 60'000;

// The game is still writing the log. A fight that is not finished must not be sent as a finished one.
TEST(Fights, AreOverBeforeALiveLogEnds) {
    const auto blow = [](int ms) { return swing(ms, anna, boar, 10); };
    const auto trash = blow(0) + blow(6'000), boss = start(7'000) + blow(8'000) + end(90'000);
    const auto heal = spell(33'000, "SPELL_HEAL", bert, anna, "1,\"Heal\",0x2,50,0,0,nil");
    // sent is what may go out now, rest what has to wait. Trash alone waits, because another blow
    // may follow; a heal 27 s after its last blow, or the start of a boss fight, shows that it is
    // over. A boss fight waits for its end line or the next start even if isOver is true, whereas
    // isOver closes trash. Half an ENCOUNTER_END line counts for nothing yet.
    struct {
        std::string sent, rest;
        bool isOver = false;
    } cases[] = {
        {"", blow(0)},
        {"", trash},
        {trash, "", true},
        {trash, heal},
        {trash, start(7'000) + blow(8'000)},
        {trash, start(7'000) + blow(8'000), true},
        {trash + boss, ""},
        {trash + boss, blow(91'000) + blow(99'000)},
        {trash + boss + blow(91'000) + blow(99'000), "", true},
        {trash,
            start(7'000) + blow(8'000) + end(90'000).substr(0, 40)},  // the rest of the line follows later
        {trash + start(7'000) + blow(8'000), start(95'000) + blow(99'000)},
    };
    for (const auto& [sent, rest, isOver] : cases) {
        // The second time, a part of the log was read before.
        for (const auto& before : {std::string(), trash + boss}) {
            const auto evenings =
                find_evenings(lines_of(before + sent + rest), {0, before.size()}, 15 * minute, isOver);
            ASSERT_THAT(evenings, testing::SizeIs(1));
            EXPECT_EQ(evenings[0].end, before.size() + sent.size()) << sent << "|" << rest;
        }
    }
}

// The player did not leave the game between two raid nights.
TEST(Fights, OfAnotherEveningAreKnownByThePauseBefore) {
    const auto raid = [](int ms) {
        return start(ms) + swing(ms + 9'000, anna, ragnaros, 10) + end(ms + 60'000);
    };
    // Pauses of more than 15 minutes divide evenings. The trash ends at 1:16 and the second raid
    // starts at 20:00, so a new evening begins; the third raid follows nine minutes after the
    // second and belongs to it. The unfinished pull comes 29 minutes after the third. It opens an
    // evening that has nothing to send yet, hence the empty part at the end.
    const auto boss = raid(0), trash = swing(70'000, anna, boar, 10) + swing(76'000, anna, boar, 10),
               first = boss + trash, second = first + raid(20 * minute), third = second + raid(30 * minute),
               unfinished = start(60 * minute) + swing(61 * minute, anna, ragnaros, 10);
    const auto log = third + unfinished;
    // known is the part that was found before. The first evening returned begins where known
    // begins and may go beyond its end: a part that ends after the boss grows to the end of the
    // trash. Evenings before known are not given again.
    struct {
        LogPart known;
        std::vector<LogPart> evenings;
    } cases[] = {
        {{0, 0}, {{0, first.size()}, {first.size(), third.size()}, {third.size(), third.size()}}},
        // Monday's last fight was sent, or only the one before it.
        {{0, first.size()}, {{0, first.size()}, {first.size(), third.size()}, {third.size(), third.size()}}},
        {{0, boss.size()}, {{0, first.size()}, {first.size(), third.size()}, {third.size(), third.size()}}},
        // The second evening was already found. Nothing or a part of it was sent.
        {{first.size(), first.size()}, {{first.size(), third.size()}, {third.size(), third.size()}}},
        {{first.size(), second.size()}, {{first.size(), third.size()}, {third.size(), third.size()}}},
        {{third.size(), third.size()}, {{third.size(), third.size()}}},
    };
    for (const auto& [known, evenings] : cases)
        EXPECT_EQ(write_json(find_evenings(lines_of(log), known, 15 * minute, false)), write_json(evenings));
}

// Who starts live mode late gets the whole raid, but not the dungeon of the afternoon from the same log.
TEST(Fights, BelongToTheRaidThatThePlayerFollowsLate) {
    const auto raid = [](int ms) {
        return start(ms) + swing(ms + 9'000, anna, ragnaros, 10) + end(ms + 60'000);
    };
    const auto idle = [](int ms) { return spell(ms, "SPELL_HEAL", bert, anna, "1,\"Heal\",0x2,50,0,0,nil"); };
    // The player heals somebody in the city, which is no fight.
    const auto dungeon = raid(0) + swing(70'000, anna, boar, 10) + swing(76'000, anna, boar, 10),
               city = idle(10 * minute) + idle(20 * minute), first = raid(30 * minute),
               second = first + raid(40 * minute),
               pulled = start(50 * minute) + swing(51 * minute, anna, ragnaros, 10);
    // before is what the player who starts at startMinute does not get, raid what he gets. At 10
    // and 15 minutes the dungeon ended less than 15 minutes ago and still counts. At 58 the raid
    // that ended at 41 is over, but with the pull from 50 to 51 it is not, although that pull has
    // no end line. At 80 nothing is near enough.
    struct {
        std::string before, raid;
        int startMinute;
    } cases[] = {
        {"", dungeon + city, 10},
        {"", dungeon + city + second, 15},
        {dungeon + city, second, 31},
        {dungeon + city, second, 55},
        {dungeon + city, second + pulled, 58},
        {dungeon + city + second, "", 58},
        {dungeon + city + second + pulled, "", 80},
        {"", "", 0},
    };
    for (const auto& [before, raid, startMinute] : cases) {
        // April 21, 2026, 20:00 by the player's clock, which is not that of UTC
        const auto startMs = 1'776'801'600'000 + startMinute * std::int64_t{minute};
        const auto [begin, beforeStartMs] =
            find_raid_begin(lines_of(before + raid), {startMs - 60 * minute, startMs, 2026}, 15 * minute);
        // The numbers of fights are compared and not the positions, because the beginning may fall
        // anywhere among the heals before the raid.
        EXPECT_EQ(fights_of((before + raid).substr(begin)).size(), fights_of(raid).size()) << startMinute;
        // The raid began at minute 30 if the dungeon was left out, and at 0 if it was not, so a
        // start at 55 gives 25 minutes. Without a raid the time before the start is 0.
        const auto begunMinute = raid.empty() ? startMinute : before.empty() ? 0 : 30;
        EXPECT_EQ(beforeStartMs, (startMinute - begunMinute) * minute) << startMinute;
    }
}

// Another group's report begins where live mode had stopped before, perhaps in the middle of a line.
TEST(Fights, OfWhichAnotherReportHasSeenTheBeginningAreLeftOut) {
    const auto seen = start(0) + swing(9'000, anna, ragnaros, 10),
               rest = swing(10'000, anna, ragnaros, 10) + swing(20'000, anna, ragnaros, 10) + end(21'000),
               next = start(60'000) + swing(69'000, anna, ragnaros, 10) + end(80'000);
    // joined has a blow at 0 and then ten minutes of nothing, so its later blows are a new fight.
    // That fight has no ENCOUNTER_START, yet it must not be taken for the rest of one that the
    // other report has seen.
    const auto pull = seen + rest, log = pull + next, old = swing(0, anna, boar, 10),
               joined = old + swing(10 * minute, anna, ragnaros, 10) +
                        swing(10 * minute + 9'000, anna, ragnaros, 10) + end(10 * minute + 10'000);
    // from is where the other report stopped. If that lies within the pull, even in the middle of
    // a line, the part begins after the whole pull; if nothing follows, the part is empty. From
    // the exact end of the pull the next fight is kept whole.
    struct {
        std::string log;
        std::uint64_t from;
        LogPart part;
    } cases[] = {
        {log, seen.size(), {pull.size(), log.size()}},
        {log, seen.size() - 5, {pull.size(), log.size()}},
        {pull, seen.size(), {pull.size(), pull.size()}},
        {log, pull.size(), {pull.size(), log.size()}},
        // The player has typed /combatlog in the middle of the pull.
        {joined, old.size(), {old.size(), joined.size()}},
    };
    for (const auto& [log, from, part] : cases)
        EXPECT_EQ(write_json(find_evenings(lines_of(log), {from, from}, 15 * minute, false)),
            write_json(std::vector{part}));
}

// The game writes its log in blocks, which mostly end in the middle of a line.
TEST(Fights, EndWithTheLastWholeLineOfALogThatIsOver) {
    const auto trash = swing(0, anna, boar, 10) + swing(6'000, anna, boar, 10),
               next = swing(7'000, anna, boar, 10);
    // The cuts fall into the date, the time and the attacker's id. Although the log is said to be
    // over, the piece of a line is not part of the evening, so its end stays at trash.size().
    for (const std::size_t written : {3, 10, 40})
        EXPECT_EQ(
            find_evenings(lines_of(trash + next.substr(0, written)), {}, minute, true)[0].end, trash.size())
            << written;
}

TEST(Fights, AreNeitherKillNorWipeWhereTheLogEndsInTheirMidst) {
    const auto pull = start(0) + swing(9'000, anna, ragnaros, 10);
    // The second pull has neither an end line nor another start after it, so it is marked as
    // unfinished and adds to neither count. The 1 in the sum is the kill at 20'000.
    const auto cutOff = analyze(pull + end(20'000) + start(30'000) + swing(39'000, anna, ragnaros, 10));
    EXPECT_THAT(write_json(cutOff.fights[1].summary), testing::HasSubstr(R"("unfinished":true)"));
    EXPECT_EQ(cutOff.bossKills + cutOff.wipes, 1u);
    // The players have started the fight again.
    const auto wipe = analyze(pull + start(30'000) + end(60'000));
    EXPECT_FALSE(wipe.fights[0].summary.unfinished.has_value());
    EXPECT_EQ(wipe.wipes, 1u);
}

TEST(Fights, LastAsLongWhenTheClocksChange) {
    const auto line = [](const char* time, const std::string& event) {
        return std::string(time) + "  " + event + "\n";
    };
    const auto blow = "SWING_DAMAGE," + anna + "," + ragnaros + ",10,-1,1,0,0,0,nil,nil,nil";
    // After the three digits of the milliseconds comes the difference to UTC in hours. 2:59:00
    // with 2 is 0:59:00 in UTC, and 2:01:00 with 1 is 1:01:00, so two minutes have passed while
    // the written clock went back by 58.
    const auto log = analyze(line("10/25/2026 2:59:00.0002", "ENCOUNTER_START,672,\"Ragnaros\",9,40,409") +
                             line("10/25/2026 2:59:30.0002", blow) + line("10/25/2026 2:00:30.0001", blow) +
                             line("10/25/2026 2:01:00.0001", "ENCOUNTER_END,672,\"Ragnaros\",9,40,1"));
    EXPECT_EQ(log.durationMs, 120'000u);
    EXPECT_EQ(log.fights.at(0).summary.durationMs, 120'000u);
    EXPECT_EQ(log.startedAt, 1'792'897'140);  // exactly as the log has it
}

TEST(Fights, LeaveOutWhatComesAfterTheLastBlow) {
    const auto pull = swing(0, anna, boar, 10) + swing(5'000, anna, boar, 10);
    const auto rest =
        spell(15'000, "SPELL_HEAL", bert, anna, "10917,\"Flash Heal\",0x2,900,0,0,nil") + death(20'000, bert);
    // The pull goes on if the next blow, or the death of a foe, comes within 26'000 ms of the blow
    // at 5'000. At 30'000 it does, so the heal and the death in between count. A blow at 32'000
    // begins another pull, and the boar's death at 31'001 is one millisecond late.
    struct {
        std::string later;
        std::uint64_t healing;
        std::size_t deaths;
    } cases[] = {
        {"", 0, 0},
        {start(22'000) + end(60'000), 0, 0},
        {swing(32'000, anna, boar, 10) + swing(38'000, anna, boar, 10), 0, 0},  // this is another pull
        {swing(30'000, anna, boar, 10), 900, 1},                                // this is the same pull
        {death(30'000, boar), 900, 1},
        {death(31'001, boar), 0, 0},
    };
    for (const auto& [later, healing, deaths] : cases) {
        const auto log = analyze(pull + rest + later);
        EXPECT_EQ(log.fights.at(0).summary.totalHealing, healing) << later;
        EXPECT_EQ(log.fights.at(0).deaths.size(), deaths) << later;
    }
}

TEST(Fights, PromoteTrashThatFoughtLikeABoss) {
    const auto creature = [](const char* id, const char* name) {
        return std::string("Creature-0-1-0-0-") + id + "-01,\"" + name + "\",0x10a48,0x0";
    };
    // Trash counts as a boss from 18'000 ms and 45'000 damage on; one less of either gives
    // encounter 0. Ragnaros and Rage Winterchill are known bosses and need no such size: 5'000 ms
    // and 1 damage are enough.
    struct {
        std::string target;
        int duration, damage;
        std::uint32_t encounter;
    } cases[] = {
        {creature("3100", "Elder Boar"), 18'000, 45'000, 98'100},
        {creature("53100", "Elder Boar"), 18'000, 45'000, 98'100},
        {creature("3100", "Elder Boar"), 18'000, 44'999, 0},
        {creature("3100", "Elder Boar"), 17'999, 45'000, 0},
        {"0xF130000C1C000001,\"Stray\",0x10a48,0x0", 18'000, 45'000, 99'001},
        {ragnaros, 5'000, 1, 672},
        {creature("1000", "Rage Winterchill"), 5'000, 1, 91'100},
    };
    for (const auto& [target, duration, damage, encounter] : cases) {
        // The miss at the end makes the fight as long as wanted without adding damage. Nothing
        // dies, so a promoted fight is a wipe.
        const auto log =
            analyze(swing(0, anna, target, damage) + spell(duration, "SWING_MISSED", anna, target, "MISS"));
        EXPECT_EQ(log.fights.at(0).summary.encounterId, encounter) << target << damage;
        EXPECT_EQ(log.fights.at(0).summary.isBoss, encounter != 0);
        EXPECT_EQ(log.wipes, encounter != 0 ? 1u : 0u);
    }
    // If a log contains the game's version, it also has the bosses' names, but not before the first boss
    // fight.
    const auto trash = swing(0, anna, boar, 45'000) + swing(20'000, anna, boar, 10);
    const auto version =
        at(0, "COMBAT_LOG_VERSION,22,ADVANCED_LOG_ENABLED,1,BUILD_VERSION,12.0.7,PROJECT_ID,1");
    EXPECT_TRUE(analyze(trash).fights[0].summary.isBoss);
    EXPECT_FALSE(analyze(trash, Game::retail).fights[0].summary.isBoss);
    EXPECT_FALSE(analyze(version + trash).fights[0].summary.isBoss);

    // The boar is struck first and last, but the fight is named after the boss in it, whose death
    // makes it a kill. The zone comes from him too, as there is no ZONE_CHANGE.
    const auto log = analyze(swing(0, anna, boar, 10) + swing(100, anna, ragnaros, 20) +
                             swing(5'000, anna, boar, 5) + spell(5'100, "PARTY_KILL", anna, ragnaros, "0"));
    EXPECT_EQ(log.fights[0].summary.name, "Ragnaros");
    EXPECT_TRUE(log.fights[0].summary.kill);
    EXPECT_EQ(log.zoneName, "Molten Core");
}

TEST(Fights, NameTheLogByWhatIsKnown) {
    const auto fight = swing(0, anna, boar, 10) + swing(5'000, anna, boar, 10);
    EXPECT_EQ(analyze(fight).title, "Azeroth Raid / Dungeon Combat Log");
    EXPECT_EQ(analyze(fight, {}, " Tuesday ").title, "Tuesday");
    EXPECT_EQ(analyze(start(0) + end(9'000)).zoneName, "Ragnaros");
    // The creatures of some encounters have other names and numbers.
    const auto encounter = at(0, "ENCOUNTER_START,3483,\"Well of Sorrow\",9,10,3052") + fight +
                           at(9'000, "ENCOUNTER_END,3483,\"Well of Sorrow\",9,10,1");
    EXPECT_EQ(analyze(encounter, Game::forever).title, "The Barrow Deeps (1 Boss Kills)");

    // Carl's name has no realm. If he is alone, the log's realm depends on the game; with
    // Anna-Emberfall in the log he is given hers.
    const std::string carl = "Player-1-0C,\"Carl\",0x511,0x0";
    const auto alone = swing(0, carl, boar, 10) + swing(5'000, carl, boar, 10);
    EXPECT_EQ(analyze(alone, Game::forever).realm, "Forever");
    EXPECT_EQ(analyze(alone, Game::retail).realm, "Unknown");
    EXPECT_EQ(player(analyze(alone + swing(6'000, anna, boar, 1)).fights[0], "Carl").realm, "Emberfall");
}

TEST(Fights, NeedEverythingThatThereIsOnlyInRaids) {
    const auto needs_full_kit = [](const std::string& difficultyAndPlaces) {
        const auto boss = ",672,\"Ragnaros\"," + difficultyAndPlaces;
        return analyze(at(0, "ENCOUNTER_START" + boss) + swing(1'000, anna, ragnaros, 10) +
                       at(60'000, "ENCOUNTER_END" + boss + ",1"))
            .fights[0]
            .needsFullKit;
    };
    EXPECT_TRUE(needs_full_kit("9,40"));
    EXPECT_FALSE(needs_full_kit("1,5"));
}

TEST(Fights, KeepTheirGameWhenTheClientGoesOnToTheNext) {
    const auto fight = swing(0, anna, boar, 10) + swing(5'000, anna, boar, 10);
    // The heading in the log wins over the game that is passed. Without a heading the passed game
    // stands.
    const auto heading =
        at(0, "COMBAT_LOG_VERSION,9,ADVANCED_LOG_ENABLED,1,BUILD_VERSION,2.5.6,PROJECT_ID,5");
    EXPECT_EQ(analyze(heading + fight, Game::mists).game, Game::burning_crusade);
    EXPECT_EQ(analyze(fight, Game::mists).game, Game::mists);
}

TEST(Fights, MeasureAurasUntilTheyEnd) {
    const auto aura = [](int second,
                          const char* event,
                          const char* name,
                          const char* type = ",BUFF",
                          const std::string& caster = bert) {
        // The first letter makes the spell id, so Renew is 100 + 82 = 182. Names that begin with
        // the same letter would fall together.
        const auto id = std::to_string(100 + name[0]);
        return spell(1'000 * second, event, caster, anna, id + ",\"" + name + "\",0x2" + type);
    };
    // Uptime is measured over 100 s, whoever cast the buff. Renew runs from 0 to 80 without a gap,
    // as Anna's own is still there when Bert's ends at 40. The elixir is first seen when it is
    // removed at 30, so it counts from the start: 30 + 10 = 40 percent. The debuff is not among
    // the buffs.
    const auto log = analyze(
        start(0) + swing(0, ragnaros, anna, 1) +
        // Two priests have the same buff. Hers is still active when his ends.
        aura(0, "SPELL_AURA_APPLIED", "Renew") + aura(10, "SPELL_AURA_APPLIED", "Renew", ",BUFF", anna) +
        aura(40, "SPELL_AURA_REMOVED", "Renew") + aura(60, "SPELL_AURA_REFRESH", "Renew", ",BUFF", anna) +
        aura(80, "SPELL_AURA_REMOVED", "Renew", ",BUFF", anna) +
        // The buff is there before the fight, is lost after 30 seconds, and is back for the last 10.
        aura(30, "SPELL_AURA_REMOVED", "Elixir of the Mongoose") +
        aura(90, "SPELL_AURA_REFRESH", "Elixir of the Mongoose") +
        aura(50, "SPELL_AURA_APPLIED_DOSE", "Spirit of Zandalar", "") +
        aura(1, "SPELL_AURA_APPLIED", "Impending Doom", ",DEBUFF") + end(100'000));
    const auto& fighter = player(log.fights.at(0), "Anna");
    // Renew has three applications: two applied and one refreshed. The elixir has two: the one
    // from before the fight and the refresh at 90.
    EXPECT_EQ(write_json(fighter.buffs),
        R"([{"spellId":182,"name":"Renew","uptimePct":80.0,"applications":3,"isConsumable":false,"isWorldBuff":false},)"
        R"({"spellId":183,"name":"Spirit of Zandalar","uptimePct":50.0,"applications":1,"isConsumable":false,"isWorldBuff":true},)"
        R"({"spellId":169,"name":"Elixir of the Mongoose","uptimePct":40.0,"applications":2,"isConsumable":true,"isWorldBuff":false}])");
    EXPECT_THAT(fighter.consumables, ElementsAre("Elixir of the Mongoose"));
    EXPECT_THAT(fighter.worldBuffs, ElementsAre("Spirit of Zandalar"));
}

TEST(Fights, TellWhatLedToADeath) {
    std::string blows;
    // Fifteen blows, worth 1 to 15. A death keeps the last 14 events, so its list begins with the
    // blow of 2.
    for (int i = 1; i <= 15; ++i) blows += swing(20'000 + i, ragnaros, anna, i);
    // A death looks back 12'000 ms. For the one at 13'000 the blow at 1'000 is just inside. For
    // the one a millisecond later it is outside, and without any damage the killer is Environment.
    const auto log =
        analyze(start(0) + swing(1'000, ragnaros, anna, 9) + death(13'000, anna) + death(13'001, anna) +
                death(13'002, bert, "1") + blows + death(20'100, anna) + end(30'000));
    const auto& deaths = log.fights.at(0).deaths;
    ASSERT_EQ(deaths.size(), 3u);
    EXPECT_EQ(deaths[0].killingAmount, 9u);  // exactly 12 seconds earlier
    EXPECT_EQ(deaths[1].killingSource, "Environment");
    EXPECT_THAT(deaths[1].events, IsEmpty());
    ASSERT_EQ(deaths[2].events.size(), 14u);
    EXPECT_EQ(deaths[2].events.front().amount, 2u);
    EXPECT_EQ(deaths[2].killingAmount, 15u);
    EXPECT_EQ(log.fights[0].players.size(), 1u);  // a player who only falls unconscious does not take part
}

TEST(Fights, ListAtMost120Mechanics) {
    std::string log = start(0) + swing(0, anna, ragnaros, 1);
    // One more than the list holds. The player's own counter has no such limit and goes on to 121.
    for (int i = 0; i != 121; ++i)
        log += spell(i, "SPELL_INTERRUPT", anna, ragnaros, "1,\"Kick\",0x1,2,\"Inferno\",4");
    const auto fight = analyze(log + end(9'000)).fights.at(0);
    EXPECT_EQ(fight.mechanics.size(), 120u);
    EXPECT_EQ(fight.players.at(0).interrupts, 121u);
}

// The health, position and other values that advanced logging adds.
std::string state_of(
    const char* guid, const char* health, const char* place, const char* owner = "0000000000000000") {
    return std::string(guid) + "," + owner + "," + health + ",0,0,0,0,0,0,0,0," + place + ",0,60,";
}

// Consumables for Molten Core cannot be used in the Deadmines.
TEST(Fights, AreAdvisedByTheLevelOfTheirFoes) {
    const auto names_an_item = [](const std::string& level) {
        // The state begins with a comma and ends without one because swing puts it between the
        // target and the amount. It describes Ragnaros, and its last field is his level.
        const auto state =
            ",Creature-0-1-409-0-11502-02,0000000000000000,1,1,0,0,0,0,0,0,0,0,30.5,40,409,0," + level;
        const auto log =
            analyze(start(0) + swing(1'000, anna, ragnaros, 10) + swing(2'000, ragnaros, anna + state, 10) +
                    swing(2'500, ragnaros, anna + state, 10) + death(3'000, anna) + end(9'000));
        return log.fights.at(0).coachTips.at(0).marketQuery.has_value();
    };
    EXPECT_TRUE(names_an_item("63"));
    EXPECT_FALSE(names_an_item("20"));
}

TEST(Fights, KnowWhoBroughtTheDrums) {
    const auto hears = [](const std::string& who) {
        return spell(1'000, "SPELL_AURA_APPLIED", bert, who, "35476,\"Drums of Battle\",0x1,BUFF");
    };
    // Bert casts both auras. Anna has the buff too, but the consumable is credited to the one who
    // used it.
    const auto log = analyze(start(0) + hears(anna) + hears(bert) + swing(2'000, anna, ragnaros, 10) +
                                 swing(2'000, bert, ragnaros, 10) + end(9'000),
        Game::burning_crusade);
    EXPECT_THAT(player(log.fights.at(0), "Anna").consumables, IsEmpty());
    EXPECT_THAT(player(log.fights.at(0), "Bert").consumables, ElementsAre("Drums of Battle"));
}

TEST(Fights, ReplayWhereEveryoneStood) {
    const auto hit = [](int ms, const std::string& from, const std::string& to, const std::string& state) {
        return at(ms, "SWING_DAMAGE," + from + "," + to + "," + state + "10,-1,1,0,0,0,nil,nil,nil");
    };
    // A frame covers two seconds, and within it a later position replaces an earlier one: 3'999
    // wins over 2'000. The lines from 4'000 on must add no frame: one is on map 410, one describes
    // neither source nor target, and the one at 360'000 comes too late in the fight.
    const auto log = analyze(
        start(0) + hit(2'000, anna, ragnaros, state_of("Player-1-0A", "50,100", "1.5,-2.25,409")) +
        hit(2'500, ragnaros, anna, state_of("Creature-0-1-409-0-11502-02", "1,1", "30.5,40,409")) +
        hit(3'999,
            anna,
            ragnaros,
            state_of("Player-1-0A", "49,100", "2.5,-3.25,409")) +  // the latest of two seconds counts
        hit(4'000, anna, ragnaros, state_of("Player-1-0A", "48,100", "900,900,410")) +  // another map
        hit(4'100, anna, ragnaros, state_of("Player-1-0B", "48,100", "900,900,409")) +  // neither of the two
        hit(360'000, anna, ragnaros, state_of("Player-1-0A", "48,100", "900,900,409")) +
        end(400'000));
    const auto& fight = log.fights.at(0);
    EXPECT_EQ(write_json(fight.replayFrames),
        R"([{"offsetMs":2000,"samples":[{"actorName":"Anna","className":"Unknown","role":"dps","isBoss":false,"x":2.5,"y":-3.25,"hpPct":49},)"
        R"({"actorName":"Ragnaros","className":"","role":"dps","isBoss":true,"x":30.5,"y":40.0,"hpPct":100,"enemy":1}]}])");
    // The bounds come from the samples that were kept. Neither the replaced 1.5 nor the 900 of the
    // rejected lines may widen them.
    EXPECT_EQ(write_json(fight.replayBounds),
        R"({"uiMapId":409,"minX":2.5,"maxX":30.5,"minY":-3.25,"maxY":40.0,"zoneName":"Molten Core"})");
}

TEST(Fights, CallTrashABossOnlyWhereNobodyElseNamesThem) {
    const std::string hound = "Creature-0-1-409-0-11671-03,\"Core Hound\",0x10a48,0x0";
    const std::string barrow = "Creature-0-1-409-0-99-04,\"Barrow Guard\",0x10a48,0x0";
    const auto pack = [](int ms, const std::string& target) {
        return swing(ms, anna, target, 60'000) + swing(ms + 20'000, anna, target, 1) +
               death(ms + 20'000, target);
    };
    const auto trash = pack(0, hound) + pack(60'000, barrow);
    EXPECT_THAT(
        fights_of(trash), ElementsAre("Core Hound 0 20000 boss kill", "Barrow Guard 60000 20000 boss kill"));
    // By size alone, with 60'001 damage in 20 s, both packs are bosses. One ENCOUNTER_START shows
    // that the log names its bosses, and this also changes the packs before it, so they cannot be
    // judged for good until the rest of the log is known.
    EXPECT_THAT(fights_of(trash + start(100'000) + end(130'000)),
        ElementsAre(
            "Core Hound 0 20000 kill", "Barrow Guard 60000 20000 kill", "Ragnaros 100000 30000 boss kill"));
    // The log begins in the middle of a boss fight. The boss gives up and does not die.
    const auto log = analyze(swing(0, anna, barrow, 60'000) + end(20'000) + pack(60'000, barrow));
    const auto& [boss, guard] = std::tie(log.fights.at(0).summary, log.fights.at(1).summary);
    EXPECT_EQ(boss.encounterId, 672u);
    EXPECT_TRUE(boss.isBoss && boss.kill);
    EXPECT_FALSE(guard.isBoss);
}

TEST(Fights, KnowPetsThatWereCalledBeforeTheLog) {
    const auto bite = [](int ms, const std::string& target) {
        // The wolf's state names Player-1-0A as its owner, and there is no SPELL_SUMMON. At the
        // first bite no line has shown that player's name yet, so the 70 must reach Anna
        // afterwards: 70 + 30 = 100. The 90 after the amount does not count.
        const auto state = state_of("Pet-0-1-0-0-165189-01", "50,100", "5,5,409", "Player-1-0A");
        return at(ms, "SWING_DAMAGE," + wolf + "," + target + "," + state + "70,90,-1,1,0,0,0,nil,nil,nil");
    };
    // The log names the owner only later.
    const auto log =
        analyze(start(0) + bite(1'000, ragnaros) + swing(2'000, anna, ragnaros, 30) + end(9'000));
    const auto& fight = log.fights.at(0);
    EXPECT_EQ(player(fight, "Anna").damageDone, 100u);
    EXPECT_EQ(fight.players.size(), 1u);
    EXPECT_FALSE(fight.replayFrames.at(0).samples.at(0).isBoss);
}

TEST(Fights, CreditAShamanWithWhatHisTotemCalls) {
    const std::string totem = "Creature-0-1-0-0-15439-03,\"Fire Elemental Totem\",0x2112,0x0",
                      elemental = "Creature-0-1-0-0-15438-04,\"Greater Fire Elemental\",0x2112,0x0";
    // The elemental belongs to the totem and the totem to Anna, so ownership has to be followed
    // over two steps.
    const auto log =
        analyze(start(0) + spell(1'000, "SPELL_SUMMON", anna, totem, "2894,\"Fire Elemental Totem\",0x4") +
                spell(1'000, "SPELL_SUMMON", totem, elemental, "32982,\"Fire Elemental Totem\",0x4") +
                swing(2'000, elemental, ragnaros, 700) + end(9'000));
    EXPECT_EQ(log.fights.at(0).summary.totalDamage, 700u);
    EXPECT_EQ(player(log.fights.at(0), "Anna").damageDone, 700u);
}

// For example Razorgore: a player controls him to destroy his eggs, before the raid kills him.
TEST(Fights, CountDamageToABossWhoWasCharmed) {
    const auto strike = [](int ms, const std::string& target, const char* owner) {
        const auto state = state_of("Creature-0-1-409-0-11502-02", "50,100", "5,5,409", owner);
        return at(
            ms, "SWING_DAMAGE," + ragnaros + "," + target + "," + state + "70,90,-1,1,0,0,0,nil,nil,nil");
    };
    // While his state names Anna's id as the owner, the 70 by the boss are hers. The next state
    // has zeros there, so he is a foe again and her 30 against him count: 70 + 30 = 100.
    const auto log =
        analyze(start(0) + strike(1'000, boar, "Player-1-0A") + strike(2'000, anna, "0000000000000000") +
                swing(3'000, anna, ragnaros, 30) + end(9'000));
    EXPECT_EQ(player(log.fights.at(0), "Anna").damageDone, 100u);
}

TEST(Fights, CountDamageToWhatACurseCallsOutOfAPlayer) {
    const std::string fiend = "Creature-0-1-0-0-23498-03,\"Parasitic Shadowfiend\",0xa48,0x0";
    // The summon line has Anna as its source, which would make the fiend her pet. Bert's damage to
    // it must still count as damage to a foe.
    const auto log = analyze(start(0) + spell(1'000, "SPELL_SUMMON", anna, fiend, "41915,\"Summon\",0x20") +
                             swing(2'000, bert, fiend, 300) + end(9'000));
    EXPECT_EQ(log.fights.at(0).summary.totalDamage, 300u);
}

TEST(Fights, LeaveOutThoseBetweenPlayers) {
    // The blows against the wolf go far beyond 45'000 damage in 18 s, so a pet must not be
    // promoted to a boss. The message also differs from that for a log without any fight.
    const auto duel = swing(0, anna, bert, 10) + swing(9'000, bert, anna, 10) +
                      swing(9'000, bert, wolf, 90'000) + swing(30'000, bert, wolf, 90'000);
    try {
        analyze(duel);
        FAIL();
    } catch (const Failure& failure) {
        EXPECT_STREQ(
            failure.what(), "This combat log only has fights between players, which are not analysed.");
    }
}

TEST(Fights, BeginWithTheBuffsFromBefore) {
    const auto aura = [](int ms, const char* event, const char* name) {
        return spell(ms, event, bert, anna, std::string(name) + ",0x2,BUFF");
    };
    const auto hour = 3'600'000;
    // The pull is at three hours. The elixir from 0 is no longer counted then, the world buff
    // applied two hours before still is, and Renew ended after a millisecond. The world buff is
    // lost after 50 of 100 s.
    const auto log =
        analyze(aura(0, "SPELL_AURA_APPLIED", "17539,\"Greater Arcane Elixir\"") +
                aura(hour, "SPELL_AURA_APPLIED", "24425,\"Spirit of Zandalar\"") +
                aura(hour, "SPELL_AURA_APPLIED", "139,\"Renew\"") +
                aura(hour + 1, "SPELL_AURA_REMOVED", "139,\"Renew\"") + start(3 * hour) +
                // The flask was used before the log began. The game only writes the number of its spell.
                at(3 * hour,
                    "COMBATANT_INFO,Player-1-0A,1,198,0,(18,0,33),(),[(2311,76,(0,6933,0),(),())],"
                    "[Player-1-0B,17628,Player-1-0B,999999],0,0") +
                swing(3 * hour, anna, ragnaros, 1) +
                aura(3 * hour + 50'000, "SPELL_AURA_REMOVED", "24425,\"Spirit of Zandalar\"") +
                end(3 * hour + 100'000));
    // The last list of COMBATANT_INFO has pairs of caster and spell. 17628 is a known spell and
    // gets its name, while 999999 is left out. Nothing removes the flask, hence 100 percent.
    EXPECT_EQ(write_json(player(log.fights.at(0), "Anna").buffs),
        R"([{"spellId":17628,"name":"Supreme Power","uptimePct":100.0,"applications":1,"isConsumable":true,"isWorldBuff":false},)"
        R"({"spellId":24425,"name":"Spirit of Zandalar","uptimePct":50.0,"applications":1,"isConsumable":false,"isWorldBuff":true}])");
}

TEST(Fights, BelieveTheGameWhoIsWhat) {
    // The field after 1492 tells the spec: 64 is Frost and 63 is Fire. With 0, the spec of the
    // fight before stays. The spell has a German name and the number 1, so the class has to come
    // from this field.
    const auto described = [](int ms, const char* spec) {
        return start(ms) +
               at(ms, "COMBATANT_INFO,Player-1-0A,1,198,1492," + std::string(spec) + ",[(82563,1,1)],()") +
               spell(ms, "SPELL_DAMAGE", anna, ragnaros, "1,\"Feuerball\",0x4,2000,-1") + end(ms + 9'000);
    };
    const auto log =
        analyze(described(0, "64") + described(20'000, "63") + described(40'000, "0"), Game::retail);
    std::vector<std::string_view> specs;
    for (const auto& fight : log.fights) specs.push_back(player(fight, "Anna").specName);
    EXPECT_THAT(specs, ElementsAre("Frost", "Fire", "Fire"));
    EXPECT_EQ(log.participants.at(0).className, "Mage");
}

TEST(Fights, KnowWhomNoPotionWouldHaveSaved) {
    const auto intervention =
        spell(5'000, "SPELL_CAST_SUCCESS", anna, bert, "19752,\"Göttliches Eingreifen\",0x2");
    // The number 19752 must be enough to know the spell, as its name is German. Cast and death
    // belong together in either order if they are close: 10 ms apart they do, 4'000 ms apart they
    // do not. A killing blow by another player makes a death hopeless too, but one by herself does
    // not.
    struct {
        std::string events;
        bool isHopeless;
    } cases[] = {
        {swing(5'000, ragnaros, anna, 900) + death(5'000, anna), false},
        {intervention + death(5'010, anna), true},
        {death(5'000, anna) + intervention, true},
        {intervention + death(9'000, anna), false},
        {swing(5'000, bert, anna, 900) + death(5'000, anna), true},  // a charmed player
        {swing(5'000, anna, anna, 900) + death(5'000, anna), false},
    };
    for (const auto& [events, isHopeless] : cases) {
        const auto log = analyze(start(0) + swing(1'000, ragnaros, anna, 900) +
                                 swing(2'000, ragnaros, anna, 900) + events + end(20'000));
        EXPECT_EQ(log.fights.at(0).deaths.at(0).isHopeless, isHopeless) << events;
        EXPECT_EQ(log.fights[0].coachTips.empty(), isHopeless) << events;
    }
    const auto log =
        analyze(start(0) + swing(1'000, ragnaros, anna, 9'000) + death(1'000, anna) + end(9'000));
    EXPECT_TRUE(log.fights.at(0).coachTips.empty());  // died at once
}

TEST(Fights, CountNobodyAsIdleWhoWasNotThere) {
    const auto fight_from = [](int second) {
        std::string blows;
        for (; second != 100; ++second) blows += swing(1'000 * second, anna, ragnaros, 10);
        return blows;
    };
    const auto active = [](const std::string& events) {
        return player(analyze(start(0) + events + end(100'000)).fights.at(0), "Anna").activePct;
    };
    EXPECT_EQ(active(fight_from(0)), 100.0);
    EXPECT_EQ(active(fight_from(60)), 100.0);  // joined later, or was revived
    // The blow at 0 shows that she was there from the beginning, so the 60 s without action count
    // as idle. In the case above nothing shows her before 60.
    EXPECT_EQ(active(swing(0, ragnaros, anna, 10) + fight_from(60)), 40.0);
    EXPECT_EQ(active(fight_from(5)), 95.0);  // had to run to the boss
}

// Each channel lasts six seconds. Then it takes a moment until the next one begins.
TEST(Fights, CountAChannelAsActivity) {
    std::string wracks;
    // A round takes 6'200 ms: a cast, six ticks a second apart, and 200 ms of pause. The channel
    // alone would be 6.0 / 6.2 = 96.8 percent, so more than 98 means that the short pauses count
    // as activity too.
    for (int ms = 0; ms < 100'000; ms += 6'200) {
        wracks += spell(ms, "SPELL_CAST_SUCCESS", anna, ragnaros, "1316697,\"Wrack\",0x20");
        for (int tick = 1; tick <= 6; ++tick)
            wracks += spell(ms + 1'000 * tick,
                "SPELL_PERIODIC_DAMAGE",
                anna,
                ragnaros,
                "1316697,\"Wrack\",0x20,90,90,-1,32,0,0,0,nil,nil,nil");
    }
    const auto log = analyze(start(0) + wracks + end(100'000), Game::forever);
    EXPECT_GT(player(log.fights.at(0), "Anna").activePct, 98);
}

TEST(Fights, TellWhoDiedBeforeAnythingWasKnown) {
    // Nothing has shown Anna's class when she dies; the Frostbolt at 5'000 does. The death has to
    // get it afterwards.
    const auto log =
        analyze(start(0) + swing(0, ragnaros, anna, 1) + death(1'000, anna) +
                spell(5'000, "SPELL_CAST_SUCCESS", anna, ragnaros, "116,\"Frostbolt\",0x10") + end(9'000));
    EXPECT_EQ(log.fights.at(0).deaths.at(0).playerClass, "Mage");
}

TEST(Fights, TellPlayersOfOneNameApart) {
    const std::string other = "Player-2-0A,\"Anna-Stormwatch\",0x512,0x0";
    const auto cast = [](int ms, const std::string& from, const char* what) {
        return spell(ms, "SPELL_CAST_SUCCESS", from, ragnaros, std::string(what) + ",0x1");
    };
    const auto stand = [](const std::string& unit, const char* guid, const char* place) {
        return at(2'000,
            "SWING_DAMAGE," + unit + "," + ragnaros + "," + state_of(guid, "50,100", place) +
                "10,10,-1,1,0,0,0,nil,nil,nil");
    };
    // One Anna does 90 + 10 damage and the other 40 + 10. The casts that tell their classes come
    // after the death and the interrupt, so the classes there have to be filled in later, and by
    // id, as the short names are the same.
    const auto log = analyze(
        start(0) + swing(0, anna, ragnaros, 90) + swing(0, other, ragnaros, 40) +
        swing(0, bert, ragnaros, 5) + stand(anna, "Player-1-0A", "1.5,2.5,409") +
        stand(other, "Player-2-0A", "3.5,4.5,409") + death(3'000, other) +
        spell(3'500, "SPELL_INTERRUPT", other, ragnaros, "1,\"Kick\",0x1,2,\"Inferno\",4") +
        cast(4'000, anna, "116,\"Frostbolt\"") + cast(4'000, other, "12294,\"Mortal Strike\"") + end(9'000));
    std::vector<std::string> participants;
    for (const auto& [name, className, spec, role, damage, healing, deaths] : log.participants)
        participants.push_back(std::string(name) + " " + std::string(className) + " " +
                               std::to_string(damage) + " " + std::to_string(deaths));
    EXPECT_THAT(participants,
        ElementsAre("Anna-Emberfall Mage 100 0", "Anna-Stormwatch Warrior 50 1", "Bert Unknown 5 0"));

    const auto& fight = log.fights.at(0);
    EXPECT_EQ(fight.deaths.at(0).playerName, "Anna-Stormwatch");
    EXPECT_EQ(fight.deaths.at(0).playerClass, "Warrior");
    EXPECT_EQ(fight.mechanics.at(0).actorName, "Anna-Stormwatch");
    EXPECT_EQ(fight.mechanics.at(0).actorClass, "Warrior");
    // The first Anna stands at x = 1.5 and the second at 3.5, so the position tells which class to
    // expect.
    for (const auto& sample : fight.replayFrames.at(0).samples)
        EXPECT_EQ(sample.className, sample.x < 2 ? "Mage" : "Warrior") << sample.actorName;
}

// Until the client has loaded a player's name, it writes "Unknown" in its own language.
TEST(Fights, CallPlayersByTheNamesThatAreToldLater) {
    // The id is Anna's, so both lines of the stranger must end up with the name that is told at
    // 1'000: 90 + 10 = 100 damage.
    const std::string stranger = "Player-1-0A,\"Неизвестно\",0x512,0x0";
    const auto log = analyze(start(0) + swing(0, stranger, ragnaros, 90) + death(500, stranger) +
                             swing(1'000, anna, ragnaros, 10) + end(9'000));
    EXPECT_EQ(player(log.fights.at(0), "Anna").damageDone, 100u);
    EXPECT_EQ(log.fights[0].deaths.at(0).playerName, "Anna");
}

TEST(Fights, HealNothingOnALineThatWasCut) {
    const auto heal = [](const std::string& state) {
        return spell(1'000, "SPELL_HEAL", bert, anna, "10917,\"Flash Heal\",0x2," + state);
    };
    // The line ends within the target's state, before the amount. The 8'040'000 are health, and
    // taking them for the amount would give millions of healing.
    const auto log = analyze(start(0) + swing(0, anna, ragnaros, 1) +
                             heal("Player-1-0A,0000000000000000,8040000,8040000") + end(9'000));
    EXPECT_EQ(log.fights.at(0).summary.totalHealing, 0u);
}

TEST(Fights, HappenWhereTheirBossLives) {
    const auto zone = [](int ms, const char* name) {
        return at(ms, std::string("ZONE_CHANGE,1,\"") + name + "\",0");
    };
    const auto stand = [](int ms) {
        return at(ms,
            "SWING_DAMAGE," + anna + "," + ragnaros + "," + state_of("Player-1-0A", "50,100", "1.5,2.5,0") +
                "10,10,-1,1,0,0,0,nil,nil,nil");
    };
    // Both fights have the same boss, so their places depend on the ZONE_CHANGE before each.
    // Kalimdor is entered after the last fight and must not become the log's zone.
    const auto log =
        analyze(zone(0, "Molten Core") + start(0) + stand(0) + end(9'000) + zone(9'000, "Naxxramas") +
                start(10'000) + stand(10'000) + end(19'000) + zone(20'000, "Kalimdor"));
    EXPECT_EQ(log.zoneName, "Naxxramas");
    EXPECT_EQ(log.fights.at(0).replayBounds->zoneName, "Molten Core");
    EXPECT_EQ(log.title, "Molten Core & Naxxramas (2 Boss Kills)");

    // The title names zones with a kill. Naxxramas has just a wipe here and is left out.
    const auto wiped = analyze(zone(0, "Molten Core") + start(0) + end(9'000) + zone(9'000, "Naxxramas") +
                               start(10'000) + end(19'000, 0));
    EXPECT_EQ(wiped.title, "Molten Core (1 Boss Kills)");
}

// Everything that a part of the log needs to know from earlier parts: an owner, a class, a buff, a zone, a
// time.
TEST(Fights, AreTheSameHoweverTheLogIsCut) {
    const auto cast = [](int ms, const char* what) {
        return spell(ms, "SPELL_CAST_SUCCESS", anna, ragnaros, std::string(what) + ",0x1");
    };
    const auto pull = [&](int ms) {
        return start(ms) + swing(ms, wolf, ragnaros, 70) + swing(ms + 1, anna, ragnaros, 30) +
               swing(ms + 2, bert, boar, 5) + end(ms + 9'000) + swing(ms + 10'000, anna, boar, 5) +
               swing(ms + 16'000, anna, boar, 5);
    };
    // Later pulls depend on earlier lines: the summon makes the wolf Anna's, the elixir lasts
    // until 50'000, and the casts at 20'000 and 50'000 tell her spec. A part that begins behind
    // such a line must get this from the parts before it.
    auto log = at(0, "ZONE_CHANGE,409,\"Molten Core\",0") +
               spell(0, "SPELL_SUMMON", anna, wolf, "883,\"Call Pet\",0x1") +
               spell(0, "SPELL_AURA_APPLIED", bert, anna, "17538,\"Elixir of the Mongoose\",0x1,BUFF") +
               pull(1'000) + cast(20'000, "5308,\"Execute\"") + pull(30'000) +
               cast(50'000, "12294,\"Mortal Strike\"") +
               spell(50'000, "SPELL_AURA_REMOVED", bert, anna, "17538,\"Elixir of the Mongoose\",0x1,BUFF") +
               pull(60'000) + pull(90'000);
    // The second round adds a start on either side of New Year to the same log, so a part may
    // begin after the year has changed.
    for (const bool passesNewYear : {false, true}) {
        if (passesNewYear) {
            for (const char* time : {"12/31 23:59:00.000", "1/1 0:10:00.000"})
                log += std::string(time) + "  ENCOUNTER_START,672,\"Ragnaros\",9,40,409\n";
        }
        const auto whole = told(analyze(log));
        // Steps of 31 bytes put the cuts at many different places in a line, and the last one at
        // or behind the end of the log. {cut, cut + 1} makes a part of one byte.
        for (std::uint64_t cut = 1; cut < log.size() + 40; cut += 31) {
            const LogOrigin origin{Game::era, "", "", 2026};
            for (const auto& cuts : {std::vector{cut}, {cut, cut + 1}, {cut, cut + 300, cut + 1'500}})
                EXPECT_EQ(told(analyze(log, origin, cuts)), whole) << cut;
        }
    }
}

TEST(Fights, ReadOldLogsWithoutRaidFlags) {
    // A unit has three fields here instead of four. After two units, spell and amount stand two
    // places further left, so they cannot be read at the usual places.
    const std::string old_anna = "0x0000000000000001,\"Anna\",0x511",
                      old_boar = "0xF130000C1C000001,\"Elder Boar\",0x10a48";
    const auto log = analyze(
        at(0,
            "SPELL_DAMAGE," + old_anna + "," + old_boar + ",116,\"Frostbolt\",0x10,70,0,16,0,0,0,1,nil,nil") +
        swing(5'000, old_anna, old_boar, 30));
    const auto& mage = log.fights.at(0).players.at(0);
    EXPECT_EQ(mage.className, "Mage");
    EXPECT_EQ(mage.damageDone, 100u);
    EXPECT_EQ(mage.damageAbilities.at(0).crits, 1u);
}

TEST(Fights, CallASpellWithoutANameAnAttack) {
    // The first spell line has a number but no name. In the second, the open bracket keeps the
    // commas from splitting, so the rest is one field that is not a number and gives spell 0.
    // Neither does damage, so both come after Melee.
    const auto log =
        analyze(start(0) + swing(0, anna, ragnaros, 10) + spell(0, "SPELL_DAMAGE", anna, ragnaros, "116") +
                spell(0, "SPELL_DAMAGE", anna, ragnaros, "(117,\"Frostbolt\",0x10,5") + end(9'000));
    std::vector<std::string> spells;
    for (const auto& row : log.fights.at(0).players.at(0).damageAbilities)
        spells.push_back(std::to_string(row.spellId) + " " + std::string(row.name));
    EXPECT_THAT(spells, ElementsAre("1 Melee", "116 Attack", "0 Attack"));
}

TEST(Fights, CountOnlyLinesThatAreText) {
    // Neither \xFF nor \xC3 followed by ( is UTF-8, and such lines get no number. The empty line
    // does: it is 1, and the blows are 2 and 3.
    const auto log = analyze(
        "\xFF\n\n" + swing(0, anna, boar, 10) + "4/21 20:00:01.000  \xC3(\n" + swing(5'000, anna, boar, 10));
    EXPECT_EQ(log.fights.at(0).summary.rawStartLine, 2u);
    EXPECT_EQ(log.fights.at(0).summary.rawEndLine, 3u);
}

TEST(Fights, KeepTimelinesInTheirBounds) {
    // The first two seconds hold over 9'000'000'000'000 damage. Half of that does not fit into 32
    // bits, so the point stays at 2^32 - 1. From 20:00 to 0:30 are 16'200 s, which would make
    // 8'101 points, but the list ends at 1'800.
    const auto log = analyze(start(0) + swing(0, anna, ragnaros, 2'000'000'000) +
                             spell(0, "SPELL_DAMAGE", anna, ragnaros, "1,\"X\",0x1,9000000000000,0,1") +
                             swing(1'000, anna, ragnaros, 1) +
                             "4/22 0:30:00.000  ENCOUNTER_END,672,\"Ragnaros\",9,40,0\n");
    EXPECT_EQ(log.fights.at(0).timelineDps.size(), 1'800u);
    EXPECT_EQ(log.fights.at(0).timelineDps[0], 4'294'967'295u);
}

}  // namespace
}  // namespace tallowick
