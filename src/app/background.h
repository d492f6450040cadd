#pragma once

#include <cstdint>

#include "events.h"
#include "store.h"

namespace tallowick {

// Counts the minutes between two checks for updates.
class UpdateClock {
public:
    // Called once a minute with the interval in force; 0 turns the checks off. True when a check is due.
    bool minute_passed(std::uint32_t interval);

private:
    std::uint32_t minutes_ = 0;
};

// Tells the page when to look for updates, and whether the game runs. Never returns.
[[noreturn]] void background_update_tick_task(const AppStore& store, const Events& events);

}  // namespace tallowick
