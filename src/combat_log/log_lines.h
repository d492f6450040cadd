#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <string_view>
#include <system_error>
#include <utility>
#include <vector>

namespace tallowick {

// Puts the next bytes of a log at `to`, at most `room`, and tells how many; 0 at the end.
using LogBytes = std::function<std::size_t(char* to, std::size_t room)>;

// A log on disk, inflated when its name ends in ".gz". A damaged file ends where the damage begins.
LogBytes open_log(const std::filesystem::path& path, std::error_code& error);

// Gives a log line by line, without line ends. A line lives until the next call.
class LogLines {
public:
    // The buffer grows with the longest line.
    explicit LogLines(LogBytes bytes, std::size_t buffer = 256 * 1024)
        : bytes_(std::move(bytes)), buffer_(buffer) {}

    bool next(std::string_view& line);                // leaves out what is no UTF-8, and does not count it
    std::uint64_t number() const { return number_; }  // of the latest line, from 1

private:
    bool next_raw(std::string_view& line);
    bool read_more();

    LogBytes bytes_;
    std::vector<char> buffer_;
    std::size_t begin_ = 0;     // of the bytes not given out yet
    std::size_t searched_ = 0;  // up to here the next line does not end
    std::size_t end_ = 0;
    bool allText_ = false;  // every whole line in the buffer is UTF-8
    std::uint64_t number_ = 0;
};

}  // namespace tallowick
