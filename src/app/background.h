#pragma once

#include <chrono>
#include <cstdint>
#include <functional>

#include "events.h"
#include "store.h"

namespace tallowick {

// Runs a job. If it throws, only this job ends, because nobody is waiting for its result.
void attempt(const std::function<void()>& job);

// Runs a job on a thread of its own. If it throws, only this job ends.
void in_background(std::function<void()> job);

// Runs a job after the time `first`, and again each time when `period` has passed since its end.
void repeat(std::chrono::seconds first, std::chrono::seconds period, std::function<void()> job);

// Counts the minutes between two checks for updates.
class UpdateClock {
public:
    // Called once a minute with the present interval; 0 switches the checks off. Returns true if it is time
    // for a check.
    bool minute_passed(std::uint32_t interval);

private:
    std::uint32_t minutes_ = 0;
};

// Tells the page to look for updates, either because it is time or because the player wants it. In the first
// case it also says whether the game is running.
constexpr Event<bool> updateTick{"background-update-tick"};
constexpr Event<std::nullptr_t> checkFromTray{"tray-check-updates"};

// From now on, tells the page when it is time for a check.
void start_update_clock(const AppStore& store, const Events& events);

}  // namespace tallowick
