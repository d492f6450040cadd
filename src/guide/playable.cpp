/*
 * Answers questions about races, classes, starts and factions by linear searches in the bundled
 * playable.json. playable() reads the file at its first call and keeps it, so pointers and text
 * views into it stay valid. Unknown races give false or an empty text.
 */
#include "playable.h"

#include <algorithm>

#include "bundled_files.h"
#include "guide_steps.h"

namespace tallowick {
namespace {

const PlayableRace* find_playable_race(std::string_view race) {
    const auto found = std::ranges::find(playable().races, race, &PlayableRace::id);
    return found == playable().races.end() ? nullptr : &*found;
}

const PlayableStart* find_start(std::string_view start) {
    const auto found = std::ranges::find(playable().starts, start, &PlayableStart::id);
    return found == playable().starts.end() ? nullptr : &*found;
}

// An unknown class gets one empty text, so callers can use front() without a check. For the same
// reason, each class in the file needs at least one spec.
const std::vector<std::string>& specs_of(std::string_view playedClass) {
    static const std::vector<std::string> none{""};
    const auto found = std::ranges::find(playable().classes, playedClass, &PlayableClass::id);
    return found == playable().classes.end() ? none : found->specs;
}

bool is_on(const PlayableRace& race, std::string_view side) { return race.homes.contains(std::string(side)); }

}  // namespace

const Playable& playable() {
    static const auto read = read_json<Playable>(bundled_guide_file("playable.json"));
    return read;
}

std::vector<std::string> races_of(std::string_view side) {
    std::vector<std::string> races;
    for (const auto& race : playable().races) {
        if (is_on(race, side)) races.push_back(race.id);
    }
    return races;
}

std::vector<std::string> starts_of(std::string_view side) {
    std::vector<std::string> starts;
    for (const auto& start : playable().starts) {
        if (start.side == side) starts.push_back(start.id);
    }
    return starts;
}

bool is_playable_race(std::string_view race) { return find_playable_race(race) != nullptr; }

bool is_playable_class(std::string_view playedClass) { return !specs_of(playedClass).front().empty(); }

bool is_known_start(std::string_view start) { return find_start(start) != nullptr; }

bool is_start_of(std::string_view side, std::string_view start) {
    const auto* known = find_start(start);
    return known && known->side == side;
}

bool is_on_both_sides(std::string_view race) {
    const auto* known = find_playable_race(race);
    return known && known->homes.size() > 1;
}

// A race with a single home decides alone, even against the given faction or start. For a race of
// both sides the faction comes first, then the start. The result may be a view of the faction
// argument, so it must not outlive that text.
std::string_view side_of(std::string_view race, std::string_view start, std::string_view faction) {
    const auto* known = find_playable_race(race);
    if (!known) return {};
    if (known->homes.size() == 1) return known->homes.begin()->first;
    if (!faction.empty()) return faction;
    const auto* begun = find_start(start);
    return begun ? begun->side : std::string_view();
}

std::string_view home_of(std::string_view race) {
    const auto* known = find_playable_race(race);
    // Races that the Horde has, alone or shared, are sorted out first, so the first entry of the
    // map belongs to the other faction. The race needs at least one home.
    return !known || is_on(*known, horde) ? std::string_view() : known->homes.begin()->second;
}

bool race_class_allowed(std::string_view race, std::string_view playedClass) {
    const auto* known = find_playable_race(race);
    return known && is_among(known->classes, playedClass);
}

bool is_for_alliance_alone(std::string_view race, std::string_view playedClass) {
    const auto* known = find_playable_race(race);
    if (!known) return false;
    // withheld is keyed by faction, so it holds at most one class for the Horde. For a race that
    // the Horde lacks, the answer is true whatever the class, even one that the race cannot play.
    const auto withheld = known->withheld.find(std::string(horde));
    return !is_on(*known, horde) || (withheld != known->withheld.end() && withheld->second == playedClass);
}

std::string_view default_spec_for_class(std::string_view playedClass) {
    return specs_of(playedClass).front();
}

bool spec_valid_for_class(std::string_view playedClass, std::string_view spec) {
    return spec.empty() || is_among(specs_of(playedClass), spec);
}

std::string_view normalize_spec_key(std::string_view playedClass, std::string_view spec) {
    const auto& specs = specs_of(playedClass);
    const auto chosen = std::ranges::find(specs, spec);
    // The result points into the stored specs and not at the argument. An unknown class gets an
    // empty text, whatever the spec.
    return chosen == specs.end() ? specs.front() : *chosen;
}

}  // namespace tallowick
