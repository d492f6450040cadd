#pragma once

#include <algorithm>
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

// What the auction add-ons and the server know of an item, before it is summed up. All prices are in copper.
namespace tallowick {

// Days are counted from the beginning of 2020.
constexpr std::uint64_t marketEpoch = 1577836800, secondsPerDay = 86400;
inline std::uint32_t market_day(std::uint64_t unixSeconds) {
    return unixSeconds > marketEpoch ? (unixSeconds - marketEpoch) / secondsPerDay : 1;
}

struct MarketDay {
    std::uint32_t day = 0;
    std::uint64_t price = 0, low = 0, high = 0;
};

// When a source that was written at that time has seen a price, of which it tells only the day. The game
// writes its files at each logout, whether there was a new scan or not.
constexpr std::uint64_t time_of_price(std::uint64_t dayBegin, std::uint64_t written) {
    return written < dayBegin + secondsPerDay ? written : dayBegin;
}

struct ItemObservation {
    std::uint64_t current = 0;              // 0: not known
    std::optional<std::uint32_t> quantity;  // for sale at the last scan
    std::vector<MarketDay> days;            // ascending, each day once
    // In seconds since 1970. What does not tell its time is older than all that does, and its days are
    // guesses.
    std::optional<std::uint64_t> seen = {};
    std::uint64_t seenUntil = 0;  // where the source tells only the day: how late it may have been

    void see_on_day(std::uint64_t dayBegin, std::uint64_t written) {
        seen = time_of_price(dayBegin, written);
        seenUntil = std::min(written, dayBegin + secondsPerDay);
    }
    bool has_price() const { return current != 0 || !days.empty(); }
    void add_day(const MarketDay& day);
};

using RealmItems = std::unordered_map<std::uint32_t, ItemObservation>;
using RealmMap = std::map<std::string, RealmItems>;  // by normalised realm key

// The day's entry in an ascending list, which gets an empty one where it had none. Most lists come in their
// order.
template <class Day>
std::pair<Day&, bool> entry_of_day(std::vector<Day>& list, std::uint32_t day) {
    auto place = list.end();
    while (place != list.begin() && std::prev(place)->day > day) --place;
    if (place != list.begin() && std::prev(place)->day == day) return {*std::prev(place), false};
    place = list.insert(place, Day());
    place->day = day;
    return {*place, true};
}

// Adds what another source says. The price of the one that saw the item later holds; where both saw it at the
// same time, the added one. The lows and highs of both count.
void merge_market_observation(RealmItems& items, std::uint32_t item, ItemObservation added);

}  // namespace tallowick
