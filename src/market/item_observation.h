#pragma once

#include <algorithm>
#include <cstdint>
#include <ctime>
#include <map>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

// What the auction add-ons and the server know about an item, before it is summarised. All prices are in
// copper.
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

// How exactly a source tells the time of a price: to the day or to the hour. The time itself is in seconds
// since 1970.
struct TimeSpan {
    std::uint64_t from = 0, until = 0;
};
constexpr TimeSpan day_from(std::uint64_t begin) { return {begin, begin + secondsPerDay}; }

// The days of the player's own scans begin at midnight on the player's machine, as in Auctionator. The
// server's days come from players in all time zones.
class LocalDays {
public:
    LocalDays() {
        std::tm newYear{.tm_mday = 1, .tm_year = 120, .tm_isdst = -1};
        dayZero_ = std::mktime(&newYear);
    }
    TimeSpan span_of(std::uint32_t day) const { return day_from(dayZero_ + day * secondsPerDay); }
    std::uint32_t day_of(std::uint64_t time) const {
        return time > dayZero_ ? (time - dayZero_) / secondsPerDay : 1;
    }

private:
    std::uint64_t dayZero_;
};

struct PriceMeans {
    std::uint64_t week = 0, month = 0;
};

struct ItemObservation {
    std::uint64_t current = 0;              // 0 if it is not known
    std::optional<std::uint32_t> quantity;  // the number of pieces for sale at the last scan
    std::vector<MarketDay> days;            // in ascending order, without duplicates
    // If a price has no time, it counts as older than all that have one, and its day is only a guess.
    std::optional<std::uint64_t> seen = {};
    std::optional<std::uint64_t> reading = {};  // the number of the reading in which the price was new
    // The time that the source itself gives; price_times.h calculates the final one.
    std::optional<TimeSpan> within = {};
    // The price is the lowest of its day. It is not newer when the add-on has seen more pieces since.
    bool isLowestOfDay = false;
    // The item exists in several levels or with several suffixes, and the price is that of the cheapest one
    // for sale. It says nothing about the others.
    bool isMixed = false;
    // The add-on's own averages. They are used until there are several days.
    std::optional<PriceMeans> means = {};
    bool has_price() const { return current != 0 || !days.empty(); }
    std::uint32_t newest_day() const { return days.empty() ? 0 : days.back().day; }
    void add_day(const MarketDay& day);
};

using RealmItems = std::unordered_map<std::uint32_t, ItemObservation>;
using RealmMap = std::map<std::string, RealmItems>;  // the keys are realms in the form of realm_key.h

// The entry for a day in an ascending list. If there is none, an empty one is added. Most lists are already
// in order.
template <class Day>
std::pair<Day&, bool> entry_of_day(std::vector<Day>& list, std::uint32_t day) {
    auto place = list.end();
    while (place != list.begin() && std::prev(place)->day > day) --place;
    if (place != list.begin() && std::prev(place)->day == day) return {*std::prev(place), false};
    place = list.insert(place, Day());
    place->day = day;
    return {*place, true};
}

// Adds the data of another source. The price that was seen later is used. If both have the same time, which
// happens after a wrong clock, it is the price from the later reading of the files, or else the added one.
// The lowest and highest prices of both are used. The number of pieces is never that of an earlier day.
void merge_market_observation(RealmItems& items, std::uint32_t item, ItemObservation added);

}  // namespace tallowick
