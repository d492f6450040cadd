#pragma once

#include <cstdint>
#include <optional>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "classes.h"
#include "game_tables.h"
#include "text_table.h"

// A log repeats a few thousand names some million times. Whatever a name alone decides is found out once.
namespace tallowick {

enum class EventKind {
    other,
    heading,  // tells about a map
    version,  // of the game that writes the log
    combatant,
    zone_change,
    encounter_start,
    encounter_end,
    damage,
    environment,  // a fall, lava and the like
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
    bool swing;      // carries no spell
    bool has_spell;  // names the spell behind the units
    bool combat;     // a blow or a miss, which opens fights and keeps them going
    bool goesOn;     // by itself, once it was cast: ticks and thorns
    bool isThorns;   // hurts whoever strikes; mostly another player has cast it
};

// A spell as events name it: id and name.
struct Spell {
    Spell(std::string_view text, std::uint32_t number, std::optional<Game> game);

    std::string_view text;
    std::uint32_t number;
    std::uint32_t id;
    std::string_view name;
    const ClassSpecRole* tells;  // of whoever casts it
    SpellUse use;
    std::int64_t channelMs;         // how long one has to stand still for it after the cast
    bool buff = false;              // an event called it one
    std::string_view petName = {};  // "Pet: …", made when a pet first uses it
};

struct Buff {
    std::string_view name;
    SpellUse use;
};

// A buff that a player got or lost, and when the log last said so.
struct BuffNews {
    std::uint32_t spellId;
    std::int64_t seenMs;
    bool lost = false;
    bool isOwn = false;  // cast by the player who has it
};

// What the game itself tells of a player when a boss is pulled.
struct Description {
    const ClassSpecRole* who = nullptr;  // at least the class
    TalentPoints points = {};

    explicit operator bool() const { return who != nullptr || points != TalentPoints(); }
};

// What a log tells about a player.
struct UnitInfo {
    std::string_view name;
    std::string_view realm;
    Description described;                 // when a boss was last pulled
    const ClassSpecRole* casts = nullptr;  // by a spell between the fights

    // Once the whole log is read.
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
    bool pet;                     // of some player, also when the log does not tell whose
    std::uint32_t level = 0;      // of creatures that were sampled for the replay
    UnitInfo* info = nullptr;     // of players who were named or described
    Unit* owner = nullptr;        // the player whom it serves
    bool called = false;          // by its owner, and not charmed
    std::vector<BuffNews> buffs;  // of players

    // Of the latest pull that the unit was met in, and its place in that pull's list.
    std::uint64_t firstLineOfPull = 0;
    std::uint32_t place = 0;
    std::size_t samplePlace = 0;  // of its latest sample, in its frame of the replay

    bool hostile() const { return npc && !pet && owner == nullptr; }
};

// A unit as events name it: GUID and name.
struct UnitMention {
    UnitMention(std::string_view text, std::uint32_t number);

    std::string_view text;
    std::string_view guid;
    std::string_view name;  // without the realm
    std::string_view realm;
    bool named;            // the log writes "nil" for units it has lost sight of
    Unit* unit = nullptr;  // found when the mention is first met
};

struct LogNames {
    explicit LogNames(std::optional<Game> game) : game(game) {}

    std::optional<Game> game;
    TextStore store;
    TextTable<EventName> events{store};
    TextTable<Spell, std::optional<Game>> spells{store, game};
    TextTable<Unit> units{store};
    TextTable<UnitMention> mentions{store};
    std::unordered_map<std::uint32_t, Buff> buffs;  // that events named, by the spell's id
    std::deque<UnitInfo> players;
    Spell& melee = spells["1,Melee"];

    Buff buff(std::uint32_t spellId) const;  // without a name where nobody knows it
};

}  // namespace tallowick
