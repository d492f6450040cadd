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
    while (++position < route_.size() && !is_way(*route_[position])) {}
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

// What has become of the steps between a journey and the next one. `none` if the journey only leads to the
// next one, or to a trainer or a flight master whom the character still has to visit.
Travels::Stay Travels::stay_after(std::size_t way) const {
    bool hasQuests = false, hasVisits = false, isOpen = false;
    const auto next = next_way(way);
    for (auto position = way + 1; position != next; ++position) {
        if (!leftOut_.quests_of(position).empty()) {
            if (leftOut_.is_done(position)) return Stay::done;
            hasQuests = true;
        } else if (route_[position]->category != "note") {
            hasVisits = true;
            isOpen |= is_due(position);
        }
    }
    return hasQuests || (hasVisits && !isOpen) ? Stay::passed : Stay::none;
}

// Whether the character has done what there was to do around a shop, an inn or a flight master, and has left.
bool Travels::is_left(std::size_t position) const {
    const auto next = next_way(position);
    auto first = position;
    while (first != 0 && !is_way(*route_[first - 1])) --first;
    if (next == route_.size() || leftOut_.is_open(next) || route_[position]->category == "train") return false;
    bool isDone = false;
    for (auto other = first; other != next; ++other) {
        if (leftOut_.quests_of(other).empty()) continue;
        if (is_due(other)) return false;
        isDone |= leftOut_.is_done(other);
    }
    return isDone;
}

// Whether the character has made a journey before, on the way to the target. That is so if it has done a quest
// there, or the next journey. If some is left to do there, the character must be where the next one leads.
bool Travels::is_over(std::size_t way, std::size_t target) const {
    const auto next = next_way(way);
    const bool hasBeenThere = stay_after(way) == Stay::done;
    if (next < target) return hasBeenThere || leftOut_.is_done(next);
    return hasBeenThere && next != route_.size() && destination_of(way) != zone_ &&
           destination_of(next) == zone_;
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

void Travels::lead_to(std::size_t target) {
    struct Place {
        std::string zone;
        std::size_t count = 0;  // of the steps until the character goes on from there
    };
    std::vector<Place> places{{zone_}};
    std::vector<std::size_t> steps;
    std::size_t first = 0;   // what comes before this position is left out
    bool hasPassed = false;  // whether something on the way is left out or postponed
    for (const auto position : waiting_) {
        if (position < first) continue;
        if (!is_way(*route_[position])) {
            steps.push_back(position);
            continue;
        }
        places.back().count = steps.size();
        const auto next = next_way(position);
        const std::string zone(destination_of(position));
        const bool isOver = is_over(position, target);
        const bool isPassed = next < target && stay_after(position) != Stay::none;
        hasPassed |= isPassed;
        // A way that comes back to one of the places is left out.
        const auto known = hasPassed ? std::ranges::find(places, zone, &Place::zone) : places.end();
        const bool comesBack = known != places.end();
        if (isOver) {
            steps.clear();
            places = {{zone_}};
        } else if (comesBack) {
            steps.resize(known->count);
            places.erase(known + 1, places.end());
        }
        if (isOver || (comesBack && isPassed)) {
            first = next;
        } else {
            steps.push_back(position);
            places.push_back({zone});
        }
    }
    zone_ = places.back().zone;
    listed_.insert(listed_.end(), steps.begin(), steps.end());
    waiting_.clear();
}

std::vector<std::size_t> Travels::take() {
    const auto isWay = [&](std::size_t position) { return is_way(*route_[position]); };
    listed_.insert(listed_.end(), waiting_.begin(), std::ranges::find_if(waiting_, isWay));
    return std::move(listed_);
}

}  // namespace tallowick
