#pragma once

#include <functional>

namespace tallowick {

// Runs the task on the window's thread, after those handed over before it. May be called from any thread.
void on_window_thread(std::function<void()> task);

// The same after some time.
void on_window_thread_after(unsigned milliseconds, std::function<void()> task);

}  // namespace tallowick
