#pragma once

#include <functional>
#include <string>
#include <vector>

namespace tallowick {

// Hears from later starts of the program, on the window's thread. Does nothing unless
// hand_over_to_running_instance() found this process to be the first.
void hear_later_starts(
    std::function<void(std::vector<std::string> arguments, std::string startupId)> started_again);

// Stops listening. Later starts then wait until this process has ended, and open the program themselves.
// `waits` is called once, on the window's thread, if there is such a start.
void let_later_starts_wait(std::function<void()> waits);

}  // namespace tallowick
