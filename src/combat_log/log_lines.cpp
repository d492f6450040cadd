#include "log_lines.h"

#include <cstring>

#include "text.h"

namespace tallowick {
namespace {

// The game's lines have some hundred bytes. Anything longer than this is not a real line.
constexpr std::size_t longestLine = 32 * 1024 * 1024;

}  // namespace

bool LogLines::next(std::string_view& line) {
    while (next_raw(line)) {
        if (!allText_ && !is_utf8(line)) continue;
        ++number_;
        return true;
    }
    return false;
}

void LogLines::skip_rest_of_line() {
    std::string_view rest;
    next_raw(rest);
}

bool LogLines::next_raw(std::string_view& line) {
    for (searched_ = begin_;;) {
        const char* begin = buffer_.data() + begin_;
        const char* from = buffer_.data() + searched_;
        if (const void* lineEnd = std::memchr(from, '\n', end_ - searched_)) {
            line = {begin, static_cast<const char*>(lineEnd)};
            place_ = given_ + begin_;
            begin_ += line.size() + 1;
            if (line.ends_with('\r')) line.remove_suffix(1);
            return true;
        }
        if (read_more()) continue;
        line = {buffer_.data() + begin_, end_ - begin_};
        if (line.empty()) return false;
        isWhole_ = false;
        place_ = given_ + begin_;
        begin_ = end_;
        allText_ = false;  // the bytes were not checked yet
        return true;
    }
}

bool LogLines::read_more() {
    if (begin_ != 0) {
        std::memmove(buffer_.data(), buffer_.data() + begin_, end_ - begin_);
        end_ -= begin_;
        given_ += std::exchange(begin_, 0);
        if (given_ / betweenLogPlaces > places_.back().bytes / betweenLogPlaces)
            places_.push_back({number_, given_});
    }
    if (end_ >= longestLine) {
        buffer_[0] = '\xFF';  // marks a line that is not valid text
        given_ += std::exchange(end_, 1) - 1;
    }
    searched_ = end_;
    if (end_ == buffer_.size()) buffer_.resize(2 * end_);
    const auto size = bytes_(buffer_.data() + end_, buffer_.size() - end_);
    end_ += size;
    // Nearly always, all lines are valid text. Checking them all at once is faster than one after another.
    const void* lastEnd = memrchr(buffer_.data() + searched_, '\n', size);
    allText_ = lastEnd != nullptr && is_utf8({buffer_.data(), static_cast<const char*>(lastEnd)});
    return size != 0;
}

}  // namespace tallowick
