#pragma once

#include <functional>

namespace tallowick {

// Runs the task on the window's thread, after those handed over before it. May be called from any thread.
void on_window_thread(std::function<void()> task);

// The same after some time.
void on_window_thread_after(unsigned milliseconds, std::function<void()> task);

// Runs the task on the window's thread and returns when it is done. May be called from that thread, too.
// Where no window runs, the task runs at once.
void run_on_window_thread(const std::function<void()>& task);

}  // namespace tallowick
