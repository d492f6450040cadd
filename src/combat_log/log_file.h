#pragma once

#include <cstdint>
#include <filesystem>
#include <memory>
#include <system_error>
#include <vector>

#include "log_lines.h"

namespace tallowick {

struct InflatedPlace;  // all it takes to go on inflating a packed log

// Where a log can be read on without what comes before. Who reads it to its end finds these places.
struct LogPlaces {
    std::vector<LinePlace> lines;
    std::vector<std::shared_ptr<const InflatedPlace>> inflated;  // only of a packed log
};

// Cuts a log into at most so many parts of one size, and tells where all but the first begin. Packed and
// short ones stay whole.
std::vector<std::uint64_t> cut_log(const std::filesystem::path& path, std::size_t most);

// The lines of a log on disk from this byte on. It is inflated when its name ends in ".gz", and a damaged
// file ends where the damage begins. `found` grows as long as the lines live.
LogLines open_log(const std::filesystem::path& path, std::error_code& error, std::uint64_t begin = 0,
    LogPlaces* found = nullptr);

// Its lines from this one on, and perhaps some before it.
LogLines open_log_near(
    const std::filesystem::path& path, std::error_code& error, const LogPlaces& places, std::uint64_t line);

}  // namespace tallowick
