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

// Some of the bytes of a log on disk, which is inflated when its name ends in ".gz". A damaged file ends
// where the damage begins.
struct LogPart {
    std::uint64_t begin = 0;
    std::uint64_t end = UINT64_MAX;
};

// Cuts a log where bosses are pulled, into at most so many parts. Packed and short ones stay whole.
std::vector<LogPart> cut_log(const std::filesystem::path& path, std::size_t most);

// The lines of a part. `found` grows as long as they live.
LogLines open_part(const std::filesystem::path& path, std::error_code& error, const LogPart& part,
    LogPlaces* found = nullptr);

// Its lines from this one on, and perhaps some before it.
LogLines open_log_near(
    const std::filesystem::path& path, std::error_code& error, const LogPlaces& places, std::uint64_t line);

}  // namespace tallowick
