#pragma once

#include <condition_variable>
#include <cstdint>
#include <filesystem>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <system_error>
#include <thread>
#include <vector>

#include "log_lines.h"

namespace tallowick {

struct InflatedPlace;  // everything that is needed to continue unpacking at this place
using InflatedPlaces = std::vector<std::shared_ptr<const InflatedPlace>>;

// The places from which a log can be read without its beginning. They are found when the log is read to its
// end.
struct LogPlaces {
    std::vector<LinePlace> lines;
    InflatedPlaces inflated;  // only for a packed log
};

// The lines of a log file from this place on, perhaps with some lines before it. If the name ends in ".gz",
// it is unpacked. A damaged file ends where the damage begins.
LogLines open_log_near(
    const std::filesystem::path& path, std::error_code& error, const LogPlaces& places, std::uint64_t line);

// The first line of a log, or as much of it as tells it from others. Empty if there is none yet.
std::string first_line_of_log(const std::filesystem::path& path);

// A log file that several threads read at the same time. If it is packed, it is first unpacked to find the
// places where they can begin.
class SharedLog {
public:
    SharedLog(std::filesystem::path path, std::size_t readers);

    // Places at which it is useful to divide the log. Some may be after its end.
    const std::vector<std::uint64_t>& cuts() const { return cuts_; }

    LogLines open(std::uint64_t begin, std::error_code& error);  // from this byte on
    InflatedPlaces places();                                     // call this after the whole log was read

private:
    void keep(std::shared_ptr<const InflatedPlace> place);
    void find_places(const std::stop_token& stop);

    std::filesystem::path path_;
    std::vector<std::uint64_t> cuts_;
    std::mutex lock_;
    std::condition_variable found_;
    InflatedPlaces places_;
    std::optional<std::uint64_t> size_;  // once it is known
    std::jthread scout_;                 // must be the last member, because its thread uses the others
};

}  // namespace tallowick
