#include "log_file.h"

#include <isa-l/igzip_lib.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <cstring>
#include <utility>

#include "read_ahead.h"
#include "text.h"

namespace tallowick {

struct InflatedPlace {
    std::uint64_t text = 0;                                       // so much was inflated,
    std::uint64_t packed = 0;                                     // from so much of the file
    inflate_state inflater = {.block_state = ISAL_BLOCK_FINISH};  // as if behind a member
};

namespace {

constexpr std::uint64_t shortestPart = 4 * 1024 * 1024;

using File = std::unique_ptr<std::FILE, decltype([](std::FILE* file) { std::fclose(file); })>;

// Inflates a file on another thread, ahead of its reader.
class InflatedLog {
public:
    // The file is open at the place.
    InflatedLog(File file, const InflatedPlace& from, LogPlaces* found)
        : file_(std::move(file)), at_(from), found_(found) {}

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
        if (at_.inflater.avail_in != 0) return true;
        const auto size = std::fread(input_.data(), 1, input_.size(), file_.get());
        at_.inflater.next_in = input_.data();
        at_.inflater.avail_in = static_cast<std::uint32_t>(size);
        at_.packed += size;
        return size != 0;
    }

    bool inflate(Block& block) {
        if (found_ != nullptr) note_place();
        auto& inflater = at_.inflater;
        inflater.next_out = block.bytes.get();
        inflater.avail_out = Block::room;
        // Text that found no room in the block before is still to come when no compressed bytes are left.
        bool leftOver = inflater.block_state != ISAL_BLOCK_FINISH;
        while (!damaged_ && inflater.avail_out != 0 && (feed() || std::exchange(leftOver, false))) {
            if (inflater.block_state == ISAL_BLOCK_FINISH) {
                isal_inflate_reset(&inflater);  // keeps the input
                inflater.crc_flag = ISAL_GZIP;
            }
            damaged_ = isal_inflate(&inflater) != ISAL_DECOMP_OK;
        }
        block.size = Block::room - inflater.avail_out;
        at_.text += block.size;
        return block.size != 0;
    }

    void note_place() {
        auto& places = found_->inflated;
        if (at_.text / betweenLogPlaces <= places.size()) return;
        auto place = std::make_shared<InflatedPlace>(at_);
        place->packed -= std::exchange(place->inflater.avail_in, 0);  // what is at hand will be read again
        places.push_back(std::move(place));
    }

    File file_;
    std::vector<std::uint8_t> input_ = std::vector<std::uint8_t>(128 * 1024);
    InflatedPlace at_;
    LogPlaces* found_;
    bool damaged_ = false;
    ReadAhead<Block> blocks_{[this](Block& block) { return inflate(block); }};
    Block* block_ = &blocks_.next();
    std::size_t given_ = 0;
};

void skip(InflatedLog& log, std::uint64_t bytes) {
    std::vector<char> skipped(256 * 1024);
    while (bytes != 0) {
        const auto size = log.read(skipped.data(), std::min(bytes, skipped.size()));
        if (size == 0) return;
        bytes -= size;
    }
}

bool is_packed(const std::filesystem::path& path) { return ascii_lower(path.native()).ends_with(".gz"); }

// The text of a log from this byte on.
LogBytes open_at(const std::filesystem::path& path, std::error_code& error, const LogPlaces& places,
    std::uint64_t begin, LogPlaces* found) {
    const bool packed = is_packed(path);
    const auto after =
        std::ranges::upper_bound(places.inflated, begin, {}, [](const auto& place) { return place->text; });
    const auto from = after == places.inflated.begin() ? InflatedPlace() : **std::prev(after);
    File file(std::fopen(path.c_str(), "rb"));
    if (!file || fseeko(file.get(), static_cast<off_t>(packed ? from.packed : begin), SEEK_SET) != 0) {
        error.assign(errno, std::generic_category());
        return {};
    }
    std::setvbuf(file.get(), nullptr, _IONBF, 0);
    if (!packed) {
        return [file = std::shared_ptr(std::move(file))](
                   char* to, std::size_t room) { return std::fread(to, 1, room, file.get()); };
    }
    const auto log = std::make_shared<InflatedLog>(std::move(file), from, found);
    skip(*log, begin - from.text);
    return [log](char* to, std::size_t room) { return log->read(to, room); };
}

}  // namespace

std::vector<std::uint64_t> cut_log(const std::filesystem::path& path, std::size_t most) {
    std::error_code error;
    const auto size = std::filesystem::file_size(path, error);
    if (error || is_packed(path)) return {};
    const auto count = std::clamp<std::uint64_t>(size / shortestPart, 1, most);
    std::vector<std::uint64_t> cuts;
    for (std::uint64_t part = 1; part != count; ++part) cuts.push_back(size / count * part);
    return cuts;
}

LogLines open_log(
    const std::filesystem::path& path, std::error_code& error, std::uint64_t begin, LogPlaces* found) {
    return LogLines(open_at(path, error, {}, begin, found), {0, begin});
}

LogLines open_log_near(
    const std::filesystem::path& path, std::error_code& error, const LogPlaces& places, std::uint64_t line) {
    const auto& lines = places.lines;
    const auto after = std::ranges::lower_bound(lines, line, {}, &LinePlace::lines);
    const auto from = after == lines.begin() ? LinePlace() : *std::prev(after);
    return LogLines(open_at(path, error, places, from.bytes, nullptr), from);
}

}  // namespace tallowick
