/*
 * Callers of add only append to the list under the lock, and one detached thread takes the jobs
 * out and runs them.
 */
#include "queue.h"

#include <thread>

namespace tallowick {

Queue::Queue() { std::thread(&Queue::work, this).detach(); }

void Queue::add(std::function<void()> job) {
    {
        const std::lock_guard guard(lock_);
        jobs_.push_back(std::move(job));
    }
    added_.notify_one();
}

void Queue::work() {
    for (;;) {
        std::unique_lock guard(lock_);
        added_.wait(guard, [this] { return !jobs_.empty(); });
        const auto job = std::move(jobs_.front());
        jobs_.pop_front();
        // Unlocked before the job runs, so that a job can add further jobs without a deadlock.
        guard.unlock();
        job();
    }
}

}  // namespace tallowick
