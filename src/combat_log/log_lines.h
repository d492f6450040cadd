#pragma once

#include <cstdint>
#include <functional>
#include <string_view>
#include <utility>
#include <vector>

namespace tallowick {

// Puts the next bytes of a log at `to`, at most `room`, and tells how many; 0 at the end.
using LogBytes = std::function<std::size_t(char* to, std::size_t room)>;

// Places to begin reading at are near enough that the way to any line is short, and far enough apart to be
// few.
constexpr std::uint64_t betweenLogPlaces = 16 * 1024 * 1024;

// Where a line begins: so much of the log is before it.
struct LinePlace {
    std::uint64_t lines = 0;
    std::uint64_t bytes = 0;
};

// Gives a log line by line, without line ends. A line lives until the next call.
class LogLines {
public:
    // `from` is where the bytes begin. The buffer grows with the longest line.
    explicit LogLines(LogBytes bytes, LinePlace from = {}, std::size_t buffer = 256 * 1024)
        : bytes_(std::move(bytes)), buffer_(buffer), given_(from.bytes), number_(from.lines), places_{from} {}

    bool next(std::string_view& line);                // leaves out what is no UTF-8, and does not count it
    std::uint64_t number() const { return number_; }  // of the latest line, from 1
    std::uint64_t place() const { return place_; }    // where it begins
    std::uint64_t next_place() const { return given_ + begin_; }
    bool is_whole() const { return isWhole_; }  // the last line may lack its end: somebody still writes it

    // For bytes that begin in the midst of a line.
    void skip_rest_of_line();

    // Of some of the lines that were read.
    const std::vector<LinePlace>& places() const { return places_; }

private:
    bool next_raw(std::string_view& line);
    bool read_more();

    LogBytes bytes_;
    std::vector<char> buffer_;
    std::size_t begin_ = 0;     // of the bytes not given out yet
    std::size_t searched_ = 0;  // up to here the next line does not end
    std::size_t end_ = 0;
    std::uint64_t given_;   // bytes of the log before the buffer
    bool allText_ = false;  // every whole line in the buffer is UTF-8
    bool isWhole_ = true;
    std::uint64_t number_;
    std::uint64_t place_ = 0;
    std::vector<LinePlace> places_;
};

}  // namespace tallowick
