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

// The time steps of timelines and replays.
constexpr std::uint64_t bucketMs = 2'000;
constexpr std::uint64_t mostBuckets = 1'800;  // of a timeline

// An event between two units, with their relation.
struct UnitEvent {
    const EventName& name;
    LogFields& fields;
    std::size_t base;  // the first field after the units
    std::int64_t time;
    std::uint64_t line;
    const UnitMention& source;
    const UnitMention& target;
    Unit* owner;              // the player who acts: the event's source, or the source's owner
    Spell* buff = nullptr;    // the buff that a player gets or loses
    std::int64_t offset = 0;  // since the pull began

    // The same event, but its fields start at another place in the line.
    UnitEvent in(LogFields& other) const {
        return {name, other, base, time, line, source, target, owner, buff};
    }

    // The first field after the spell.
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
    // The players whose effect is active now; null if its start was not seen.
    std::vector<const Unit*> casters = {};
    bool isOwn = false;  // cast by the player who has it
    std::int64_t since = 0;
    std::uint64_t uptime = 0;  // the total time until it was last lost

    std::uint64_t uptime_in(std::uint64_t duration) const {
        return uptime + (!casters.empty()
                                ? std::max<std::int64_t>(static_cast<std::int64_t>(duration) - since, 0)
                                : 0);
    }
};

// How often a player used spells that tell the same about the player.
struct Sign {
    const ClassSpecRole* of;
    std::uint64_t uses;
};

struct UsedConsumable {
    std::string_view name;
    std::uint32_t spellId;

    auto operator<=>(const UsedConsumable&) const = default;
};

struct PlayerTotals {
    const Unit* unit;
    std::uint32_t number;   // of the unit in this part of the log
    PlayerSummary summary;  // the sums and rows grow with each event; everything else is added at the end
    std::vector<BuffState> buffs;
    std::vector<UsedConsumable> consumables;
    std::vector<Sign> signs;
    std::uint32_t blowsFaced = 0;  // the number of close attacks by creatures, including those that missed
    Description described;         // the game's last description of the player

    // Only needed while the pull is open.
    // When the player was first seen alive, from the start of the pull.
    std::optional<std::int64_t> firstSeen;
    std::optional<std::int64_t> lastDeed;  // the time of the player's last action
    const Spell* begun = nullptr;          // the spell of that action
    bool isCasting = false;                // whether that spell is still being cast
    std::vector<DeathEvent> recap;         // the last 14 entries; newer ones replace the oldest
    std::size_t oldestRecap = 0;
};

struct TargetTotals {
    const Unit* unit;
    std::string_view name;
    std::uint64_t damage = 0;
};

// A fight while the log is being read, against a boss or weaker enemies.
struct Pull {
    std::int64_t startMs;
    std::int64_t lastCombatMs;
    bool isEncounter;
    std::size_t part = 0;  // the part of the log that contains it; each part numbers its units separately
    FightDetail fight =
        {};  // it grows with each event; everything that needs the whole pull or log is added at the end
    std::string_view zone = {};

    std::vector<PlayerTotals> players = {};
    std::vector<TargetTotals> targets = {};
    std::vector<std::uint64_t> timelineDamage = {};  // by time step
    std::vector<std::uint64_t> timelineHealing = {};
    std::uint32_t uiMapId = 0;
    bool hostileDied = false;
    bool looksLikeBoss = false;   // a boss that is only recognised by its creature; the game has not named it
    std::uint32_t foeLevel = 0;   // the highest level; 0 if the log does not contain it
    std::uint32_t groupSize = 0;  // of the raid or dungeon; 0 if the log does not contain it
    RowNumbers rows = {};         // the numbers of the rows for a unit and a spell, in their lists
};

Pull open_pull(std::int64_t time, std::uint64_t line, std::uint32_t encounterId, std::string_view name,
    bool isEncounter);

// The game's name for a player.
std::string_view name_of(const Unit& player);

// The buff that an aura event gives to a player or takes away; nullptr if it is harmful.
Spell* find_buff(UnitEvent& event, LogNames& names);

// Adds an event to the values of the players in it.
void add_event(Pull& pull, UnitEvent& event, LogNames& names);

bool has_died(Pull& pull, const Unit& hostile);

}  // namespace tallowick
