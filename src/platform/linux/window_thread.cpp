/*
 * Brings work from other threads to GLib's default main context, either queued as a heap copy of
 * the task that runs once, or run while the caller waits.
 */
#include "window_thread.h"

#include <glib.h>

#include <future>

namespace tallowick {

namespace {

using Task = std::function<void()>;

gboolean run(gpointer task) {
    (*static_cast<Task*>(task))();
    return G_SOURCE_REMOVE;
}

// GLib calls this when it drops the source, so the task outlives its run and is freed once.
void forget(gpointer task) { delete static_cast<Task*>(task); }

}  // namespace

void on_window_thread(Task task) {
    g_idle_add_full(G_PRIORITY_DEFAULT, run, new Task(std::move(task)), forget);
}

void on_window_thread_after(unsigned milliseconds, Task task) {
    g_timeout_add_full(G_PRIORITY_DEFAULT, milliseconds, run, new Task(std::move(task)), forget);
}

void run_on_window_thread(const Task& task) {
    struct Call {
        const Task& task;
        std::promise<void> done;
    } call{task, {}};
    const auto run = +[](gpointer data) -> gboolean {
        const auto call = static_cast<Call*>(data);
        call->task();
        call->done.set_value();
        return G_SOURCE_REMOVE;
    };
    // Runs the task directly if this thread owns the context or can acquire it, so the wait below
    // cannot block the window's thread on itself. Otherwise `call` stays valid on this stack
    // because of that wait.
    g_main_context_invoke_full(nullptr, G_PRIORITY_DEFAULT, run, &call, nullptr);
    call.done.get_future().wait();
}

}  // namespace tallowick
