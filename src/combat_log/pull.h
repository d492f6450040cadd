#pragma once

#include <algorithm>
#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

#include "fight_records.h"
#include "log_line.h"
#include "log_names.h"

namespace tallowick {

// The steps of timelines and replays.
constexpr std::uint64_t bucketMs = 2'000;
constexpr std::uint64_t mostBuckets = 1'800;  // of a timeline

// An event between two units, and what they are to each other.
struct UnitEvent {
    const EventName& name;
    LogFields& fields;
    std::size_t base;  // the first field behind the units
    std::int64_t time;
    std::uint64_t line;
    const UnitMention& source;
    const UnitMention& target;
    Unit* owner;              // the player who acts: the source, or whom it serves
    Spell* buff = nullptr;    // that a player gets or loses
    std::int64_t offset = 0;  // since the pull began

    // The same event, with its fields in another place.
    UnitEvent in(LogFields& other) const {
        return {name, other, base, time, line, source, target, owner, buff};
    }

    // The first field behind the spell.
    std::size_t suffix() const { return name.swing ? base : base + 3; }
    bool by_pet() const { return owner != nullptr && owner != source.unit; }
    bool by_creature() const { return source.unit->hostile(); }
    bool on_hostile() const { return target.unit->hostile(); }
    bool on_player() const { return target.unit->player; }
    bool is_duel() const { return name.combat && owner && on_player() && owner != target.unit; }
    bool is_combat() const { return name.combat && (owner ? on_hostile() : on_player() && by_creature()); }
    bool is_kill() const {
        return on_hostile() && (name.kind == EventKind::unit_died || name.kind == EventKind::party_kill);
    }
};

struct BuffState {
    std::uint32_t spellId;
    std::uint32_t applications = 0;
    std::vector<const Unit*> casters = {};  // whose it is now; null where nobody saw it begin
    bool isOwn = false;                     // cast by the player who has it
    std::int64_t since = 0;
    std::uint64_t uptime = 0;  // until it was last lost

    std::uint64_t uptime_in(std::uint64_t duration) const {
        return uptime + (!casters.empty()
                                ? std::max<std::int64_t>(static_cast<std::int64_t>(duration) - since, 0)
                                : 0);
    }
};

// How often a player used spells that tell the same of him.
struct Sign {
    const ClassSpecRole* of;
    std::uint64_t uses;
};

struct PlayerTotals {
    const Unit* unit;
    std::uint32_t number;   // of the unit in this part of the log
    PlayerSummary summary;  // its sums and rows grow with the events, the rest is filled in at the end
    std::vector<BuffState> buffs;
    std::vector<Sign> signs;
    std::uint32_t blowsFaced = 0;  // of creatures at close quarters, landed or not
    Description described;         // as the game itself did it last

    // Needed only while the pull is open.
    std::optional<std::int64_t> firstSeen;  // alive, since the pull began
    std::optional<std::int64_t> lastDeed;   // when the player last did anything
    const Spell* begun = nullptr;           // the spell of that deed
    bool isCasting = false;                 // that spell, which is not finished yet
    std::vector<DeathEvent> recap;          // the latest 14, as a ring
    std::size_t oldestRecap = 0;
};

struct TargetTotals {
    const Unit* unit;
    std::string_view name;
    std::uint64_t damage = 0;
};

// One boss encounter or trash fight while the log is read.
struct Pull {
    std::int64_t startMs;
    std::int64_t lastCombatMs;
    bool isEncounter;
    std::size_t part = 0;  // of the log, which numbers the units for itself
    FightDetail fight =
        {};  // grows with the events; what needs the whole pull or log is filled in at the end
    std::string_view zone = {};

    std::vector<PlayerTotals> players = {};
    std::vector<TargetTotals> targets = {};
    std::vector<std::uint64_t> timelineDamage = {};  // by bucket
    std::vector<std::uint64_t> timelineHealing = {};
    std::uint32_t uiMapId = 0;
    bool hostileDied = false;
    bool looksLikeBoss = false;  // only that: nothing names it
    std::uint32_t foeLevel = 0;  // the highest; 0 where the log does not tell it
    PlaceTable places = {};      // where the row of a unit and its spell stands in its list
};

Pull open_pull(std::int64_t time, std::uint64_t line, std::uint32_t encounterId, std::string_view name,
    bool isEncounter);

// How the game calls a player.
std::string_view name_of(const Unit& player);

// What an aura event gives to a player or takes away, unless it harms.
Spell* find_buff(UnitEvent& event, LogNames& names);

// Credits an event to the players it concerns.
void add_event(Pull& pull, UnitEvent& event, LogNames& names);

bool has_died(Pull& pull, const Unit& hostile);

}  // namespace tallowick
