#pragma once

#include <chrono>
#include <cstdint>
#include <functional>

#include "events.h"
#include "store.h"

namespace tallowick {

// Does the job. What it throws ends the job alone: nobody waits for it who could be told.
void attempt(const std::function<void()>& job);

// The same on a thread of its own.
void in_background(std::function<void()> job);

// The same after `first`, and again whenever `period` has gone by since it ended.
void repeat(std::chrono::seconds first, std::chrono::seconds period, std::function<void()> job);

// Counts the minutes between two checks for updates.
class UpdateClock {
public:
    // Called once a minute with the interval in force; 0 turns the checks off. True when a check is due.
    bool minute_passed(std::uint32_t interval);

private:
    std::uint32_t minutes_ = 0;
};

// The page has to look for updates: because it is time, with whether the game runs, or because the player
// wants it.
constexpr Event<bool> updateTick{"background-update-tick"};
constexpr Event<std::nullptr_t> checkFromTray{"tray-check-updates"};

// From now on the page is told when it is time.
void start_update_clock(const AppStore& store, const Events& events);

}  // namespace tallowick
