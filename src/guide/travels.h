#pragma once

#include "left_out.h"

// Leaves out the journeys that lead nowhere. The companion in the game uses the same rules.
namespace tallowick {

// Lists a character's next steps in the route's order. A journey waits until a quest follows that the
// character can do, because everything before that may be done, skipped or postponed. Then only those
// journeys are kept that lead from the character's place to the quest. Repairs, inns and flight paths are
// visited on the way.
class Travels {
public:
    // `zone` is the character's; without it, the place of the last finished step counts.
    Travels(const GuideRoute& route, const LeftOut& leftOut, const std::optional<std::string>& zone);

    // Adds the next open step.
    void add(std::size_t position);
    // Lists the journeys that lead to a step, but not the step itself: the character may be too low for it.
    void lead_to(std::size_t position);

    bool is_full() const { return listed_.size() >= 20; }
    // Called at the end of the route, or when the list is full.
    std::vector<std::size_t> take();

    // Whether a step is worth a journey.
    bool is_deed(std::size_t position) const;
    // Whether a journey, a dungeon's entrance, a shop or alike is over, although nobody has marked it: the
    // character has done the quests there and has gone on, at least to the step `front`.
    bool is_past(std::size_t position, std::size_t front) const;

private:
    // What is left to do between a journey and the next one. A lesson is a reason to go there, and a flight
    // path if the route has no quests there.
    enum class Stay { nothing, visits, passed, done };
    // A place on the way, with the number of steps until the character goes on from there.
    struct Place {
        std::string zone;
        Stay stay = Stay::nothing;
        std::size_t count = 0;
    };

    bool is_due(std::size_t position) const {
        return leftOut_.is_open(position) && !leftOut_.is_put_off(position);
    }
    bool is_visited(std::size_t entrance) const;
    bool is_left(std::size_t position) const;
    std::size_t next_way(std::size_t position) const;
    Stay stay_after(std::size_t way) const;
    std::string_view destination_of(std::size_t way) const;
    bool is_over(std::size_t way, std::size_t target) const;
    std::size_t find_known(const std::vector<Place>& places, const Place& next) const;

    const GuideRoute& route_;
    const LeftOut& leftOut_;
    std::string zone_;
    std::vector<std::size_t> listed_, waiting_;
};

}  // namespace tallowick
