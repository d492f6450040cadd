#include "log_lines.h"

#include <isa-l/igzip_lib.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <cstring>
#include <memory>

#include "read_ahead.h"
#include "text.h"

namespace tallowick {
namespace {

// The game writes lines of some hundred bytes. A longer one than this is no line of a log.
constexpr std::size_t longestLine = 32 * 1024 * 1024;

using File = std::unique_ptr<std::FILE, decltype([](std::FILE* file) { std::fclose(file); })>;

// Inflates a file on another thread, ahead of its reader.
class InflatedLog {
public:
    explicit InflatedLog(File file) : file_(std::move(file)) {}

    std::size_t read(char* to, std::size_t room) {
        if (given_ == block_->size && block_->size != 0) {
            block_ = &blocks_.next();
            given_ = 0;
        }
        const auto size = std::min(room, block_->size - given_);
        std::memcpy(to, block_->bytes.get() + given_, size);
        given_ += size;
        return size;
    }

private:
    struct Block {
        static constexpr std::uint32_t room = 512 * 1024;
        std::unique_ptr<std::uint8_t[]> bytes = std::make_unique_for_overwrite<std::uint8_t[]>(room);
        std::size_t size = 0;  // 0 behind the end
    };

    // Whether compressed bytes are at hand.
    bool feed() {
        if (inflater_.avail_in != 0) return true;
        inflater_.next_in = input_.data();
        inflater_.avail_in =
            static_cast<std::uint32_t>(std::fread(input_.data(), 1, input_.size(), file_.get()));
        return inflater_.avail_in != 0;
    }

    bool inflate(Block& block) {
        inflater_.next_out = block.bytes.get();
        inflater_.avail_out = Block::room;
        // Text that found no room in the block before is still to come when no compressed bytes are left.
        bool leftOver = inflater_.block_state != ISAL_BLOCK_FINISH;
        while (!damaged_ && inflater_.avail_out != 0 && (feed() || std::exchange(leftOver, false))) {
            if (inflater_.block_state == ISAL_BLOCK_FINISH) {
                isal_inflate_reset(&inflater_);  // keeps the input
                inflater_.crc_flag = ISAL_GZIP;
            }
            damaged_ = isal_inflate(&inflater_) != ISAL_DECOMP_OK;
        }
        block.size = Block::room - inflater_.avail_out;
        return block.size != 0;
    }

    File file_;
    std::vector<std::uint8_t> input_ = std::vector<std::uint8_t>(128 * 1024);
    inflate_state inflater_ = {.block_state = ISAL_BLOCK_FINISH};  // as if behind a member
    bool damaged_ = false;
    ReadAhead<Block> blocks_{[this](Block& block) { return inflate(block); }};
    Block* block_ = &blocks_.next();
    std::size_t given_ = 0;
};

}  // namespace

LogBytes open_log(const std::filesystem::path& path, std::error_code& error) {
    File file(std::fopen(path.c_str(), "rb"));
    if (!file) {
        error.assign(errno, std::generic_category());
        return {};
    }
    std::setvbuf(file.get(), nullptr, _IONBF, 0);
    if (ascii_lower(path.native()).ends_with(".gz")) {
        return [log = std::make_shared<InflatedLog>(std::move(file))](
                   char* to, std::size_t room) { return log->read(to, room); };
    }
    return [file = std::shared_ptr(std::move(file))](
               char* to, std::size_t room) { return std::fread(to, 1, room, file.get()); };
}

bool LogLines::next(std::string_view& line) {
    while (next_raw(line)) {
        if (!allText_ && !is_utf8(line)) continue;
        ++number_;
        return true;
    }
    return false;
}

bool LogLines::next_raw(std::string_view& line) {
    for (searched_ = begin_;;) {
        const char* begin = buffer_.data() + begin_;
        const char* from = buffer_.data() + searched_;
        if (const void* lineEnd = std::memchr(from, '\n', end_ - searched_)) {
            line = {begin, static_cast<const char*>(lineEnd)};
            begin_ += line.size() + 1;
            if (line.ends_with('\r')) line.remove_suffix(1);
            return true;
        }
        if (read_more()) continue;
        line = {buffer_.data() + begin_, end_ - begin_};  // the last line may lack its end
        begin_ = end_;
        allText_ = false;  // it was not looked at yet
        return !line.empty();
    }
}

bool LogLines::read_more() {
    std::memmove(buffer_.data(), buffer_.data() + begin_, end_ - begin_);
    end_ -= std::exchange(begin_, 0);
    if (end_ >= longestLine) {
        buffer_[0] = '\xFF';  // stands for all that was read of this line, which thereby is no text
        end_ = 1;
    }
    searched_ = end_;
    if (end_ == buffer_.size()) buffer_.resize(2 * end_);
    const auto size = bytes_(buffer_.data() + end_, buffer_.size() - end_);
    end_ += size;
    // Nearly always all lines are text, which is found out faster at once than line by line.
    const void* lastEnd = memrchr(buffer_.data(), '\n', end_);
    allText_ = lastEnd != nullptr && is_utf8({buffer_.data(), static_cast<const char*>(lastEnd)});
    return size != 0;
}

}  // namespace tallowick
