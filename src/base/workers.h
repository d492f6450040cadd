#pragma once

#include <cstddef>
#include <functional>

namespace tallowick {

// Calls work(0) to work(count - 1), on this thread and as many more as there are processors, eight in all at
// most, and returns when every call has ended. After an exception no further call begins; of several the one of
// the lowest index is thrown on.
void in_parallel(std::size_t count, const std::function<void(std::size_t index)>& work);

}  // namespace tallowick
