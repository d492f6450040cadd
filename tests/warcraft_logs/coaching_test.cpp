/*
 * Runs coach on a made-up pull and checks the advice that comes back. A Night starts out flawless,
 * a test spoils one or more things in it, and findings() builds the events, links them to the pull
 * and calls coach. An untouched Night yields a finding of severity "good", which is why many tests
 * look only at the first finding. Two tests call analyse_pull directly instead, with raw report
 * answers, to check the numbers that coaching starts from.
 */
#include "coaching.h"

#include <gmock/gmock.h>

#include <functional>
#include <set>

#include "consumables.h"
#include "prepared_raiders.h"
#include "text.h"

namespace tallowick {
namespace {

using testing::ElementsAre;

constexpr std::uint32_t shadowBolt = 25307, shadowTrance = 17941, amplifyCurse = 18288, analyzer = 1291101;

// A warlock's kill without any mistake, and a similar top log.
struct Night {
    // Own and top abilities are the same, the one enchant the top log has is on the own head slot,
    // and 99 percent activity is above the limit of 95. Nothing is left to criticise, so whatever
    // a test finds comes from its own change.
    Night() {
        pull.fight = {.bossName = "Gravemaw", .kill = true, .durationSec = 200, .activePct = 99};
        pull.fight.abilities = {{.name = "Drain Soul", .sharePct = 15, .casts = 12, .ticksPerCast = 4}};
        top.player = "Best";
        top.abilities = pull.fight.abilities;
        top.enchants = {{0, 2500}};
        gear[0] = {.id = 1, .permanentEnchant = 2500};
    }

    // Takes seconds and stores milliseconds, as the events do. A negative number puts the buff
    // before time zero, for instance -60 becomes -60000.
    void buff(double seconds, const char* type, std::uint32_t ability) {
        buffs.push_back({.timestamp = seconds * 1000, .type = type, .abilityGameID = ability});
    }
    // These casts carry no timestamp, so they suit only checks that count casts, not those that
    // ask when one happened.
    void cast(std::uint32_t ability, int times) {
        for (; times > 0; --times) casts.push_back({.type = "cast", .abilityGameID = ability});
    }

    // Links are set anew on each call, so a Night can be copied, changed and asked again. The
    // combatant pointer leads into the local events and must not be used after the return; in a
    // copied Night, pull.top leads to the old one until findings() runs.
    std::vector<WclFinding> findings() {
        PlayerEvents events({});
        events.combatants = {{.gear = gear, .auras = auras}};
        events.casts = casts;
        events.buffs = buffs;
        pull.top = isCompared ? &top : nullptr;
        pull.combatant = &events.combatants.front();
        pull.casts = events.casts;
        pull.buffs = events.buffs;
        // coach works on a copy of the pull. The notes are read from that copy, so they do not
        // pile up in the Night when it is asked twice.
        std::vector<AnalysedPull> pulls = {pull};
        auto coaching = coach({player, game}, events, pulls);
        notes = pulls.front().fight.pullNotes;
        return coaching.findings;
    }

