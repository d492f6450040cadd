#pragma once

#include <cstdint>
#include <functional>
#include <string_view>
#include <utility>
#include <vector>

namespace tallowick {

// Copies the next bytes of a log to `to`, at most `room`. Returns their number; 0 at the end.
using LogBytes = std::function<std::size_t(char* to, std::size_t room)>;

// The distance between places from which a log can be read. It is small enough to reach each line quickly,
// and large enough to need few places.
constexpr std::uint64_t betweenLogPlaces = 16 * 1024 * 1024;

// The place where a line begins: the bytes and lines before it.
struct LinePlace {
    std::uint64_t lines = 0;
    std::uint64_t bytes = 0;
};

// Returns a log's lines one after another, without line ends. A line is valid until the next call.
class LogLines {
public:
    // `from` is the place of the first byte. The buffer becomes as large as the longest line.
    explicit LogLines(LogBytes bytes, LinePlace from = {}, std::size_t buffer = 256 * 1024)
        : bytes_(std::move(bytes)), buffer_(buffer), given_(from.bytes), number_(from.lines), places_{from} {}

    bool next(std::string_view& line);                // lines that are not UTF-8 are left out and not counted
    std::uint64_t number() const { return number_; }  // the number of the last line, starting at 1
    std::uint64_t place() const { return place_; }    // the place where it begins
    bool is_whole() const { return isWhole_; }        // the game may still be writing the last line

    // The place behind the last whole line.
    std::uint64_t next_place() const { return isWhole_ ? given_ + begin_ : place_; }

    // Used if the bytes begin in the middle of a line.
    void skip_rest_of_line();

    // The places of some lines that were read.
    const std::vector<LinePlace>& places() const { return places_; }

private:
    bool next_raw(std::string_view& line);
    bool read_more();

    LogBytes bytes_;
    std::vector<char> buffer_;
    std::size_t begin_ = 0;     // the part of the buffer that was not returned yet
    std::size_t searched_ = 0;  // the next line does not end before this
    std::size_t end_ = 0;
    std::uint64_t given_;   // bytes of the log before the buffer
    bool allText_ = false;  // all complete lines in the buffer are valid UTF-8
    bool isWhole_ = true;
    std::uint64_t number_;
    std::uint64_t place_ = 0;
    std::vector<LinePlace> places_;
};

}  // namespace tallowick
