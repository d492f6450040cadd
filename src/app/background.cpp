#include "background.h"

#include <chrono>
#include <thread>

#include "running.h"

namespace tallowick {

bool UpdateClock::minute_passed(std::uint32_t interval) {
    if (interval != 0 && ++minutes_ < interval) return false;
    minutes_ = 0;
    return interval != 0;
}

void background_update_tick_task(const AppStore& store, const Events& events) {
    for (UpdateClock clock;;) {
        std::this_thread::sleep_for(std::chrono::minutes(1));
        if (clock.minute_passed(store.read_config().backgroundCheckMinutes)) {
            events.emit("background-update-tick", wow_process_running());
        }
    }
}

}  // namespace tallowick
