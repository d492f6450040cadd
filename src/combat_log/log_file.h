#pragma once

#include <condition_variable>
#include <cstdint>
#include <filesystem>
#include <memory>
#include <mutex>
#include <optional>
#include <system_error>
#include <thread>
#include <vector>

#include "log_lines.h"

namespace tallowick {

struct InflatedPlace;  // all it takes to go on inflating a packed log
using InflatedPlaces = std::vector<std::shared_ptr<const InflatedPlace>>;

// Where a log can be read on without what comes before. They are found by reading it to its end.
struct LogPlaces {
    std::vector<LinePlace> lines;
    InflatedPlaces inflated;  // only of a packed log
};

// The lines of a log on disk from this one on, and perhaps some before it. It is inflated when its name ends
// in ".gz", and a damaged file ends where the damage begins.
LogLines open_log_near(
    const std::filesystem::path& path, std::error_code& error, const LogPlaces& places, std::uint64_t line);

// A log on disk that several read at once. A packed one is inflated ahead of them, to find places where they
// can begin.
class SharedLog {
public:
    SharedLog(std::filesystem::path path, std::size_t readers);

    // Where it is worth while to begin reading it in parts. Some may lie behind its end.
    const std::vector<std::uint64_t>& cuts() const { return cuts_; }

    LogLines open(std::uint64_t begin, std::error_code& error);  // from this byte on
    InflatedPlaces places();                                     // once all was read

private:
    void keep(std::shared_ptr<const InflatedPlace> place);
    void find_places(const std::stop_token& stop);

    std::filesystem::path path_;
    std::vector<std::uint64_t> cuts_;
    std::mutex lock_;
    std::condition_variable found_;
    InflatedPlaces places_;
    std::optional<std::uint64_t> size_;  // once it is known
    std::jthread scout_;                 // the last member: it uses the others
};

}  // namespace tallowick
