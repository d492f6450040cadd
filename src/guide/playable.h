#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "record.h"

// Who can be played, and where they begin: data/guide/playable.json, which the page and the companion in the
// game get, too.
namespace tallowick {

inline constexpr std::string_view horde = "horde", alliance = "alliance";

struct PlayableRace {
    std::string id;
    std::map<std::string, std::string> homes;  // where it begins, by each side that it is on
    std::vector<std::string> classes;
    std::map<std::string, std::string> withheld;  // of its classes, by the side that lacks it
};

constexpr auto describe(Type<PlayableRace>) {
    return record(field<&PlayableRace::id>,
        field<&PlayableRace::homes>,
        field<&PlayableRace::classes>,
        field<&PlayableRace::withheld>(or_default | left_out));
}

// The start of a route. Audiences name the region that it leads through, its leg, rather than the start.
struct PlayableStart {
    std::string id, side, leg, title;
};

constexpr auto describe(Type<PlayableStart>) {
    return record(field<&PlayableStart::id>,
        field<&PlayableStart::side>,
        field<&PlayableStart::leg>,
        field<&PlayableStart::title>);
}

// The specs that it can level with, the standard one first.
struct PlayableClass {
    std::string id;
    std::vector<std::string> specs;
};

constexpr auto describe(Type<PlayableClass>) {
    return record(field<&PlayableClass::id>, field<&PlayableClass::specs>);
}

struct Playable {
    std::vector<PlayableRace> races;
    std::vector<PlayableStart> starts;
    std::vector<PlayableClass> classes;
};

constexpr auto describe(Type<Playable>) {
    return record(field<&Playable::races>, field<&Playable::starts>, field<&Playable::classes>);
}

const Playable& playable();

// In the order in which they are offered.
std::vector<std::string> races_of(std::string_view side);
std::vector<std::string> starts_of(std::string_view side);

bool is_playable_race(std::string_view race);
bool is_playable_class(std::string_view playedClass);
bool is_known_start(std::string_view start);
bool is_start_of(std::string_view side, std::string_view start);

// Some races are on both sides.
bool is_on_both_sides(std::string_view race);
// The side of a character: its race's own, or for a race of both what its start or the game tells. Empty when
// nothing does.
std::string_view side_of(std::string_view race, std::string_view start, std::string_view faction = {});
// Where a race begins on a side that it is on.
std::string_view home_on(std::string_view side, std::string_view race);
// The start of a race of the Alliance; empty for the others, which can choose.
std::string_view home_of(std::string_view race);

bool race_class_allowed(std::string_view race, std::string_view playedClass);
// Whether only the Alliance lets the race play that class.
bool is_for_alliance_alone(std::string_view race, std::string_view playedClass);

// The specs that a class can level with; an empty text counts as one.
bool spec_valid_for_class(std::string_view playedClass, std::string_view spec);
std::string_view default_spec_for_class(std::string_view playedClass);  // empty for an unknown class
// The spec that the route works with: the chosen one where the class has a choice, else its default.
std::string_view normalize_spec_key(std::string_view playedClass, std::string_view spec);

}  // namespace tallowick
