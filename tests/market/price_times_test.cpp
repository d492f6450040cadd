#include "price_times.h"

#include <gtest/gtest.h>

#include "clock.h"

namespace tallowick {
namespace {

constexpr std::uint64_t hour = 3600;
constexpr std::uint32_t day = 2400;
constexpr std::uint64_t at(int hours) { return marketEpoch + day * secondsPerDay + hours * hour; }

// The content of Auctionator's file after a scan on this day.
RealmMap file_with(std::uint64_t price, std::uint32_t scanned = day) {
    ItemObservation item{price, 3, {{scanned, price, price, price}}};
    item.within = day_from(marketEpoch + scanned * secondsPerDay);
    return {{"Firemaw", {{1, item}}}};
}

// The hour of the day at which the price was seen, as the program calculates it after reading the file.
std::int64_t hour_seen(KnownPrices& known, RealmMap file, int written) {
    date_prices(file, at(written), 1, known);
    return (std::int64_t(*file.at("Firemaw").at(1).seen) - std::int64_t(at(0))) / std::int64_t(hour);
}

TEST(PriceTimes, AreThoseOfTheFirstLogoutWithThePrice) {
    KnownPrices known;
    EXPECT_EQ(hour_seen(known, file_with(100), 18), 18);
    EXPECT_EQ(hour_seen(known, file_with(100), 22), 18);
    EXPECT_EQ(hour_seen(known, file_with(100), 22 + 24 * 30), 18);
    KnownPrices other;
    EXPECT_EQ(hour_seen(other, file_with(100), 22 + 24 * 30), 0);  // the time cannot be known
}

TEST(PriceTimes, OfNewPricesEndWithTheirDay) {
    KnownPrices known;
    EXPECT_EQ(hour_seen(known, file_with(100), 18), 18);
    EXPECT_EQ(hour_seen(known, file_with(110), 20), 20);
    EXPECT_EQ(hour_seen(known, file_with(120), 25), 23);
    EXPECT_EQ(hour_seen(known, file_with(120, day + 1), 44), 44);  // the same price was seen again
    // If settings are restored from an older backup, their prices are not new.
    EXPECT_EQ(hour_seen(known, file_with(90, day - 7), 48), -7 * 24);
}

// A damaged file does not have most of the prices, and the next file has them again.
TEST(PriceTimes, OutlastAFileWithoutThem) {
    KnownPrices known;
    hour_seen(known, file_with(100), 18);
    RealmMap damaged;
    date_prices(damaged, at(20), 2, known);
    EXPECT_EQ(hour_seen(known, file_with(100), 22), 18);
}

TEST(PriceTimes, InTheFutureAreNowAndStaySo) {
    const auto now = unix_time_secs(), nextYear = now + 365 * secondsPerDay;
    PriceTimes times;
    auto& known = times.files["a"];
    auto file = file_with(100, market_day(nextYear));
    date_prices(file, nextYear, 1, known);
    times.begin_reading(now);
    for (const auto written : {now, now + 7 * secondsPerDay}) {
        file = file_with(100, market_day(nextYear));
        date_prices(file, written, 2, known);
        const auto& item = file.at("Firemaw").at(1);
        EXPECT_EQ(item.seen, now);
        EXPECT_TRUE(item.days.empty());
    }
}

TEST(PriceTimes, AreReadAsTheyAreWritten) {
    PriceTimes times{7, {{"a", {5, {{"Firemaw", {{1, {2, 3, 4}}}}}}}}};
    const auto text = write_json(times);
    EXPECT_EQ(text, R"({"reading":7,"files":{"a":{"written":5,"realms":{"Firemaw":[[1,2,3,4]]}}}})");
    EXPECT_EQ(write_json(read_json<PriceTimes>(text)), text);
}

}  // namespace
}  // namespace tallowick
