/*
 * Models the JSON answers of Warcraft Logs about characters and zones as plain structs. Each
 * struct has a describe overload that lists its members for the reader from loose_values.h. World
 * data leads through expansions to zones, a character query to a map from the query's own names to
 * the content asked for. Single values are Perhaps and lists are Entries, so the code that uses an
 * answer decides what a missing value means. read_characters parses a character answer, and its
 * template argument must fit the query that was sent.
 */
#pragma once

#include <cstdint>
#include <map>
#include <string>

#include "loose_values.h"

// The answers of Warcraft Logs about a character and about the game's zones. The fields have the service's
// own names.
namespace tallowick::profile_answers {

struct Named {
    Perhaps<std::uint32_t> id;
    Perhaps<std::string> name;
};
// The unnamed parameter carries no data and only selects the overload for the type. A new member
// must be added to the list as well, because record gets nothing but the fields named here.
constexpr auto describe(Type<Named>) { return record(field<&Named::id>, field<&Named::name>); }

// A difficulty without a list of sizes allows raids of any size.
struct Difficulty {
    Perhaps<std::uint32_t> id;
    Perhaps<std::string> name;
    Entries<std::uint32_t> sizes;
};
constexpr auto describe(Type<Difficulty>) {
    return record(field<&Difficulty::id>, field<&Difficulty::name>, field<&Difficulty::sizes>);
}

// Serves the list of zones in an expansion as well as the single zone of a report.
struct Zone {
    Perhaps<std::uint32_t> id;
    Perhaps<std::string> name;
    Perhaps<bool> frozen;  // there are no new rankings
    Entries<Difficulty> difficulties;
    Entries<Named> partitions, encounters;
};
constexpr auto describe(Type<Zone>) {
    return record(field<&Zone::id>,
        field<&Zone::name>,
        field<&Zone::frozen>,
        field<&Zone::difficulties>,
        field<&Zone::partitions>,
        field<&Zone::encounters>);
}

struct Region {
    Perhaps<std::string> slug, compactName;
};
constexpr auto describe(Type<Region>) { return record(field<&Region::slug>, field<&Region::compactName>); }

struct Server {
    Perhaps<std::string> name, slug;
    Perhaps<Region> region;
};
constexpr auto describe(Type<Server>) {
    return record(field<&Server::name>, field<&Server::slug>, field<&Server::region>);
}

struct Report {
    Perhaps<std::string> code, title;
    // Times in milliseconds since 1970 have 13 digits, which is too much for 32 bits.
    Perhaps<std::uint64_t> startTime, endTime;
    Perhaps<Zone> zone;
};
constexpr auto describe(Type<Report>) {
    return record(field<&Report::code>,
        field<&Report::title>,
        field<&Report::startTime>,
        field<&Report::endTime>,
        field<&Report::zone>);
}

struct Reports {
    Entries<Report> data;
};
constexpr auto describe(Type<Reports>) { return record(field<&Reports::data>); }

struct AllStars {
    Perhaps<std::uint32_t> rank, total;
    Perhaps<double> rankPercent;
    Perhaps<std::string> spec;
};
constexpr auto describe(Type<AllStars>) {
    return record(field<&AllStars::rank>,
        field<&AllStars::total>,
        field<&AllStars::rankPercent>,
        field<&AllStars::spec>);
}

struct Ranking {
    Perhaps<Named> encounter;
    Perhaps<double> rankPercent, medianPercent, bestAmount;
    Perhaps<std::uint32_t> totalKills;
    Perhaps<std::uint64_t> fastestKill;
    Perhaps<std::string> bestSpec, spec;
    Perhaps<AllStars> allStars;
};
constexpr auto describe(Type<Ranking>) {
    return record(field<&Ranking::encounter>,
        field<&Ranking::rankPercent>,
        field<&Ranking::medianPercent>,
        field<&Ranking::bestAmount>,
        field<&Ranking::totalKills>,
        field<&Ranking::fastestKill>,
        field<&Ranking::bestSpec>,
        field<&Ranking::spec>,
        field<&Ranking::allStars>);
}

// An empty list of rankings does not tell whether there are none or the service refused them, so
// look at the error first.
struct ZoneRankings {
    Perhaps<std::string> error;  // the reason if the service refuses to tell the rankings
    Perhaps<std::uint32_t> partition;
    Perhaps<double> bestPerformanceAverage, medianPerformanceAverage;
    // A list here, while a Ranking has at most one such value. The spec tells the entries apart.
    Entries<AllStars> allStars;
    Entries<Ranking> rankings;
};
constexpr auto describe(Type<ZoneRankings>) {
    return record(field<&ZoneRankings::error>,
        field<&ZoneRankings::partition>,
        field<&ZoneRankings::bestPerformanceAverage>,
        field<&ZoneRankings::medianPerformanceAverage>,
        field<&ZoneRankings::allStars>,
        field<&ZoneRankings::rankings>);
}

// The answer to the query for one zone.
struct RankedCharacter {
    Perhaps<ZoneRankings> zoneRankings;
};
constexpr auto describe(Type<RankedCharacter>) { return record(field<&RankedCharacter::zoneRankings>); }

struct Character {
    Perhaps<std::uint64_t> id;
    Perhaps<std::string> name;
    Perhaps<std::uint32_t> classID, level;
    Perhaps<bool> hidden;
    Perhaps<Server> server;
    // The reports are one level deeper, in the data of this value. No value here is different from
    // an empty list there.
    Perhaps<Reports> recentReports;
};
constexpr auto describe(Type<Character>) {
    return record(field<&Character::id>,
        field<&Character::name>,
        field<&Character::classID>,
        field<&Character::level>,
        field<&Character::hidden>,
        field<&Character::server>,
        field<&Character::recentReports>);
}

struct Expansion {
    Entries<Zone> zones;
};
constexpr auto describe(Type<Expansion>) { return record(field<&Expansion::zones>); }

// The query asks for one expansion or for all of the site's, the newest first.
struct WorldData {
    // A query fills the member that it asks for, and the other one stays empty.
    Perhaps<Expansion> expansion;
    Entries<Expansion> expansions;
};
constexpr auto describe(Type<WorldData>) {
    return record(field<&WorldData::expansion>, field<&WorldData::expansions>);
}

struct WorldAnswer {
    Perhaps<WorldData> worldData;
};
constexpr auto describe(Type<WorldAnswer>) { return record(field<&WorldAnswer::worldData>); }

// What the query asks of characters, by the names that it gave them. Nobody is found if there is no value.
template <class Content>
using Characters = std::map<std::string, Perhaps<Content>>;

template <class Content>
struct CharacterAnswer {
    Perhaps<Characters<Content>> characterData;
};
// Content is deduced from the argument, so this overload serves each kind of character query.
template <class Content>
constexpr auto describe(Type<CharacterAnswer<Content>>) {
    return record(field<&CharacterAnswer<Content>::characterData>);
}

template <class Content>
Characters<Content> read_characters(std::string_view json) {
    // No characterData becomes an empty map, so callers need not tell the two apart. A character
    // that was not found can still be in the map, as a name without a value.
    return read_loosely<CharacterAnswer<Content>>(json).characterData.value_or(Characters<Content>());
}

}  // namespace tallowick::profile_answers
