#pragma once

#include <cstdint>
#include <optional>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "classes.h"
#include "game_tables.h"
#include "text_table.h"

// A log repeats a few thousand names several million times. So everything that depends on a name alone is
// only calculated once.
namespace tallowick {

enum class EventKind {
    other,
    heading,  // the event is about a map
    version,  // the event is about the game that writes the log
    combatant,
    zone_change,
    encounter_start,
    encounter_end,
    damage,
    environment,  // damage from a fall, lava and so on
    miss,
    heal,
    cast_start,
    cast,
    interrupt,
    dispel,
    unit_died,
    party_kill,
    aura,
    aura_removed,
    summon,
};

struct EventName {
    EventName(std::string_view text, std::uint32_t number);

    std::string_view text;
    EventKind kind;
    bool swing;      // the event has no spell
    bool has_spell;  // the event has its spell after the units
    bool combat;     // an attack that hit or missed; it starts a fight and keeps it open
    bool goesOn;     // damage without a new cast, such as a curse or thorns
    bool isThorns;   // damages attackers; usually another player has cast it
};

// A spell as events name it: id and name.
struct Spell {
    Spell(std::string_view text, std::uint32_t number, std::optional<Game> game);

    std::string_view text;
    std::uint32_t number;
    std::uint32_t id;
    std::string_view name;
    const ClassSpecRole* tells;  // what the spell tells about its caster
    SpellUse use;
    std::int64_t channelMs;  // how long the caster has to stand still after the cast
    bool buff = false;       // an event has said that it is a buff
    // The name with "Pet: " before it, made when a pet uses the spell for the first time.
    std::string_view petName = {};
};

struct Buff {
    std::string_view name;
    SpellUse use;
};

// A buff that a player got or lost, and the time of the last event about it.
struct BuffNews {
    std::uint32_t spellId;
    std::int64_t seenMs;
    bool lost = false;
    bool isOwn = false;  // cast by the player who has it
};

// What the game writes about a player at the start of a boss fight.
struct Description {
    const ClassSpecRole* who = nullptr;  // has at least the class
    TalentPoints points = {};
    std::optional<bool> hasWeaponOil = {};

    explicit operator bool() const { return who != nullptr || points != TalentPoints(); }
};

// What a log tells about a player.
struct UnitInfo {
    std::string_view name;
    std::string_view realm;
    Description described;                 // when a boss was last pulled
    const ClassSpecRole* casts = nullptr;  // the class from a spell between fights

    // Set after the whole log was read.
    std::string_view className = "Unknown";
    std::string_view role = "dps";
};

struct Unit {
    Unit(std::string_view guid, std::uint32_t number);

    std::string_view text;  // the GUID
    std::uint32_t number;
    std::uint32_t npc_id;
    bool player;
    bool npc;
    bool pet;                     // the pet of a player, even if the log does not tell of which one
    std::uint32_t level = 0;      // only set for creatures that the replay shows
    UnitInfo* info = nullptr;     // only set for players with a name or a description
    Unit* owner = nullptr;        // the player to whom the unit belongs
    bool called = false;          // it has an owner because it is a pet, not because it was charmed
    std::vector<BuffNews> buffs;  // of players

    // The last pull in which the unit appeared, and the number of its row there, counted from 1.
    std::uint64_t firstLineOfPull = 0;
    std::uint32_t row = 0;
    std::size_t sampleIndex = 0;  // where its last position is in its frame of the replay

    bool hostile() const { return npc && !pet && owner == nullptr; }
};

// A unit as events name it: GUID and name.
struct UnitMention {
    UnitMention(std::string_view text, std::uint32_t number);

    std::string_view text;
    std::string_view guid;
    std::string_view name;  // without the realm
    std::string_view realm;
    bool named;            // the log writes "nil" if the game can no longer see the unit
    Unit* unit = nullptr;  // set when the text appears for the first time
};

struct LogNames {
    explicit LogNames(std::optional<Game> game) : game(game) {}

    std::optional<Game> game;
    TextStore store;
    TextTable<EventName> events{store};
    TextTable<Spell, std::optional<Game>> spells{store, game};
    TextTable<Unit> units{store};
    TextTable<UnitMention> mentions{store};
    std::unordered_map<std::uint32_t, Buff> buffs;  // the spells that events have named, by id
    std::deque<UnitInfo> players;
    Spell& melee = spells["1,Melee"];

    Buff buff(std::uint32_t spellId) const;  // has no name if the log does not contain it
};

}  // namespace tallowick
