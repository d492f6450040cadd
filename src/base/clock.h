#pragma once

#include <time.h>

#include <chrono>
#include <cstdint>
#include <optional>

namespace tallowick {

// Whole seconds since 1970.
inline std::uint64_t unix_time_secs() {
    const auto time = std::chrono::system_clock::now().time_since_epoch();
    return static_cast<std::uint64_t>(std::chrono::duration_cast<std::chrono::seconds>(time).count());
}

// A clock to tell how old something is. Unlike std::chrono::steady_clock it goes on while the machine sleeps,
// and unlike the system's time nobody can set it.
struct SleeplessClock {
    using duration = std::chrono::nanoseconds;
    using time_point = std::chrono::time_point<SleeplessClock, duration>;

    static time_point now() {
        timespec time{};
        ::clock_gettime(CLOCK_BOOTTIME, &time);
        return time_point(std::chrono::seconds(time.tv_sec) + std::chrono::nanoseconds(time.tv_nsec));
    }
};

// Some files and services write 0 if they do not know the time.
inline std::optional<std::uint64_t> known_time(std::uint64_t seconds) {
    return seconds == 0 ? std::nullopt : std::optional(seconds);
}

}  // namespace tallowick
