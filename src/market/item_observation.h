#pragma once

#include <algorithm>
#include <cstdint>
#include <ctime>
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

// All that a source tells of the time of a price: its day, or its hour. In seconds since 1970.
struct TimeSpan {
    std::uint64_t from = 0, until = 0;
};
constexpr TimeSpan day_from(std::uint64_t begin) { return {begin, begin + secondsPerDay}; }

// Auctionator counts days from the machine's midnight, and the server has them from players around.
class LocalDays {
public:
    LocalDays() {
        std::tm newYear{.tm_mday = 1, .tm_year = 120, .tm_isdst = -1};
        dayZero_ = std::mktime(&newYear);
    }
    TimeSpan span_of(std::uint32_t day) const { return day_from(dayZero_ + day * secondsPerDay); }

private:
    std::uint64_t dayZero_;
};

struct ItemObservation {
    std::uint64_t current = 0;              // 0: not known
    std::optional<std::uint32_t> quantity;  // for sale at the last scan
    std::vector<MarketDay> days;            // ascending, each day once
    // A price without a time counts as older than all that have one, and its days are guesses.
    std::optional<std::uint64_t> seen = {};
    std::optional<std::uint64_t> reading = {};  // the reading of the files in which the price was new
    std::optional<TimeSpan> within = {};        // what the source says itself, before price_times.h decides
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

// Adds what another source says. The price of the one that saw the item later holds. Where both have the same
// time, as after a clock that was ahead, it is the one whose price came up in the later reading of the files,
// else the added one. The lows and highs of both count.
void merge_market_observation(RealmItems& items, std::uint32_t item, ItemObservation added);

}  // namespace tallowick
