#pragma once

#include <cstdint>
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
    Unit* owner;              // the player who acts: the source, or who summoned it
    std::int64_t offset = 0;  // since the pull began

    bool by_pet() const { return owner != nullptr && owner != source.unit; }
    bool by_creature() const { return owner == nullptr && source.unit->npc; }
    bool on_hostile() const { return target.unit->npc && target.unit->owner == nullptr; }
    bool on_player() const { return target.unit->player; }
    bool is_combat() const { return name.combat && (owner ? on_hostile() : on_player() && by_creature()); }
};

struct BuffState {
    BuffRow row;
    bool active = false;
    std::int64_t since = 0;
    std::uint64_t uptime = 0;
};

struct PlayerTotals {
    const Unit* unit;
    PlayerSummary summary;  // its sums and rows grow with the events, the rest is filled in at the end
    std::vector<BuffState> buffs;
    std::uint32_t tankSpellUses = 0;

    // Needed only while the pull is open.
    std::vector<std::uint64_t> activeSeconds;
    std::vector<DeathEvent> recap;  // the latest 14, as a ring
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
    FightDetail fight;  // grows with the events; what needs the whole pull or log is filled in at the end
    std::string_view zone = {};

    std::vector<PlayerTotals> players = {};
    std::vector<TargetTotals> targets = {};
    std::vector<std::uint64_t> timelineDamage = {};  // by bucket
    std::vector<std::uint64_t> timelineHealing = {};
    std::uint32_t uiMapId = 0;
    bool hostileDied = false;
    PlaceTable places = {};  // where the row of a unit and its spell stands in its list
};

Pull open_pull(std::int64_t time, std::uint64_t line, std::uint32_t encounterId, std::string_view name,
    bool isEncounter);

// Credits an event to the players it concerns.
void add_event(Pull& pull, UnitEvent& event, LogNames& names);

bool has_died(Pull& pull, const Unit& hostile);

}  // namespace tallowick
