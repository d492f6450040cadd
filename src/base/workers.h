#pragma once

#include <cstddef>
#include <functional>

namespace tallowick {

// One for each processor that this program may use, eight at most.
std::size_t worker_threads();

// Calls work(0) to work(count - 1) on this number of threads, including the calling one, and returns when all
// calls have ended. After an exception no further call begins. If several calls throw, the exception of the
// lowest index is thrown again.
void in_parallel(std::size_t count, const std::function<void(std::size_t index)>& work,
    std::size_t threads = worker_threads());

}  // namespace tallowick
