/*
 * Holds the shapes into which the JSON answers about reports are read. Each struct has a describe
 * overload that lists its fields, so a new field must be added in both places. Small records nest
 * into larger ones, up to Data, from which read_reports takes out the reports by name. Values can
 * be missing at many levels, so callers must check a Perhaps before they use it.
 */
#pragma once

#include <cstdint>
#include <map>
#include <string>

#include "loose_values.h"

// The answers of Warcraft Logs about a report. The fields have the service's own names.
namespace tallowick::report_answers {

struct Server {
    Perhaps<std::string> name, region;
};
// Type<Server> only selects the overload, so no Server object is needed to list the fields.
constexpr auto describe(Type<Server>) { return record(field<&Server::name>, field<&Server::region>); }

struct Actor {
    Perhaps<std::uint32_t> id;
    // The server is plain text here, without a region. A RankedCharacter has a Server with both.
    Perhaps<std::string> name, subType, server;
};
constexpr auto describe(Type<Actor>) {
    return record(field<&Actor::id>, field<&Actor::name>, field<&Actor::subType>, field<&Actor::server>);
}

// An ability with its id in the game.
struct Named {
    Perhaps<std::uint32_t> gameID;
    Perhaps<std::string> name;
};
constexpr auto describe(Type<Named>) { return record(field<&Named::gameID>, field<&Named::name>); }

struct MasterData {
    Entries<Actor> actors;
    Entries<Named> abilities;
};
constexpr auto describe(Type<MasterData>) {
    return record(field<&MasterData::actors>, field<&MasterData::abilities>);
}

// A difficulty without a list of sizes allows raids of any size.
struct Difficulty {
    Perhaps<std::uint32_t> id;
    Entries<std::uint32_t> sizes;
};
constexpr auto describe(Type<Difficulty>) {
    return record(field<&Difficulty::id>, field<&Difficulty::sizes>);
}

struct Expansion {
    Perhaps<std::uint32_t> id;
};
constexpr auto describe(Type<Expansion>) { return record(field<&Expansion::id>); }

struct Partition {
    Perhaps<std::uint32_t> id;
};
constexpr auto describe(Type<Partition>) { return record(field<&Partition::id>); }

struct Zone {
    Perhaps<std::uint32_t> id;
    Perhaps<std::string> name;
    Perhaps<Expansion> expansion;
    Entries<Difficulty> difficulties;
    Entries<Partition> partitions;
};
constexpr auto describe(Type<Zone>) {
    return record(field<&Zone::id>,
        field<&Zone::name>,
        field<&Zone::expansion>,
        field<&Zone::difficulties>,
        field<&Zone::partitions>);
}

// Times are in milliseconds since the report began.
struct Fight {
    // The id counts within one report, while encounterID names the boss in all reports. Two pulls
    // of one boss share the second but not the first.
    Perhaps<std::uint32_t> id, encounterID, difficulty, size;
    Perhaps<std::string> name;
    Perhaps<bool> kill, completeRaid;
    Perhaps<double> startTime, endTime, bossPercentage;
    Entries<std::uint32_t> friendlyPlayers;
};
constexpr auto describe(Type<Fight>) {
    return record(field<&Fight::id>,
        field<&Fight::encounterID>,
        field<&Fight::difficulty>,
        field<&Fight::size>,
        field<&Fight::name>,
        field<&Fight::kill>,
        field<&Fight::completeRaid>,
        field<&Fight::startTime>,
        field<&Fight::endTime>,
        field<&Fight::bossPercentage>,
        field<&Fight::friendlyPlayers>);
}

struct RankedCharacter {
    // Wider than Actor::id and not to be compared with it, because an actor's number holds only
    // within its report.
    Perhaps<std::uint64_t> id;
    Perhaps<std::string> name, class_, spec;
    Perhaps<double> rankPercent;
    Perhaps<std::uint32_t> totalParses;
    Perhaps<Server> server;
};
constexpr auto describe(Type<RankedCharacter>) {
    return record(field<&RankedCharacter::id>,
        field<&RankedCharacter::name>,
        field<&RankedCharacter::class_>,
        field<&RankedCharacter::spec>,
        field<&RankedCharacter::rankPercent>,
        field<&RankedCharacter::totalParses>,
        field<&RankedCharacter::server>);
}

struct Role {
    Entries<RankedCharacter> characters;
};
constexpr auto describe(Type<Role>) { return record(field<&Role::characters>); }

struct RankedFight {
    // The fightID matches Fight::id in the same report. The partition belongs with the ranks, as
    // those of different partitions cannot be compared.
    Perhaps<std::uint32_t> fightID, partition;
    // The keys are names of roles as the site sends them. To find a character, go through all of
    // them and skip a role without a value.
    Perhaps<std::map<std::string, Perhaps<Role>>> roles;
};
constexpr auto describe(Type<RankedFight>) {
    return record(field<&RankedFight::fightID>, field<&RankedFight::partition>, field<&RankedFight::roles>);
}

// A level around entries that can come in pages. Events and ranked fights share it because both
// are under "data". To read on, ask again from nextPageTimestamp until it is missing.
template <class Content>
struct List {
    Entries<Content> data;
    Perhaps<double> nextPageTimestamp;  // the start of the next page, if there are more events
};
template <class Content>
constexpr auto describe(Type<List<Content>>) {
    return record(field<&List<Content>::data>, field<&List<Content>::nextPageTimestamp>);
}

struct Report {
    Perhaps<std::string> title;
    // Milliseconds since the Unix epoch, unlike the times of a Fight. A fight that starts at
    // 90,500 in a report from 1,700,000,000,000 began at 1,700,000,090,500.
    Perhaps<std::uint64_t> startTime, endTime;
    Perhaps<Zone> zone;
    Perhaps<MasterData> masterData;
    Entries<Fight> fights;
};
constexpr auto describe(Type<Report>) {
    return record(field<&Report::title>,
        field<&Report::startTime>,
        field<&Report::endTime>,
        field<&Report::zone>,
        field<&Report::masterData>,
        field<&Report::fights>);
}

// The rankings of the same kills by damage and by healing. Both have all players.
struct Rankings {
    Perhaps<std::uint64_t> endTime;  // of the report
    Perhaps<List<RankedFight>> dps, hps;
};
constexpr auto describe(Type<Rankings>) {
    return record(field<&Rankings::endTime>, field<&Rankings::dps>, field<&Rankings::hps>);
}

// One struct serves the four event lists of PlayerEvents. Kinds of events have different fields,
// so a missing one is normal.
struct Event {
    Perhaps<double> timestamp;
    Perhaps<std::string> type;
    Perhaps<std::uint32_t> sourceID, targetID, abilityGameID, killingAbilityGameID, hitType;
};
constexpr auto describe(Type<Event>) {
    return record(field<&Event::timestamp>,
        field<&Event::type>,
        field<&Event::sourceID>,
        field<&Event::targetID>,
        field<&Event::abilityGameID>,
        field<&Event::killingAbilityGameID>,
        field<&Event::hitType>);
}

struct Gear {
    Perhaps<std::uint32_t> id, permanentEnchant, temporaryEnchant;
};
constexpr auto describe(Type<Gear>) {
    return record(field<&Gear::id>, field<&Gear::permanentEnchant>, field<&Gear::temporaryEnchant>);
}

struct WornAura {
    Perhaps<std::uint32_t> ability;
    Perhaps<std::string> name;
};
constexpr auto describe(Type<WornAura>) { return record(field<&WornAura::ability>, field<&WornAura::name>); }

// A player's gear at the start of a fight.
struct Combatant {
    Perhaps<double> timestamp;
    Perhaps<std::uint32_t> sourceID;
    Entries<Gear> gear;
    Entries<WornAura> auras;
};
constexpr auto describe(Type<Combatant>) {
    return record(field<&Combatant::timestamp>,
        field<&Combatant::sourceID>,
        field<&Combatant::gear>,
        field<&Combatant::auras>);
}

struct PlayerEvents {
    Perhaps<List<Combatant>> ci;
    // Each list has its own nextPageTimestamp. One may be complete while another still needs
    // pages, so they must be continued separately.
    Perhaps<List<Event>> deaths, casts, dmg, buffs;
};
constexpr auto describe(Type<PlayerEvents>) {
    return record(field<&PlayerEvents::ci>,
        field<&PlayerEvents::deaths>,
        field<&PlayerEvents::casts>,
        field<&PlayerEvents::dmg>,
        field<&PlayerEvents::buffs>);
}

struct Target {
    Perhaps<std::string> name;
    Perhaps<std::uint64_t> total;
};
constexpr auto describe(Type<Target>) { return record(field<&Target::name>, field<&Target::total>); }

// A row of a table. It is either a player of the raid or an ability of one player.
struct Row {
    Perhaps<std::uint32_t> id, guid;
    Perhaps<std::string> name;
    Perhaps<std::uint64_t> total;
    Perhaps<double> activeTime;
    // Hits and ticks are counted apart. An ability with 30 hits and 20 ticks took effect 50 times,
    // and its critical ones are likewise the sum of two counts.
    Perhaps<std::uint32_t> uses, hitCount, tickCount, critHitCount, critTickCount;
    Entries<Target> targets;
};
constexpr auto describe(Type<Row>) {
    return record(field<&Row::id>,
        field<&Row::guid>,
        field<&Row::name>,
        field<&Row::total>,
        field<&Row::activeTime>,
        field<&Row::uses>,
        field<&Row::hitCount>,
        field<&Row::tickCount>,
        field<&Row::critHitCount>,
        field<&Row::critTickCount>,
        field<&Row::targets>);
}

struct AuraRow {
    Perhaps<std::uint32_t> guid, totalUses;
    Perhaps<std::string> name;
    Perhaps<double> totalUptime;
};
constexpr auto describe(Type<AuraRow>) {
    return record(field<&AuraRow::guid>,
        field<&AuraRow::totalUses>,
        field<&AuraRow::name>,
        field<&AuraRow::totalUptime>);
}

// One type reads both kinds of tables: those with rows of players or abilities, and those of
// auras. An empty list may only mean that the table is of the other kind.
struct Rows {
    Entries<Row> entries;
    Entries<AuraRow> auras;
};
constexpr auto describe(Type<Rows>) { return record(field<&Rows::entries>, field<&Rows::auras>); }

struct Table {
    // An answer can lack the table or its content, so both levels must be checked before the rows
    // are used.
    Perhaps<Rows> data;
};
constexpr auto describe(Type<Table>) { return record(field<&Table::data>); }

// The tables of a report, by the names that the query gave them.
using Tables = std::map<std::string, Perhaps<Table>>;

// A report that contains a top player's ranked fight.
struct TopReport {
    Perhaps<MasterData> masterData;
    Entries<Fight> fights;
    Perhaps<List<Combatant>> ci;
};
constexpr auto describe(Type<TopReport>) {
    return record(field<&TopReport::masterData>, field<&TopReport::fights>, field<&TopReport::ci>);
}

// One query can ask for several reports under different names: r0 and r1 would give two entries.
// An entry without a value is a report that the site did not give.
template <class Content>
using Reports = std::map<std::string, Perhaps<Content>>;

template <class Content>
struct Data {
    Perhaps<Reports<Content>> reportData;
};
template <class Content>
constexpr auto describe(Type<Data<Content>>) {
    return record(field<&Data<Content>::reportData>);
}

// The reports of an answer, by the names that the query gave them. Private reports are missing.
template <class Content>
Reports<Content> read_reports(std::string_view json) {
    // Without reportData the map is empty, so callers can go through it at once, but an entry may
    // still lack a value. The caller names the content, as in read_reports<Report>(json), because
    // it cannot be deduced from the text.
    return read_loosely<Data<Content>>(json).reportData.value_or(Reports<Content>());
}

}  // namespace tallowick::report_answers
