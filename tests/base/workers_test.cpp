#include "workers.h"

#include <gtest/gtest.h>

#include <atomic>
#include <stdexcept>
#include <vector>

namespace tallowick {

TEST(InParallel, CallsEachIndexOnce) {
    std::vector<std::atomic<int>> calls(1000);
    in_parallel(calls.size(), [&](std::size_t index) { ++calls[index]; });
    for (const auto& count : calls) ASSERT_EQ(count, 1);
}

TEST(InParallel, ThrowsAFailureOnAfterEveryCallHasEnded) {
    std::atomic<int> begun = 0, ended = 0;
    const auto work = [&](std::size_t index) {
        ++begun;
        if (index == 5) throw std::runtime_error("five");
        ++ended;
    };
    EXPECT_THROW(in_parallel(1000, work), std::runtime_error);
    EXPECT_EQ(ended, begun - 1);
}

}  // namespace tallowick
