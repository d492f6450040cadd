/*
 * Spreads indexed calls over several threads, the calling one included. Each thread draws its next
 * index from one shared atomic counter, so no index is handed out twice.
 */
#include "workers.h"

#include <sched.h>

#include <algorithm>
#include <atomic>
#include <exception>
#include <mutex>
#include <thread>
#include <vector>

namespace tallowick {

std::size_t worker_threads() {
    cpu_set_t ours;
    const bool known = sched_getaffinity(0, sizeof ours, &ours) == 0;
    return std::clamp<std::size_t>(known ? CPU_COUNT(&ours) : std::thread::hardware_concurrency(), 1, 8);
}

void in_parallel(std::size_t count, const std::function<void(std::size_t)>& work, std::size_t threads) {
    std::atomic<std::size_t> next = 0;
    std::mutex lock;
    // As each real index is lower than count, the first failure is always recorded.
    std::size_t failedAt = count;
    std::exception_ptr failure;

    const auto take_turns = [&] {
        for (std::size_t index; (index = next++) < count;) {
            try {
                work(index);
            } catch (...) {
                // Moves the counter to the end, so that later draws fail the loop's test.
                next = count;
                const std::lock_guard guard(lock);
                if (index < failedAt) {
                    failedAt = index;
                    failure = std::current_exception();
                }
            }
        }
    };
    std::vector<std::jthread> others;
    for (std::size_t i = 1; i < std::min(threads, count); ++i) others.emplace_back(take_turns);
    take_turns();
    // Destroying a jthread joins it, so nothing writes to failure any more when it is read below.
    others.clear();
    if (failure) std::rethrow_exception(failure);
}

}  // namespace tallowick
