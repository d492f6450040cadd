#include "redrawn_maps.h"

#include <cmath>
#include <map>

#include "bundled_files.h"

namespace tallowick {
namespace {

// For each axis: the first number plus the second one times the older percentage.
struct RedrawnMap {
    std::vector<double> x, y;
};
constexpr auto describe(Type<RedrawnMap>) { return record(field<&RedrawnMap::x>, field<&RedrawnMap::y>); }

// `percents` has x and y in turn.
void redraw(std::optional<std::vector<double>>& percents, const RedrawnMap& map) {
    if (!percents) return;
    for (std::size_t i = 0; i != percents->size(); ++i) {
        const auto& axis = i % 2 == 0 ? map.x : map.y;
        auto& percent = (*percents)[i];
        percent = std::round((axis[0] + axis[1] * percent) * 10) / 10;
    }
}

}  // namespace

void move_to_redrawn_maps(GuideStep& step) {
    static const auto maps =
        read_json<std::map<std::string, RedrawnMap>>(bundled_guide_file("redrawn_maps.json"));
    if (!step.locations) return;
    for (auto& location : *step.locations) {
        const auto map = maps.find(location.zone);
        if (map == maps.end()) continue;
        redraw(location.coordinates, map->second);
        redraw(location.area, map->second);
    }
}

}  // namespace tallowick
