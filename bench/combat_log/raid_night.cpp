/*
 * Makes up a game's combat log: a seeded generator picks who does what to whom, and the picks
 * become text lines with times. play() makes the players once, then walks through the raids and
 * their fights. Each fight() moves the clock forward and has act() choose one event at a time. The
 * lines end in write_line(), which stamps them, gathers them in a buffer and passes that to the
 * caller's function. The methods share the generator, the clock and the count of bytes left, so
 * one roll more or fewer changes the log after it.
 */
#include "raid_night.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <iterator>
#include <random>
#include <string>
#include <vector>

namespace tallowick {
namespace {

struct Spell {
    int id;
    const char* name;
};

struct PlayerClass {
    std::array<Spell, 4> casts;
    bool heals;
};

// A player's row is his index modulo 10, and other code relies on the order: gather() gives pets
// to players of row 5, and strike() mostly hits player 1, who has row 1. A new or moved row needs
// changes there and wherever the modulo is taken.
constexpr PlayerClass classes[] = {
    {{{{23881, "Bloodthirst"}, {11597, "Sunder Armor"}, {20662, "Execute"}, {1680, "Whirlwind"}}}, false},
    {{{{25286, "Heroic Strike"}, {355, "Taunt"}, {23925, "Shield Slam"}, {11601, "Revenge"}}}, false},
    {{{{25304, "Frostbolt"}, {25306, "Fireball"}, {10207, "Scorch"}, {12472, "Cold Snap"}}}, false},
    {{{{25307, "Shadow Bolt"}, {11672, "Corruption"}, {17926, "Death Coil"}, {11713, "Curse of Agony"}}},
        false},
    {{{{11294, "Sinister Strike"}, {31016, "Eviscerate"}, {6774, "Slice and Dice"}, {11337, "Poison"}}},
        false},
    {{{{20904, "Aimed Shot"}, {25294, "Multi-Shot"}, {25295, "Serpent Sting"}, {75, "Auto Shot"}}}, false},
    {{{{10917, "Flash Heal"}, {25314, "Greater Heal"}, {25315, "Renew"}, {10901, "Power Word: Shield"}}},
        true},
    {{{{25357, "Healing Wave"}, {10623, "Chain Heal"}, {10468, "Lesser Healing Wave"}, {331, "Riptide"}}},
        true},
    {{{{25297, "Healing Touch"}, {9858, "Regrowth"}, {25299, "Rejuvenation"}, {29166, "Innervate"}}}, true},
    {{{{25292, "Holy Light"}, {19943, "Flash of Light"}, {20930, "Holy Shock"}, {10308, "Cleanse"}}}, true},
};

constexpr Spell buffs[] = {
    {17538, "Elixir of the Mongoose"},
    {17626, "Flask of the Titans"},
    {22888, "Rallying Cry of the Dragonslayer"},
    {24425, "Spirit of Zandalar"},
    {10157, "Arcane Intellect"},
    {9885, "Mark of the Wild"},
    {25290, "Greater Blessing of Wisdom"},
    {18194, "Well Fed"},
    {16609, "Warchief's Blessing"},
    {12970, "Flurry"},
    {12536, "Clearcasting"},
};

constexpr Spell potions[] = {
    {17534, "Major Healing Potion"}, {17531, "Major Mana Potion"}, {16666, "Demonic Rune"}};

struct Boss {
    int encounter;
    int npc;
    const char* name;
};

struct Raid {
    int map;
    const char* zone;
    // All four places must be filled: play() visits each one, and a place left out would have a
    // null name.
    std::array<Boss, 4> bosses;
    std::array<const char*, 3> trash;
};

constexpr Raid raids[] = {
    {409,
        "Molten Core",
        {{{663, 12118, "Lucifron"},
            {664, 11982, "Magmadar"},
            {668, 12056, "Baron Geddon"},
            {672, 11502, "Ragnaros"}}},
        {"Molten Giant", "Core Hound", "Firelord"}},
    {469,
        "Blackwing Lair",
        {{{610, 12435, "Razorgore the Untamed"},
            {611, 13020, "Vaelastrasz the Corrupt"},
            {614, 14601, "Ebonroc"},
            {617, 11583, "Nefarian"}}},
        {"Death Talon Wyrmguard", "Blackwing Technician", "Death Talon Captain"}},
    {533,
        "Naxxramas",
        {{{1107, 15956, "Anub'Rekhan"},
            {1118, 16028, "Patchwerk"},
            {1115, 16011, "Loatheb"},
            {1114, 15990, "Kel'Thuzad"}}},
        {"Crypt Reaver", "Patchwork Golem", "Death Knight Captain"}},
};

// attack() puts the same values behind whichever name it draws, so the names in one list must
// share their fields. A repeated name is drawn more often: three of these four places give
// SPELL_DAMAGE.
constexpr const char* hits[] = {"SPELL_DAMAGE", "SPELL_DAMAGE", "SPELL_DAMAGE", "RANGE_DAMAGE"};
constexpr const char* misses[] = {"SPELL_MISSED", "RANGE_MISSED", "SPELL_PERIODIC_MISSED"};
constexpr const char* renewals[] = {"SPELL_AURA_REFRESH", "SPELL_AURA_APPLIED_DOSE"};

// Stands where a unit's four values would be when an event has no source or no target. The name is
// nil without quotes.
constexpr const char* nobody = "0000000000000000,nil,0x80000000,0x80000000";

// Each result must stay below 1,024 bytes: snprintf returns the length of the whole text even when
// it cuts it, and the string is built with that length. The values go through C varargs, so texts
// have to be passed as const char*.
template <class... Values>
std::string text_of(const char* form, Values... values) {
    char text[1'024];
    return {text, static_cast<std::size_t>(std::snprintf(text, sizeof text, form, values...))};
}

struct Unit {
    std::string guid;
    std::string text;  // GUID, name and flags, as log lines have them
    // At least 1, since state() takes a remainder by it.
    int health;
    float x;
    float y;
};

// The end of a damage event: the amount, the amount before armour, the overkill, and whether it was a
// critical hit.
std::string blow(int amount, int overkill, int school, const char* crit = "nil", const char* glancing = "nil",
    const char* crushing = "nil") {
    // The second amount is a quarter higher, in whole numbers: 200 gives 250, and 18 gives 22. An
    // overkill of -1 means none, so blow(200, -1, 1) is "200,250,-1,1,0,0,0,nil,nil,nil".
    return text_of(
        "%d,%d,%d,%d,0,0,0,%s,%s,%s", amount, amount * 5 / 4, overkill, school, crit, glancing, crushing);
}

class RaidNight {
public:
    // The function is kept by reference and must outlive this object. write_raid_night() uses the
    // object within one expression, so its own parameter lives long enough.
    RaidNight(std::uint64_t seed, std::uint64_t bytes, const std::function<void(std::string_view)>& write)
        : random_(seed), left_(bytes), write_(write) {}

    void play();

private:
    // A remainder is used because the standard distributions give other numbers in each library.
    int roll(std::size_t sides) { return static_cast<int>(random_() % sides); }
    // Gives a reference into the list, not a copy. The list must not be empty, because roll(0)
    // would divide by zero.
    template <class List>
    auto& any_of(List& list) {
        return list[roll(std::size(list))];
    }

    // Values may point into temporary strings, as with state(unit).c_str(). Those live until the
    // end of the calling expression, and the text is finished before that.
    template <class... Values>
    void line(const char* event, const Unit& from, const Unit& to, const char* form, Values... values) {
        write_line(std::string(event) + "," + from.text + "," + to.text + "," + text_of(form, values...));
    }
    void write_line(std::string_view event);

    void gather();
    Unit creature(int npc, const char* name, int health);
    std::string state(const Unit& unit);
    void fight(std::vector<Unit> enemies, int seconds);
    void act(std::vector<Unit>& enemies);
    void attack(int player, const Unit& enemy);
    void heal(int player);
    void strike(const Unit& enemy);
    void do_something_rare(const Unit& player, const Unit& enemy);

    std::mt19937_64 random_;
    std::uint64_t left_;
    const std::function<void(std::string_view)>& write_;
    std::string text_;
    // In milliseconds, starting at 20:00. It is only ever increased, so the lines are in order of
    // time.
    std::int64_t now_ = 20 * 3'600'000;  // time since midnight of the first day
    // creature() and state() read the map from here, so it may change only after the last fight of
    // a raid.
    const Raid* raid_ = raids;
    std::vector<Unit> players_;
    std::vector<Unit> pets_;
    const Unit nobody_{"", nobody, 1, 0, 0};
    int spawned_ = 0;
};

void RaidNight::write_line(std::string_view event) {
    // Days run from 1 to 28 and months from 3 to 11, so each date exists without a calendar. At 25
    // hours, now_ is 90,000,000, which is day 1 and 3,600,000 ms: "3/2/2026 01:00:00.0001". The
    // last digit is fixed text after the milliseconds.
    const int day = static_cast<int>(now_ / 86'400'000), ms = static_cast<int>(now_ % 86'400'000);
    text_ += text_of("%d/%d/2026 %02d:%02d:%02d.%03d1  ",
        3 + day / 28 % 9,
        1 + day % 28,
        ms / 3'600'000,
        ms / 60'000 % 60,
        ms / 1'000 % 60,
        ms % 1'000);
    text_.append(event).append("\r\n");
    // Waits for 1 MiB or for as much as is still wanted. Once left_ is 0 nothing is held back:
    // each further line goes out by itself, beyond the wanted size.
    if (text_.size() < 1 << 20 && text_.size() < left_) return;
    // The callee may use the text only during this call, because the buffer is cleared right after
    // it.
    write_(text_);
    // The buffer can hold more than left_, and without the minimum the unsigned count would wrap
    // around to a huge number.
    left_ -= std::min<std::uint64_t>(left_, text_.size());
    text_.clear();
}

// Fills players_ before pets_, because each summon line names its owner: player 5, 15 or 25.
void RaidNight::gather() {
    constexpr const char* beginnings[] = {
        "Thal", "Mor", "Brann", "Syl", "Grim", "Ael", "Kor", "Ysé", "Tør", "Vex"};
    constexpr const char* endings[] = {"dor", "wyn", "gash", "ria"};
    for (int i = 0; i != 40; ++i) {
        const auto guid = text_of("Player-4391-%08X", 0x01A2B3C4 + 977 * i);
        // The remainder picks the first half of the name and the quotient the second, so all 40
        // names differ: player 13 is "Sylwyn".
        const auto text = text_of(
            "%s,\"%s%s-Emberfall-EU\",0x514,0x80000000", guid.c_str(), beginnings[i % 10], endings[i / 10]);
        players_.push_back({guid, text, 100, roll(2'000) / 10.f - 50, roll(2'000) / 10.f + 800});
    }
    for (int i = 0; i != 3; ++i) {
        const auto guid = text_of("Pet-0-4391-409-10010-165189-01%08X", 0xAB12 + i);
        pets_.push_back({guid, guid + text_of(",\"Wolf%d\",0x1114,0x80000000", i), 4'000, 10, 820});
        line("SPELL_SUMMON", players_[5 + 10 * i], pets_.back(), "883,\"Call Pet\",0x1");
    }
}

Unit RaidNight::creature(int npc, const char* name, int health) {
    // spawned_ counts on through all raids, so a boss met again in a later round has a new GUID.
    // The first creature's ends in 00001A3F1C.
    const auto guid = text_of("Creature-0-4391-%d-10010-%d-%010X", raid_->map, npc, 0x1A3F1C + spawned_++);
    const auto text = guid + ",\"" + name + "\",0x10a48,0x80000000";
    return {guid, text, health, roll(500) / 10.f + 30, roll(500) / 10.f + 850};
}

// The unit's health, place and other values, which the game only writes with advanced logging.
std::string RaidNight::state(const Unit& unit) {
    // Health is not tracked: each line rolls a new value from 1 to the maximum. The place is the
    // unit's own plus up to 19.9 on each axis, and the last roll gives 0 to 6.2830, just less than
    // a full turn in radians.
    return text_of("%s,0000000000000000,%d,%d,%d,%d,%d,0,0,1,%d,1000,0,%.2f,%.2f,%d,%.4f,63",
        unit.guid.c_str(),
        1 + roll(unit.health),
        unit.health,
        900 + roll(900),
        roll(600),
        2'000 + roll(5'000),
        roll(1'000),
        unit.x + roll(200) / 10.f,
        unit.y + roll(200) / 10.f,
        raid_->map,
        roll(62'831) / 10'000.f);
}

void RaidNight::attack(int player, const Unit& enemy) {
    const auto& unit = players_[player];
    const auto [id, name] = any_of(classes[player % 10].casts);
    // The amount and the critical hit are rolled before the kind of event, even for kinds that use
    // neither. Moving them into the cases would change the log of every seed.
    const int amount = 100 + roll(2'500);
    const char* crit = roll(4) ? "nil" : "1";
    switch (roll(12)) {
        // The second roll happens only if the first gives 0, so half of these are dodges, a
        // quarter parries and a quarter misses.
        case 0:
            return line("SWING_MISSED",
                unit,
                enemy,
                "%s,nil",
                roll(2)   ? "DODGE"
                : roll(2) ? "PARRY"
                          : "MISS");
        case 1:
            return line(any_of(misses), unit, enemy, "%d,\"%s\",0x1,RESIST,nil,ST", id, name);
        case 2:
        case 3:
            return line("SPELL_CAST_SUCCESS", unit, enemy, "%d,\"%s\",0x1,%s", id, name, state(unit).c_str());
        case 4:
            return line("SPELL_CAST_START", unit, nobody_, "%d,\"%s\",0x1", id, name);
        case 5:
            return line("SPELL_PERIODIC_DAMAGE",
                unit,
                enemy,
                "%d,\"%s\",0x20,%s,%s,ST",
                id,
                name,
                state(enemy).c_str(),
                blow(amount / 3, -1, 32).c_str());
        case 6:
        case 7:
        case 8:
            return line("SWING_DAMAGE",
                unit,
                enemy,
                "%s,%s",
                state(unit).c_str(),
                blow(amount / 2, -1, 1, crit, roll(4) ? "nil" : "1").c_str());
        default:
            return line(any_of(hits),
                unit,
                enemy,
                "%d,\"%s\",0x1,%s,%s,%s",
                id,
                name,
                state(enemy).c_str(),
                blow(amount, roll(50) ? -1 : amount / 4, 4, crit).c_str(),
                roll(5) ? "ST" : "AOE");
    }
}

// The aura events draw from the buffs, the others from the player's own spells. No auras are
// remembered, so one can be refreshed or removed without an earlier line that applied it. The
// target may be the healer himself.
void RaidNight::heal(int player) {
    const auto& unit = players_[player];
    const auto& target = any_of(players_);
    const auto [id, name] = any_of(classes[player % 10].casts);
    const auto& buff = any_of(buffs);
    const int amount = 500 + roll(3'000);
    switch (roll(10)) {
        case 0:
            return line(
                "SPELL_CAST_SUCCESS", unit, target, "%d,\"%s\",0x2,%s", id, name, state(unit).c_str());
        case 1:
            return line("SPELL_AURA_APPLIED", unit, target, "%d,\"%s\",0x2,BUFF", buff.id, buff.name);
        case 2:
            return line(any_of(renewals), unit, target, "%d,\"%s\",0x2,BUFF", buff.id, buff.name);
        case 3:
            return line("SPELL_AURA_REMOVED", unit, target, "%d,\"%s\",0x2,BUFF", buff.id, buff.name);
        case 4:
            return line("SPELL_ENERGIZE",
                unit,
                target,
                "%d,\"%s\",0x2,%s,50.0000,0.0000,0,1000",
                id,
                name,
                state(target).c_str());
        // Overhealing is either nothing or a fixed share that stays below the heal. With an amount
        // of 1,000, a periodic heal gives 250 with 0 or 200 too much, and a direct one gives 1,000
        // with 0 or 500 too much.
        case 5:
        case 6:
            return line("SPELL_PERIODIC_HEAL",
                unit,
                target,
                "%d,\"%s\",0x2,%s,%d,%d,%d,0,nil",
                id,
                name,
                state(target).c_str(),
                amount / 4,
                amount / 4,
                roll(2) * amount / 5);
        default:
            return line("SPELL_HEAL",
                unit,
                target,
                "%d,\"%s\",0x2,%s,%d,%d,%d,0,%s",
                id,
                name,
                state(target).c_str(),
                amount,
                amount,
                roll(2) * amount / 2,
                roll(5) ? "nil" : "1");
    }
}

void RaidNight::strike(const Unit& enemy) {
    // Player 1 is hit in two of three cases, and now and then by the random pick as well, which
    // makes 27 in 40 altogether. Both branches are references, so no unit is copied.
    const auto& target = roll(3) ? players_[1] : any_of(players_);
    switch (roll(8)) {
        case 0:
            return line("SPELL_DAMAGE",
                enemy,
                target,
                "19698,\"Inferno\",0x4,%s,%s,AOE",
                state(target).c_str(),
                blow(500 + roll(900), -1, 4).c_str());
        // Source and target change places here, because the shield of the player hurts the enemy.
        case 1:
            return line("DAMAGE_SHIELD",
                target,
                enemy,
                "9910,\"Thorns\",0x8,%s,%s,ST",
                state(enemy).c_str(),
                blow(18, -1, 8).c_str());
        case 2:
            return line("SWING_MISSED", enemy, target, "PARRY,nil");
        case 3:
            return line("SPELL_AURA_APPLIED", enemy, target, "19702,\"Impending Doom\",0x20,DEBUFF");
        case 4:
            return line("ENVIRONMENTAL_DAMAGE",
                nobody_,
                target,
                "%s,Lava,%s",
                state(target).c_str(),
                blow(200, 0, 4).c_str());
        // One hit in six is crushing. That is the last parameter of blow(), so the two before it
        // have to be written out as nil.
        default:
            return line("SWING_DAMAGE",
                enemy,
                target,
                "%s,%s",
                state(enemy).c_str(),
                blow(400 + roll(1'800), -1, 1, "nil", "nil", roll(6) ? "nil" : "1").c_str());
    }
}

void RaidNight::do_something_rare(const Unit& player, const Unit& enemy) {
    const auto& potion = any_of(potions);
    switch (roll(8)) {
        case 0:
            return line("SPELL_INTERRUPT", player, enemy, "1769,\"Kick\",0x1,19702,\"Impending Doom\",32");
        case 1:
            return line("SPELL_DISPEL",
                player,
                any_of(players_),
                "988,\"Dispel Magic\",0x2,19702,\"Impending Doom\",32,DEBUFF");
        case 2:
            return line(
                "SPELL_STOLEN", player, enemy, "30449,\"Spellsteal\",0x40,20616,\"Frost Armor\",16,BUFF");
        // The comparison gives a bool, which varargs pass as an int, so it fits %d: 1 for about
        // one death in ten. Nothing marks the player as dead, and later events can still pick him.
        case 3:
            return line("UNIT_DIED", nobody_, player, "%d", roll(10) == 0);
        case 4:
            return line("SPELL_RESURRECT", any_of(players_), player, "20748,\"Rebirth\",0x8");
        default:
            return line("SPELL_CAST_SUCCESS", player, nobody_, "%d,\"%s\",0x1", potion.id, potion.name);
    }
}

void RaidNight::act(std::vector<Unit>& enemies) {
    const auto& enemy = any_of(enemies);
    const int player = roll(players_.size());
    // Each limit below relies on the earlier ones having returned. Of 1,000 events, about 3 are
    // rare, 177 are strikes by enemies, 50 come from pets and 770 from players, of whom 16 of 40
    // heal.
    const int kind = roll(1'000);
    if (kind < 3) return do_something_rare(players_[player], enemy);
    if (kind < 180) return strike(enemy);
    if (kind < 230) {
        return line("SWING_DAMAGE",
            any_of(pets_),
            enemy,
            "%s,%s",
            state(enemy).c_str(),
            blow(50 + roll(90), -1, 1).c_str());
    }
    classes[player % 10].heals ? heal(player) : attack(player, enemy);
}

void RaidNight::fight(std::vector<Unit> enemies, int seconds) {
    // A step is 0 to 13 ms, on average 6.5, so a second has about 154 events, and neighbouring
    // lines can share a time. When the bytes run out the loop ends early, but the deaths below are
    // still written.
    for (const auto end = now_ + 1'000 * seconds; now_ < end && left_ != 0; now_ += roll(14)) act(enemies);
    for (const auto& enemy : enemies) {
        line("PARTY_KILL", players_[0], enemy, "0");
        line("UNIT_DIED", nobody_, enemy, "0");
    }
}

void RaidNight::play() {
    // Has to be the first line of the log, so it comes before gather(), which writes the summons.
    write_line("COMBAT_LOG_VERSION,9,ADVANCED_LOG_ENABLED,1,BUILD_VERSION,1.15.8,PROJECT_ID,2");
    gather();
    // Looks at the count only between raids. If it reaches 0 within one, the remaining fights have
    // no events, but their starts, deaths and ends are still written, so the last raid is
    // complete.
    while (left_ != 0) {
        write_line(text_of("ZONE_CHANGE,%d,\"%s\",0", raid_->map, raid_->zone));
        for (const auto& [encounter, npc, name] : raid_->bosses) {
            std::vector<Unit> pack;
            // The ids of weaker enemies are rolled from 11,600 to 11,689, so the same name can
            // appear with different ids.
            for (const char* trash : raid_->trash) pack.push_back(creature(11'600 + roll(90), trash, 40'000));
            fight(pack, 30 + roll(60));
            // The pauses before and after a boss and the hour after a raid add no lines. They
            // carry the clock past midnight, so that long logs have several dates.
            now_ += 40'000;

            write_line(text_of("ENCOUNTER_START,%d,\"%s\",9,40,%d", encounter, name, raid_->map));
            for (const auto& player : players_) {
                write_line("COMBATANT_INFO," + player.guid +
                           ",0,120,80,300,40,0,(1,2,3),[(16866,88,(),()),(18404,78,(),())],[]");
            }
            fight({creature(npc, name, 1'500'000)}, 120 + roll(240));
            // Reports success in three of four cases.
            write_line(text_of("ENCOUNTER_END,%d,\"%s\",9,40,%d,250000", encounter, name, roll(4) != 0));
            now_ += 60'000;
        }
        now_ += 3'600'000;
        // Starts over after the last raid, so the table sets no limit to the length of the log.
        raid_ = raid_ + 1 == std::end(raids) ? raids : raid_ + 1;
    }
}

}  // namespace

// Even with bytes at 0, the version line and the three summons are written, because play() first
// looks at the count after them.
void write_raid_night(
    std::uint64_t seed, std::uint64_t bytes, const std::function<void(std::string_view text)>& write) {
    RaidNight(seed, bytes, write).play();
}

}  // namespace tallowick
