/*
 * Merges two observations of one item: the later one ends up in `newer`, and its fields and days
 * are then written over the older one in the map.
 */
#include "item_observation.h"

namespace tallowick {

void ItemObservation::add_day(const MarketDay& day) {
    auto [known, isNew] = entry_of_day(days, day.day);
    if (isNew) {
        known = day;
        return;
    }
    known.price = day.price;
    known.low = std::min(known.low, day.low);
    known.high = std::max(known.high, day.high);
}

void merge_market_observation(RealmItems& items, std::uint32_t item, ItemObservation newer) {
    if (!newer.has_price()) return;
    const auto [place, isNew] = items.try_emplace(item);
    auto& known = place->second;
    if (isNew) {
        known = std::move(newer);
        return;
    }
    newer.isMixed = known.isMixed = newer.isMixed || known.isMixed;
    const auto time_of = [](const ItemObservation& one) { return std::pair(one.seen, one.reading); };
    // An empty `seen` sorts before any time, so an undated price becomes the older one. On a tie
    // nothing is swapped.
    if (time_of(newer) < time_of(known)) std::swap(newer, known);
    if (newer.seen && !known.seen) known.days.clear();
    known.seen = newer.seen;
    known.reading = newer.reading;
    known.within = newer.within;
    known.isLowestOfDay = newer.isLowestOfDay;
    if (newer.current != 0) known.current = newer.current;
    // Must come before the days are joined. If 5 pieces were known on day 10 and the newer days
    // end at 12 without a number, the 5 is dropped.
    if (newer.quantity || known.newest_day() < newer.newest_day()) known.quantity = newer.quantity;
    if (newer.means) known.means = newer.means;
    if (newer.days.empty()) return;
    for (auto& day : known.days) day.price = day.low;
    for (const auto& day : newer.days) known.add_day(day);
}

}  // namespace tallowick
