#pragma once

#include <cstdint>
#include <string>

#include "loose_values.h"

// The answers of Warcraft Logs about a character and about the game's zones. The fields have the service's
// own names.
namespace tallowick::profile_answers {

struct Named {
    Perhaps<std::uint32_t> id;
    Perhaps<std::string> name;
};
constexpr auto describe(Type<Named>) { return record(field<&Named::id>, field<&Named::name>); }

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
    Perhaps<std::uint64_t> startTime, endTime;
    Perhaps<Named> zone;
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

struct ZoneRankings {
    Perhaps<std::uint32_t> difficulty;
    Perhaps<double> bestPerformanceAverage, medianPerformanceAverage;
    Entries<AllStars> allStars;
    Entries<Ranking> rankings;
};
constexpr auto describe(Type<ZoneRankings>) {
    return record(field<&ZoneRankings::difficulty>,
        field<&ZoneRankings::bestPerformanceAverage>,
        field<&ZoneRankings::medianPerformanceAverage>,
        field<&ZoneRankings::allStars>,
        field<&ZoneRankings::rankings>);
}

struct Character {
    Perhaps<std::uint64_t> id;
    Perhaps<std::string> name;
    Perhaps<std::uint32_t> classID, level;
    Perhaps<bool> hidden;
    Perhaps<Server> server;
    Perhaps<Reports> recentReports;
    Perhaps<ZoneRankings> zoneRankings;
};
constexpr auto describe(Type<Character>) {
    return record(field<&Character::id>,
        field<&Character::name>,
        field<&Character::classID>,
        field<&Character::level>,
        field<&Character::hidden>,
        field<&Character::server>,
        field<&Character::recentReports>,
        field<&Character::zoneRankings>);
}

struct CharacterData {
    Perhaps<Character> character;
};
constexpr auto describe(Type<CharacterData>) { return record(field<&CharacterData::character>); }

struct Zone {
    Perhaps<std::uint32_t> id;
    Perhaps<std::string> name;
    Entries<Named> encounters;
};
constexpr auto describe(Type<Zone>) {
    return record(field<&Zone::id>, field<&Zone::name>, field<&Zone::encounters>);
}

struct Expansion {
    Entries<Zone> zones;
};
constexpr auto describe(Type<Expansion>) { return record(field<&Expansion::zones>); }

struct WorldData {
    Perhaps<Expansion> expansion;
    Entries<Expansion> expansions;
};
constexpr auto describe(Type<WorldData>) {
    return record(field<&WorldData::expansion>, field<&WorldData::expansions>);
}

struct Data {
    Perhaps<CharacterData> characterData;
    Perhaps<WorldData> worldData;
};
constexpr auto describe(Type<Data>) { return record(field<&Data::characterData>, field<&Data::worldData>); }

}  // namespace tallowick::profile_answers
