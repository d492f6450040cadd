#pragma once

#include <chrono>
#include <cstdint>

namespace tallowick {

// Whole seconds since 1970.
inline std::uint64_t unix_time_secs() {
    const auto time = std::chrono::system_clock::now().time_since_epoch();
    return static_cast<std::uint64_t>(std::chrono::duration_cast<std::chrono::seconds>(time).count());
}

}  // namespace tallowick