    WclReportPlayer player{.className = "Warlock", .spec = "Affliction"};
    Game game = Game::forever;
    AnalysedPull pull;
    TopLog top;
    bool isCompared = true;
    Entries<report_answers::Gear> gear{1};
    Entries<report_answers::WornAura> auras{{.name = "Well Fed"}};
    std::vector<report_answers::Event> casts, buffs;
    std::vector<std::string> notes;
};

// Each row holds a change that just suffices for a finding and one that just does not, so moving a
// threshold in the coaching breaks a row here.
TEST(Coaching, EachFindingBeginsAtItsThreshold) {
    using Change = std::function<void(Night&)>;
    // Sets the total and the tally by spell together, as they describe the same misses. With 0 it
    // serves as a change that spoils nothing.
    const auto misses = [](std::uint32_t count) {
        return [=](Night& night) {
            night.pull.fight.missCount = count;
            night.pull.misses.add("Corruption", count);
        };
    };
    // The top log's share must reach 22 percent: at 21.9 even an own share of 0 is no finding. The
    // rows at the limit, 22 against 4 and 40 against 22, both lie 18 points apart, while 40
    // against 22.1 passes.
    const auto cleave = [](double top, double own) {
        return [=](Night& night) {
            night.pull.fight.topBenchmarkOffTargetPct = top;
            night.pull.fight.offTargetDamagePct = own;
        };
    };
    const auto charmed = [](std::uint32_t count) {
        return [=](Night& night) { night.pull.fight.friendlyCastCount = count; };
    };
    // The own aura has the id 0, so only its lower-case name can match: "supreme power" covers the
    // top log's "Supreme Power", and "well fed" does not.
    const auto consumable = [](const char* aura) {
        return [=](Night& night) {
            night.top.consumables = {{17628, "Supreme Power"}};
            night.pull.auras = {{0, aura}};
        };
    };
    // Without any auras from the combatant, the log does not tell what was used. Then the same
    // missing consumable must not be reported.
    const auto untold = [&](Night& night) {
        consumable("well fed")(night);
        night.auras.clear();
    };
    // The own value stays at 4 ticks per cast. A top value of 4.5 is still close enough, 4.6 is
    // not.
    const auto ticks = [](double top) {
        return [=](Night& night) { night.top.abilities[0].ticksPerCast = top; };
    };
    // The buff begins at second 5 and lasts as long as given. Windows of 3 and 17.4 seconds are
    // reported as cut short; 0.4 is too brief to count, and 18 is long enough.
    const auto window = [](double seconds) {
        return [=](Night& night) {
            night.buff(5, "applybuff", analyzer);
            night.buff(5 + seconds, "removebuff", analyzer);
        };
    };
    // The aura is known by its id alone, as its name is empty. One cast is enough for a pull of
    // 197 seconds and too few for one of 198.
    const auto amplified = [](double seconds) {
        return [=](Night& night) {
            night.pull.fight.durationSec = seconds;
            night.pull.auras = {{amplifyCurse, ""}};
            night.cast(amplifyCurse, 1);
        };
    };
    // Ten casts stand against one proc per second. Twelve procs are tolerated, the thirteenth
    // makes it a finding.
    const auto trances = [](int count) {
        return [=](Night& night) {
            night.cast(shadowBolt, 10);
            for (int at = 0; at < count; ++at) night.buff(at, "applybuff", shadowTrance);
        };
    };
    const auto active = [](double percent) {
        return [=](Night& night) { night.pull.fight.activePct = percent; };
    };
    const struct {
        const char* finding;
        Change enough, tooLittle;
    } cases[] = {
        {"Cleave & Target Priority", cleave(22, 4), cleave(21.9, 0)},
        {"Cleave & Target Priority", cleave(40, 22), cleave(40, 22.1)},
        {"Consumables & Pre-Pull", consumable("well fed"), consumable("supreme power")},
        {"Consumables & Pre-Pull", consumable("well fed"), untold},
        {"Consumables & Pre-Pull", [](Night& night) { night.top.hasWeaponOil = true; }, misses(0)},
        {"Gear & Hit Cap", misses(4), misses(3)},
        {"Gear & Hit Cap", [](Night& night) { night.gear[0].permanentEnchant.reset(); }, misses(0)},
        {"Survival & Mechanics", charmed(3), charmed(2)},
        {"Cast Efficiency & Cooldowns", ticks(4.6), ticks(4.5)},
        {"Cast Efficiency & Cooldowns", window(3), window(0.4)},
        {"Cast Efficiency & Cooldowns", window(17.4), window(18)},
        {"Cast Efficiency & Cooldowns", amplified(198), amplified(197)},
        {"Cast Efficiency & Cooldowns", trances(13), trances(12)},
        {"Cast Efficiency & Cooldowns", active(94.9), active(95)},
    };
    for (const auto& [finding, enough, tooLittle] : cases) {
        Night bad, good;
        enough(bad);
        tooLittle(good);
        const auto found = bad.findings();
        // Exactly one finding is demanded, so a change that also sets off another category fails
        // here. The assertion also guards front() against an empty list.
        ASSERT_EQ(found.size(), 1u) << finding;
        EXPECT_EQ(found.front().category, finding) << found.front().detail;
        EXPECT_EQ(good.findings().front().severity, "good") << finding;
    }
}

// The buff is gained a minute before the pull but is not among the pull's auras, so it counts as
// missing. The death checks rounding too: 120.5 is told as 121s, the 79.5 seconds left of 200 as
// 80s, and 250.5 as 251.
TEST(Coaching, TellsADeathAndWhatWentWithTheDemon) {
    Night night;
    auto& fight = night.pull.fight;
    fight.died = night.pull.isDeathCostly = true;
    fight.deathTimeSec = 120.5;
    fight.deathAbility = "Inferno";
    fight.estimatedDeathDpsLoss = 250.5;
    night.buff(-60, "applybuff", 18789);
    const auto findings = night.findings();
    ASSERT_EQ(findings.size(), 2u);
    EXPECT_THAT(findings[0].detail,
        testing::HasSubstr("Burning Shadow (Demonic Sacrifice +15%) (missed on 1/1 pulls)"));
    EXPECT_EQ(findings[1].title, "Early Deaths");
    EXPECT_EQ(findings[1].detail, "Died 1 time(s): Gravemaw (#0 at 121s to Inferno)");
    EXPECT_THAT(night.notes,
        ElementsAre(
            "Missing Burning Shadow (+15% Shadow) & no active pet!", "Died 80s before kill (~251 DPS lost)"));

    // Each round adds one summoning to a fresh copy. The absent buff is then no longer held
    // against the player, and only the death remains.
    for (const auto demon : {688, 691, 697, 712}) {  // one demon was summoned again
        auto other = night;
        other.cast(demon, 1);
        EXPECT_EQ(other.findings().size(), 1u) << demon;
    }
}

// Without a top log the only finding is a "note" that sums up the pull itself: auras with the
// number of pulls they were up on, and slots without an enchant.
TEST(Coaching, WithoutATopLogItSaysSoAndTellsWhatTheLogShows) {
    Night night;
    night.isCompared = false;
    night.gear[0].permanentEnchant.reset();
    const auto findings = night.findings();
    ASSERT_EQ(findings.size(), 1u);
    EXPECT_EQ(findings.front().severity, "note");
    EXPECT_EQ(findings.front().detail,
        "None of these pulls could be held against the log of a top player. Consumables up on your pulls: "
        "Well Fed (1/1). Without an enchant: Head.");
    EXPECT_THAT(findings.front().action, testing::EndsWith("once its kills are ranked."));
    // A parse percentage shows that the kill is ranked already, so the advice must no longer
    // promise a comparison once it is.
    night.pull.fight.parsePercent = 61;
    EXPECT_THAT(night.findings().front().action, testing::StartsWith("Your kills are ranked, but"));
}

// Buffs are recognised by their ids, whatever the report's language is.
TEST(Coaching, WhoeverAteIsToldOfNoOtherFood) {
    // The top log has a food and a flask. The own 17626 is another flask and settles the second,
    // so the outcome rests on the aura passed in: 18194 is food under another name and satisfies
    // "Well Fed", while the elixir 17538 does not.
    const auto missing = [](std::uint32_t own, const char* ownName) {
        Night night;
        night.top.consumables = {{24799, "Well Fed"}, {17628, "Supreme Power"}};
        night.pull.auras = {{own, ownName}, {17626, ""}};
        std::vector<std::string> items;
        for (const auto& finding : night.findings()) items.push_back(finding.detail);
        return items.front();
    };
    // These are words from the praise given when nothing is missing.
    EXPECT_THAT(missing(18194, "manaregeneration"), testing::HasSubstr("High active time"));
    EXPECT_THAT(
        missing(17538, "elixier des mungos"), testing::HasSubstr("you missed: Well Fed (missed on 1/1"));
}

// From Burning Crusade on, a flask replaces both a battle elixir and a guardian elixir.
TEST(Coaching, NobodyIsToldToDrinkWhatExcludesWhatTheyDrank) {
    constexpr std::uint32_t flask = 28520, battle = 28497, otherBattle = 33721, guardian = 28509;
    constexpr std::uint32_t mongoose = 17538, giants = 11405;  // in earlier games, they can be used together
    // The top log uses one consumable and the player another, whose name is left empty so that
    // only the ids and the game can decide. Any severity but "good" counts as being told.
    const auto isTold = [](std::uint32_t top, std::uint32_t own, Game game = Game::burning_crusade) {
        Night night;
        night.game = game;
        night.top.consumables = {{top, "Theirs"}};
        night.pull.auras = {{own, ""}};
        return night.findings().front().severity != "good";
    };
    EXPECT_FALSE(isTold(battle, flask));
    EXPECT_FALSE(isTold(flask, guardian));
    EXPECT_FALSE(isTold(battle, otherBattle));
    // A battle and a guardian elixir work side by side, so having one is no excuse for lacking the
    // other.
    EXPECT_TRUE(isTold(battle, guardian));
    EXPECT_FALSE(isTold(mongoose, flask));
    constexpr std::uint32_t nightfin = 18194, mageblood = 24363;  // both are called "Mana Regeneration"
    // An equal name is not enough to count as the same thing: the ids tell that these two can be
    // used together.
    EXPECT_TRUE(isTold(nightfin, mageblood, Game::era));
    EXPECT_TRUE(isTold(mongoose, giants, Game::era));
}

// Each of them against one who chose otherwise, and without anything. Their own logs are in another language.
TEST(Coaching, WhoeverIsPreparedHearsSo) {
    for (const auto& raider : prepared_raiders()) {
        Night night;
        night.game = raider.game;
        night.player = {.className = raider.className, .spec = raider.spec};
        night.pull.fight.heals = raider.role == "healer";
        for (const auto spell : raider.otherSpells) {
            const auto* known = find_consumable(raider.game, spell);
            // Stops before a null entry is read. It also vouches for the lookups further down,
            // which use the same ids without a check.
            ASSERT_NE(known, nullptr) << raider.name() << ' ' << spell;
            // Consumables for occasions are kept out of the top log, so the loop at the end does
            // not demand that they be reported as missing.
            if (!known->isForOccasions()) night.top.consumables.push_back({spell, std::string(known->name)});
        }
        // The copy must be taken before the auras are replaced below. Its spells all get one
        // meaningless name, so praise can only come from their ids.
        auto prepared = night;
        for (const auto spell : raider.spells) prepared.pull.auras.emplace(spell, "Trank");
        const auto findings = prepared.findings();
        EXPECT_EQ(findings.front().severity, "good") << raider.name() << ": " << findings.front().detail;

        // One foreign aura replaces "Well Fed". The list must not be empty, or the log would count
        // as not telling what was used and nothing would be reported.
        night.auras = {{.ability = 1, .name = "Schutz"}};
        const auto detail = night.findings().front().detail;
        // Only the first consumable of each kind has to appear in the text, since another of the
        // same kind would be an alternative to it and not a second thing to bring.
        std::set<std::string_view> kinds;
        for (const auto& [spell, name] : night.top.consumables) {
            const bool isFirst = kinds.insert(find_consumable(raider.game, spell)->kind).second;
            const std::string item(name_of_consumable(raider.game, spell, name));
            if (isFirst)
                EXPECT_THAT(detail, testing::HasSubstr(item + " (missed on 1/1 pulls)")) << raider.name();
        }
    }
}

// The log gives the name of the effect, such as "Health II", which no shop sells. The id leads to
// the item's name, and the items keep the top log's order.
TEST(Coaching, NamesWhatOneCanBuy) {
    Night night;
    night.game = Game::era;
    night.top.consumables = {{12174, "Agility"}, {3593, "Health II"}, {18194, "Mana Regeneration"}};
    EXPECT_THAT(night.findings().front().detail,
        testing::HasSubstr(
            "you missed: Scroll of Agility IV (missed on 1/1 pulls), Elixir of Fortitude (missed on "
            "1/1 pulls), Nightfin Soup (missed on 1/1 pulls)."));
}

// These ids are not in the list, so only the logged names are left to go by. The potion's name
// becomes a search term, the blessing's does not.
TEST(Coaching, WhatIsNewerThanTheListOfConsumablesHasAPriceAllTheSame) {
    Night night;
    night.top.consumables = {{999001, "Major Spellblasting Potion"}, {999002, "Blessing of Tea"}};
    EXPECT_THAT(night.findings().front().marketSearchTerms, ElementsAre("Major Spellblasting Potion"));
}

// The spec matters as well as the class: a Holy paladin is sent to an oil for casters, a
// Retribution paladin to the general wording.
TEST(Coaching, TellsWhatFitsTheWeapon) {
    const auto missing = [](const char* className, const char* spec) {
        Night night;
        night.player = {.className = className, .spec = spec};
        night.top.hasWeaponOil = true;
        return night.findings().front().detail;
    };
    EXPECT_THAT(missing("Paladin", "Holy"), testing::HasSubstr("Wizard Oil"));
    EXPECT_THAT(missing("Paladin", "Retribution"), testing::HasSubstr("Weapon Stone / Oil"));
    EXPECT_THAT(missing("Hunter", "Marksmanship"), testing::HasSubstr("Weapon Stone / Oil"));
}

// In Season of Discovery, runes are temporary enchants of other items.
TEST(Coaching, TakesNoRuneForAnOil) {
    // Slots count from 0, so 4 is the chest and 15 the main hand. The same temporary enchant
    // counts as a weapon oil only in the latter.
    const auto severity = [](std::size_t slot) {
        Night night;
        night.top.hasWeaponOil = true;
        night.gear.resize(18);
        night.gear[slot].temporaryEnchant = 6933;
        return night.findings().front().severity;
    };
    EXPECT_EQ(severity(4), "high");
    EXPECT_EQ(severity(15), "good");
}

// The title and action are put together from what was found. An enchant gap alone must not bring
// up hit; four misses add that part in front.
TEST(Coaching, SpeaksOfHitOnlyToThoseWhoMiss) {
    Night night;
    night.player = {.className = "Rogue"};
    night.gear[0].permanentEnchant.reset();
    EXPECT_EQ(night.findings().front().title, "Enchant Upgrades");
    EXPECT_EQ(night.findings().front().action, "Fill every slot that the top logs enchant.");
    night.pull.misses.add("Sinister Strike", 4);
    EXPECT_EQ(night.findings().front().title, "Full Misses (Under Hit Cap) & Enchant Upgrades");
    EXPECT_THAT(night.findings().front().action, testing::StartsWith("Prioritize hit"));
}

TEST(Coaching, SendsNobodyToTheSpellsOfAWarlock) {
    Night night;
    auto& fight = night.pull.fight;
    fight.died = night.pull.isDeathCostly = true;
    fight.deathTimeSec = 1;
    fight.deathAbility = "Inferno";
    night.top.abilities[0].ticksPerCast = 5;
    fight.topBenchmarkOffTargetPct = 40;
    night.pull.misses.add("Frostbolt", 9);
    night.top.hasWeaponOil = true;
    // All five categories are provoked at once. The warlock comes first to prove that warlock
    // advice does appear here, as otherwise the search for forbidden words below would pass on
    // empty ground.
    const auto ofWarlock = night.findings();
    ASSERT_EQ(ofWarlock.size(), 5u);
    EXPECT_THAT(ofWarlock.back().action, testing::HasSubstr("Life Tap"));

    for (const char* className : {"Mage", "Warrior", "Hunter", "Rogue", "Priest"}) {
        // Replacing the whole player also drops the spec, so the advice has only the class to go
        // by.
        night.player = {.className = className};
        for (const auto& finding : night.findings()) {
            for (const char* word :
                {"Life Tap", "Suppression", "Bane", "Wrack", "Demonic", "Death Coil", "SP"})
                EXPECT_THAT(finding.action, testing::Not(testing::HasSubstr(word))) << className;
        }
    }
}

// Values that were measured at level 60 do not hold in other games.
TEST(Coaching, TellsEachGameWhatIsTrueThere) {
    struct {
        Game game;
        std::string slots, oil;
        bool isOfLevel60, hasWrack = false;
    } cases[] = {
        {Game::retail,
            "Head, Shoulder, Chest, Legs, Feet, Rings, Main Hand",
            "Thalassian Phoenix Oil",
            false},
        {Game::mists, "Shoulder, Chest, Legs, Feet, Wrist, Hands, Back, Main Hand", "", false},
        {Game::burning_crusade,
            "Head, Shoulder, Chest, Legs, Feet, Wrist, Hands, Back, Main Hand",
            "Superior Wizard Oil",
            false},
        {Game::era,
            "Head, Shoulder, Chest, Legs, Feet, Wrist, Hands, Back, Main Hand",
            "Brilliant Wizard Oil",
            true},
        {Game::forever,
            "Head, Neck, Chest, Legs, Feet, Wrist, Hands, Back, Main Hand",
            "Brilliant Wizard Oil",
            true,
            true},
    };
    for (const auto& [game, slots, oil, isOfLevel60, hasWrack] : cases) {
        Night night;
        night.game = game;
        // All 18 slots hold an item without an enchant. The slots that get named therefore depend
        // only on what the game allows to be enchanted.
        night.gear.assign(18, {.id = 1});
        night.isCompared = false;
        EXPECT_THAT(night.findings().front().detail, testing::EndsWith("Without an enchant: " + slots + "."));

        night.isCompared = true;
        // With no enchants in the top log, the bare gear adds no search terms, and the oil is the
        // only thing left to buy. The low activity brings the cast advice, which comes last and
        // may mention Wrack.
        night.top.enchants.clear();
        night.top.hasWeaponOil = true;
        night.pull.fight.activePct = 80;
        const auto findings = night.findings();
        std::vector<std::string> items;
        for (const auto& finding : findings) {
            items.insert(items.end(), finding.marketSearchTerms.begin(), finding.marketSearchTerms.end());
            // Estimated gains rest on values from level 60, so every finding has one in those
            // games and none has one elsewhere.
            EXPECT_EQ(finding.estimatedDpsGain.has_value(), isOfLevel60) << finding.category;
        }
        // The joined list must equal the oil exactly, so a stray extra term fails too. For Mists
        // it is empty, as no oil is suggested there.
        EXPECT_EQ(join(items, ", "), oil);
        EXPECT_EQ(contains(findings.back().action, "Wrack"), hasWrack);
    }
}

TEST(Coaching, TakesNoHelpForAnAttackOnTeammates) {
    // Player 1 casts the spell four times at 2, who is also on the friendly list, and the table
    // credits the spell with damage. What varies is the name: spells that can heal as well as harm
    // must give 0, since such a cast at a teammate may be help.
    const auto attacks_with = [](const char* spell) {
        RaidReport report;
        report.friendlyIds = {1, 2};
        report.abilityNames = {{5, spell}};
        report_answers::PlayerEvents events;
        events.casts.emplace().data.assign(
            4, {.timestamp = 1000, .type = "cast", .sourceID = 1, .targetID = 2, .abilityGameID = 5});
        report_answers::Tables tables;
        tables["f0_pdmg"].emplace().data.emplace().entries = {{.name = spell, .total = 900}};
        const BossPull pull{.end = 60'000};
        return analyse_pull(report, {.id = 1}, pull, PlayerEvents(events), tables, nullptr)
            .fight.friendlyCastCount;
    };
    EXPECT_EQ(attacks_with("Shadow Bolt"), 4u);
    for (const auto* spell : {"Holy Shock", "Penance", "Living Flame", "Chi Wave"})
        EXPECT_EQ(attacks_with(spell), 0u) << spell;
}

TEST(Coaching, DamageIsOnlyLostIfThePlayerStaysDead) {
    // The player dies at 60 of 120 seconds. A cast at 59 leaves them dead to the end, one at 80
    // shows that they were raised, and then no loss is estimated although the death still counts.
    // The cast at 90 has another source and must not pass for a sign of life.
    const auto loses_damage = [](double lastCast) {
        report_answers::PlayerEvents events;
        events.deaths.emplace().data = {{.timestamp = 60'000, .type = "death", .targetID = 1}};
        events.casts.emplace().data = {{.timestamp = lastCast, .type = "cast", .sourceID = 1},
            {.timestamp = 90'000, .type = "cast", .sourceID = 7}};  // the player's pet
        report_answers::Tables tables;
        tables["f0_DamageDone"].emplace().data.emplace().entries = {{.id = 1, .total = 90'000}};
        const BossPull pull{.kill = true, .end = 120'000};
        const auto fight = analyse_pull({}, {.id = 1}, pull, PlayerEvents(events), tables, nullptr).fight;
        EXPECT_TRUE(fight.died);
        return fight.estimatedDeathDpsLoss.has_value();
    };
    EXPECT_TRUE(loses_damage(59'000));
    EXPECT_FALSE(loses_damage(80'000));
}

TEST(Coaching, SeverityOfMissesAndGaps) {
    // The first gap opens at slot 0 and the second at slot 4, the two slots the top log enchants.
    // Four misses or one gap are "medium", ten misses or two gaps are "high".
    const auto severity = [](std::uint32_t misses, std::size_t gaps) {
        Night night;
        night.pull.misses.add("Corruption", misses);
        night.top.enchants = {{0, 1}, {4, 1}};
        // resize only appends slots 1 to 4, so slot 0 keeps the item and enchant that Night gave
        // it.
        night.gear.resize(5, {.id = 1, .permanentEnchant = 1});
        for (const std::size_t slot : {0, 4}) {
            if (gaps > (slot ? 1u : 0u)) night.gear[slot].permanentEnchant.reset();
        }
        return night.findings().front().severity;
    };
    EXPECT_EQ(severity(4, 0), "medium");
    EXPECT_EQ(severity(10, 0), "high");
    EXPECT_EQ(severity(0, 1), "medium");
    EXPECT_EQ(severity(0, 2), "high");
}

}  // namespace
}  // namespace tallowick
