#include "window_thread.h"

#include <glib.h>

namespace tallowick {

namespace {

using Task = std::function<void()>;

gboolean run(gpointer task) {
    (*static_cast<Task*>(task))();
    return G_SOURCE_REMOVE;
}

void forget(gpointer task) { delete static_cast<Task*>(task); }

}  // namespace

void on_window_thread(Task task) {
    g_idle_add_full(G_PRIORITY_DEFAULT, run, new Task(std::move(task)), forget);
}

void on_window_thread_after(unsigned milliseconds, Task task) {
    g_timeout_add_full(G_PRIORITY_DEFAULT, milliseconds, run, new Task(std::move(task)), forget);
}

}  // namespace tallowick
