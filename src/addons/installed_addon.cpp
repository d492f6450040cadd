#include "installed_addon.h"

#include <algorithm>

#include "text.h"

namespace tallowick {

void sort_installed(std::vector<InstalledAddon>& rows) {
    constexpr int ranks[] = {2, 0, 3, 1, 4};  // in the order of AddonStatus
    using Place = std::pair<std::pair<int, std::string>, InstalledAddon>;
    std::vector<Place> places;
    for (auto& row : rows) {
        auto key = std::pair(ranks[static_cast<std::size_t>(row.status)], lower(row.name));
        places.emplace_back(std::move(key), std::move(row));
    }
    std::stable_sort(places.begin(), places.end(), [](const Place& one, const Place& other) {
        return one.first < other.first;
    });
    std::transform(
        places.begin(), places.end(), rows.begin(), [](Place& place) { return std::move(place.second); });
}

}  // namespace tallowick
