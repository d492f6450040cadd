/*
 * Checks how many worker threads are used and that parallel calls reach each index once, even when
 * one of them fails.
 */
#include "workers.h"

#include <gtest/gtest.h>
#include <sched.h>

#include <atomic>
#include <stdexcept>
#include <thread>
#include <vector>

namespace tallowick {

TEST(WorkerThreads, AreAsManyAsTheProcessorsLeftToUs) {
    // The affinity is set for the calling thread, so a thread of its own keeps the test's main
    // thread unrestricted.
    std::jthread([] {
        cpu_set_t one;
        CPU_ZERO(&one);
        CPU_SET(sched_getcpu(), &one);
        ASSERT_EQ(sched_setaffinity(0, sizeof one, &one), 0);
        EXPECT_EQ(worker_threads(), 1u);
    }).join();
}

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
    // Only index 5 throws, so one call that began did not end. Equality also shows that no call
    // was still running when the exception arrived.
    EXPECT_EQ(ended, begun - 1);
}

}  // namespace tallowick
