#include "travels.h"

#include <algorithm>

#include "step_text.h"

namespace tallowick {

Travels::Travels(const GuideRoute& route, const LeftOut& leftOut, const std::optional<std::string>& zone)
    : route_(route), leftOut_(leftOut), zone_(zone.value_or("")) {
    for (auto position = route.size(); zone_.empty() && position-- != 0;) {
        if (leftOut.is_done(position)) zone_ = destination_of(position);
    }
}

// The last place of a ship's journey is where it lands.
std::string_view Travels::destination_of(std::size_t way) const {
    const auto& places = each(route_[way]->locations);
    return places.empty() ? std::string_view() : places.back().zone;
}

// The position of the next journey; the route's length if there is none.
std::size_t Travels::next_way(std::size_t position) const {
    while (++position < route_.size() && !is_way(*route_[position])) {
    }
    return std::min(position, route_.size());
}

// Whether nothing is left to do inside a dungeon.
bool Travels::is_visited(std::size_t entrance) const {
    for (auto position = entrance + 1; position != route_.size(); ++position) {
        const auto& step = *route_[position];
        if (step.path != route_[entrance]->path) continue;
        if (is_entrance(step)) break;
        const bool isInside = step.category != "turn-in" && !leftOut_.quests_of(position).empty();
        if (isInside && is_due(position)) return false;
    }
    return true;
}

bool Travels::is_deed(std::size_t position) const {
    const auto& step = *route_[position];
    return !leftOut_.quests_of(position).empty() || is_entrance(step) || reach_level_of_step(step);
}

// `done` if the character has done a quest there, `passed` if all are left out or postponed.
Travels::Stay Travels::stay_after(std::size_t way) const {
    bool hasQuests = false, hasVisits = false, hasLesson = false, isOpen = false;
    const auto next = next_way(way);
    for (auto position = way + 1; position != next; ++position) {
        if (!leftOut_.quests_of(position).empty()) {
            if (leftOut_.is_done(position)) return Stay::done;
            hasQuests = true;
        } else if (route_[position]->category != "note") {
            hasVisits = true;
            isOpen |= is_due(position);
            hasLesson |= is_due(position) && route_[position]->category == "train";
        }
    }
    if (hasLesson || (isOpen && !hasQuests)) return Stay::visits;
    return hasQuests || hasVisits ? Stay::passed : Stay::nothing;
}

// Whether the character has done what there was to do around a shop, an inn or a flight master, and has left.
bool Travels::is_left(std::size_t position) const {
    const auto next = next_way(position);
    auto first = position;
    while (first != 0 && !is_way(*route_[first - 1])) --first;
    if (next == route_.size() || leftOut_.is_open(next) || route_[position]->category == "train")
        return false;
    bool isDone = false;
    for (auto other = first; other != next; ++other) {
        if (leftOut_.quests_of(other).empty()) continue;
        if (is_due(other)) return false;
        isDone |= leftOut_.is_done(other);
    }
    return isDone;
}

bool Travels::is_past(std::size_t position, std::size_t front) const {
    const auto& step = *route_[position];
    const bool isDungeon = is_entrance(step);
    if (step.category == "train" || (is_deed(position) && !isDungeon)) return false;
    const auto end = isDungeon ? route_.size() : next_way(position);
    if (!isDungeon && end >= front) return false;
    auto first = position;
    while (!isDungeon && !is_way(step) && first != 0 && !is_way(*route_[first - 1])) --first;
    bool hasQuests = false, isDone = false;
    for (auto other = first; other != end; ++other) {
        if (isDungeon && route_[other]->path != step.path) continue;
        if (other > position && is_entrance(*route_[other]) && isDungeon) break;
        if (leftOut_.quests_of(other).empty()) continue;
        if (leftOut_.is_open(other) || leftOut_.is_postponed(other)) return false;
        hasQuests = true;
        isDone |= leftOut_.is_done(other);
    }
    return isDone || (!hasQuests && is_way(step) && is_past(end, front));
}

// Whether the character has made a journey before, on the way to the target. That is so if it has done a
// quest there, or the next journey. If some is left to do there, the character must be where the next one
// leads, and the one before does not.
bool Travels::is_over(std::size_t way, std::size_t target) const {
    const auto next = next_way(way);
    const bool hasBeenThere = stay_after(way) == Stay::done;
    if (next < target) return hasBeenThere || (next != route_.size() && leftOut_.is_done(next));
    auto stay = way;  // where the place before begins
    while (stay != 0 && !is_way(*route_[stay - 1])) --stay;
    const bool isBefore = stay != 0 && destination_of(stay - 1) == zone_;
    return hasBeenThere && next != route_.size() && destination_of(way) != zone_ &&
           destination_of(next) == zone_ && !isBefore;
}

void Travels::add(std::size_t position) {
    const auto& step = *route_[position];
    if (is_entrance(step) && is_visited(position)) return;
    if (is_deed(position)) {
        lead_to(position);
        listed_.push_back(position);
    } else if (is_way(step) || !is_left(position)) {
        waiting_.push_back(position);
    }
}

// The first place on the way to which a journey comes back without need, because everything since then is
// left out or postponed. Returns the number of places if there is none.
std::size_t Travels::find_known(const std::vector<Place>& places, const Place& next) const {
    auto known = places.size();
    bool hasPassed = next.stay == Stay::passed;
    for (auto index = places.size(); index-- != 0;) {
        if (hasPassed && places[index].zone == next.zone) known = index;
        if (places[index].stay == Stay::visits) break;
        hasPassed |= places[index].stay == Stay::passed;
    }
    return known;
}

void Travels::lead_to(std::size_t target) {
    std::vector<Place> places{{zone_}};
    std::vector<std::size_t> steps;
    std::size_t first = 0;  // what comes before this position is left out
    for (const auto position : waiting_) {
        if (position < first) continue;
        if (!is_way(*route_[position])) {
            steps.push_back(position);
            continue;
        }
        places.back().count = steps.size();
        const auto following = next_way(position);
        const Place next{
            std::string(destination_of(position)), following < target ? stay_after(position) : Stay::nothing};
        const auto known = find_known(places, next);
        const bool isOver = is_over(position, target), comesBack = known != places.size();
        if (isOver) {
            steps.clear();
            places = {{zone_}};
        } else if (comesBack) {
            steps.resize(places[known].count);
            places.resize(known + 1);
        }
        if (isOver || (comesBack && next.stay == Stay::passed)) {
            first = following;
        } else {
            steps.push_back(position);
            places.push_back(next);
        }
    }
    // The journey on from a place may be over or have to wait. Then nothing is left to do there.
    while (places.back().stay == Stay::passed) {
        places.pop_back();
        steps.resize(places.back().count);
    }
    zone_ = places.back().zone;
    listed_.insert(listed_.end(), steps.begin(), steps.end());
    waiting_.clear();
}

// Behind the last quest of the route, no journey leads to places where everything is done or left out.
std::vector<std::size_t> Travels::take() {
    const auto count = listed_.size();
    if (!is_full()) lead_to(route_.size() + 1);
    bool isIdle = false;  // whether the last journey of the list leads to such a place
    while (listed_.size() > count && is_way(*route_[listed_.back()])) {
        isIdle |= stay_after(listed_.back()) >= Stay::passed;
        if (!isIdle) break;
        listed_.pop_back();
    }
    return std::move(listed_);
}

}  // namespace tallowick
