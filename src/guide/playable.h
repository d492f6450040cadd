#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "record.h"

// The races and classes that can be played, and where they start, from data/guide/playable.json. The page and
// the companion in the game use the same file.
namespace tallowick {

inline constexpr std::string_view horde = "horde", alliance = "alliance";

struct PlayableRace {
    std::string id;
    std::map<std::string, std::string> homes;  // where it starts, for each faction that it can belong to
    std::vector<std::string> classes;
    // Classes that it can play on one faction only, each with the faction that lacks it.
    std::map<std::string, std::string> withheld;
};

constexpr auto describe(Type<PlayableRace>) {
    return record(field<&PlayableRace::id>,
        field<&PlayableRace::homes>,
        field<&PlayableRace::classes>,
        field<&PlayableRace::withheld>(or_default | left_out));
}

// A place where characters start. Audiences do not name the start itself, but the part of the route behind
// it, its `leg`.
struct PlayableStart {
    std::string id, side, leg, title;
};

constexpr auto describe(Type<PlayableStart>) {
    return record(field<&PlayableStart::id>,
        field<&PlayableStart::side>,
        field<&PlayableStart::leg>,
        field<&PlayableStart::title>);
}

// The specs with which the class can level; the default one comes first.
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

// In the order in which the page shows them.
std::vector<std::string> races_of(std::string_view side);
std::vector<std::string> starts_of(std::string_view side);

bool is_playable_race(std::string_view race);
bool is_playable_class(std::string_view playedClass);
bool is_known_start(std::string_view start);
bool is_start_of(std::string_view side, std::string_view start);

// Some races belong to both factions.
bool is_on_both_sides(std::string_view race);
// A character's faction. For a race that both factions have, it comes from the character's start or from the
// game. Empty if it is not known.
std::string_view side_of(std::string_view race, std::string_view start, std::string_view faction = {});
// The only start of an Alliance race. Empty for other races, whose players can choose.
std::string_view home_of(std::string_view race);

bool race_class_allowed(std::string_view race, std::string_view playedClass);
// Whether the race can only play that class on the Alliance's side.
bool is_for_alliance_alone(std::string_view race, std::string_view playedClass);

// The specs with which a class can level. Classes without a choice have one empty text.
bool spec_valid_for_class(std::string_view playedClass, std::string_view spec);
std::string_view default_spec_for_class(std::string_view playedClass);  // empty for an unknown class
// The spec for the route: the chosen one if the class has a choice, else its default.
std::string_view normalize_spec_key(std::string_view playedClass, std::string_view spec);

}  // namespace tallowick
