#pragma once

#include <cstddef>
#include <functional>

namespace tallowick {

// One for each processor that this program may use, eight at most.
std::size_t worker_threads();

// Calls work(0) to work(count - 1) on so many threads, this one among them, and returns when every call has
// ended. After an exception no further call begins; of several the one of the lowest index is thrown on.
void in_parallel(std::size_t count, const std::function<void(std::size_t index)>& work,
    std::size_t threads = worker_threads());

}  // namespace tallowick
