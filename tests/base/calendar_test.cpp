/*
 * Checks day numbers counted from 1970-01-01, with negative ones before it.
 */
#include "calendar.h"

#include <gtest/gtest.h>

namespace tallowick {
namespace {

TEST(Calendar, FindsDaysOfFarDates) {
    EXPECT_EQ(days_from_civil(1970, 1, 1), 0);
    EXPECT_EQ(days_from_civil(2026, 1, 2), 20'455);
    EXPECT_EQ(days_from_civil(1969, 12, 31), -1);
    EXPECT_EQ(days_from_civil(0, 3, 1), -719'468);
    // The calendar repeats every 400 years, which are 146,097 days.
    EXPECT_EQ(days_from_civil(-400, 3, 1), -719'468 - 146'097);
}

}  // namespace
}  // namespace tallowick
