/*
 * Feeds one clock an interval for each minute: an interval of 0 stays silent, and its minutes do
 * not count towards the next strike.
 */
#include "background.h"

#include <gtest/gtest.h>

namespace tallowick {

TEST(UpdateClock, StrikesEveryIntervalAndFollowsChanges) {
    UpdateClock clock;
    std::string strikes;
    for (const std::uint32_t interval : {3, 3, 3, 3, 3, 1, 0, 0, 2, 2})
        strikes += clock.minute_passed(interval) ? '!' : '.';
    EXPECT_EQ(strikes, "..!..!...!");
}

}  // namespace tallowick
