/*
 * Runs jobs on detached threads that are never joined or stopped, so whatever a job refers to must
 * outlive it. Runs of one repeated job cannot overlap, since the pause begins after the job's end.
 */
#include "background.h"

#include <chrono>
#include <thread>

#include "app_config.h"
#include "running.h"

namespace tallowick {

using namespace std::chrono_literals;

void attempt(const std::function<void()>& job) {
    try {
        job();
    } catch (const std::exception&) {
    }
}

void in_background(std::function<void()> job) {
    std::thread([job = std::move(job)] { attempt(job); }).detach();
}

void repeat(std::chrono::seconds first, std::chrono::seconds period, std::function<void()> job) {
    std::thread([first, period, job = std::move(job)] {
        for (auto pause = first;; pause = period) {
            std::this_thread::sleep_for(pause);
            attempt(job);
        }
    }).detach();
}

bool UpdateClock::minute_passed(std::uint32_t interval) {
    // With an interval of 3, the calls return false, false, true. If it is lowered from 60 to 5
    // after 20 minutes, the next call returns true.
    if (interval != 0 && ++minutes_ < interval) return false;
    minutes_ = 0;
    return interval != 0;
}

void start_update_clock(const AppStore& store, const Events& events) {
    repeat(1min, 1min, [&store, &events, clock = UpdateClock()]() mutable {
        if (clock.minute_passed(store.read_config().backgroundCheckMinutes))
            events.emit(updateTick, wow_process_running());
    });
}

}  // namespace tallowick
