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
    std::uint64_t text = 0;                                       // bytes that were unpacked
    std::uint64_t packed = 0;                                     // bytes of the file that this needed
    inflate_state inflater = {.block_state = ISAL_BLOCK_FINISH};  // as if a new gzip member began here
};

namespace {

constexpr std::uint64_t shortestPart = 4 * 1024 * 1024;
// Text is usually about so many times larger, and seldom twice as much.
constexpr std::uint64_t packedBy = 10;
// With fewer threads it is not faster, because each part of a packed log is unpacked three times.
constexpr std::size_t leastToInflate = 4;

using TellPlace = std::function<void(std::shared_ptr<const InflatedPlace>)>;
using File = std::unique_ptr<std::FILE, decltype([](std::FILE* file) { std::fclose(file); })>;

// If the disk fails, that must not look like the end of the log.
std::size_t read_from(std::FILE* file, void* to, std::size_t room) {
    const auto size = std::fread(to, 1, room, file);
    if (std::ferror(file)) throw std::system_error(errno, std::generic_category());
    return size;
}

// Unpacks a file on another thread, so that its reader does not have to wait.
class InflatedLog {
public:
    // The file is open at this place. `tell` is called on the other thread for each further place where
    // reading can begin.
    InflatedLog(File file, const InflatedPlace& from, TellPlace tell)
        : file_(std::move(file)), at_(from), tell_(std::move(tell)) {}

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
        std::size_t size = 0;  // 0 at the end
    };

    // Whether there are more compressed bytes.
    bool feed() {
        if (at_.inflater.avail_in != 0) return true;
        const auto size = read_from(file_.get(), input_.data(), input_.size());
        at_.inflater.next_in = input_.data();
        at_.inflater.avail_in = static_cast<std::uint32_t>(size);
        at_.packed += size;
        return size != 0;
    }

    bool inflate(Block& block) {
        if (tell_ && at_.text / betweenLogPlaces > told_) tell_place();
        auto& inflater = at_.inflater;
        inflater.next_out = block.bytes.get();
        inflater.avail_out = Block::room;
        // There may be unpacked text that did not fit into the last block, even if there are no compressed
        // bytes left.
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

    void tell_place() {
        auto place = std::make_shared<InflatedPlace>(at_);
        place->packed -= std::exchange(place->inflater.avail_in, 0);  // these bytes will be read again
        tell_(std::move(place));
        ++told_;
    }

    File file_;
    std::vector<std::uint8_t> input_ = std::vector<std::uint8_t>(128 * 1024);
    InflatedPlace at_;
    TellPlace tell_;
    std::uint64_t told_ = 0;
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
LogBytes open_at(const std::filesystem::path& path, std::error_code& error, const InflatedPlaces& places,
    std::uint64_t begin, TellPlace tell = {}) {
    const bool packed = is_packed(path);
    const auto after =
        std::ranges::upper_bound(places, begin, {}, [](const auto& place) { return place->text; });
    const auto from = after == places.begin() ? InflatedPlace() : **std::prev(after);
    File file(std::fopen(path.c_str(), "rb"));
    if (!file || fseeko(file.get(), static_cast<off_t>(packed ? from.packed : begin), SEEK_SET) != 0) {
        error.assign(errno, std::generic_category());
        return {};
    }
    std::setvbuf(file.get(), nullptr, _IONBF, 0);
    if (!packed) {
        return [file = std::shared_ptr(std::move(file))](
                   char* to, std::size_t room) { return read_from(file.get(), to, room); };
    }
    const auto log = std::make_shared<InflatedLog>(std::move(file), from, std::move(tell));
    skip(*log, begin - from.text);
    return [log](char* to, std::size_t room) { return log->read(to, room); };
}

}  // namespace

LogLines open_log_near(
    const std::filesystem::path& path, std::error_code& error, const LogPlaces& places, std::uint64_t line) {
    const auto& lines = places.lines;
    const auto after = std::ranges::lower_bound(lines, line, {}, &LinePlace::lines);
    const auto from = after == lines.begin() ? LinePlace() : *std::prev(after);
    return LogLines(open_at(path, error, places.inflated, from.bytes), from);
}

std::string first_line_of_log(const std::filesystem::path& path) {
    constexpr std::size_t most = 512;  // the game writes its first 4 KB at once
    std::string text(most, '\0'), packed(16 * 1024, '\0');
    const File file(std::fopen(path.c_str(), "rb"));
    if (!file) return "";
    std::setvbuf(file.get(), nullptr, _IONBF, 0);
    if (is_packed(path)) {
        inflate_state inflater;
        isal_inflate_init(&inflater);
        inflater.crc_flag = ISAL_GZIP;
        inflater.next_in = reinterpret_cast<std::uint8_t*>(packed.data());
        inflater.avail_in =
            static_cast<std::uint32_t>(std::fread(packed.data(), 1, packed.size(), file.get()));
        inflater.next_out = reinterpret_cast<std::uint8_t*>(text.data());
        inflater.avail_out = most;
        isal_inflate(&inflater);
        text.resize(most - inflater.avail_out);
    } else {
        text.resize(std::fread(text.data(), 1, most, file.get()));
    }
    const auto end = text.find_first_of("\r\n");
    if (end == text.npos && text.size() < most) return "";
    return to_utf8(text.substr(0, end));
}

SharedLog::SharedLog(std::filesystem::path path, std::size_t readers) : path_(std::move(path)) {
    const bool packed = is_packed(path_);
    if (readers < (packed ? leastToInflate : 2)) return;
    std::error_code error;
    const auto size = std::filesystem::file_size(path_, error) * (packed ? packedBy : 1);
    if (error) return;
    // There are more parts than threads, because some parts take longer than others.
    auto step = std::max<std::uint64_t>(size / (5 * readers), shortestPart);
    if (packed) step = (step / betweenLogPlaces + 1) * betweenLogPlaces;
    for (auto cut = step; cut < (packed ? 2 * size : size); cut += step) cuts_.push_back(cut + 1);
    if (packed && !cuts_.empty())
        scout_ = std::jthread([this](const std::stop_token& stop) { find_places(stop); });
}

LogLines SharedLog::open(std::uint64_t begin, std::error_code& error) {
    InflatedPlaces places;
    TellPlace tell = [this](auto place) { keep(std::move(place)); };
    if (scout_.joinable()) {
        std::unique_lock guard(lock_);
        found_.wait(guard, [&] { return size_ || places_.size() >= begin / betweenLogPlaces; });
        if (begin != 0 && size_ && begin >= *size_)
            return LogLines([](char*, std::size_t) { return 0; }, {0, begin});
        places = places_;
        tell = {};
    }
    return LogLines(open_at(path_, error, places, begin, std::move(tell)), {0, begin});
}

InflatedPlaces SharedLog::places() {
    if (scout_.joinable()) scout_.join();
    return places_;
}

void SharedLog::keep(std::shared_ptr<const InflatedPlace> place) {
    const std::lock_guard guard(lock_);
    if (!places_.empty() && places_.back()->text >= place->text) return;  // then the log is read once more
    places_.push_back(std::move(place));
    found_.notify_all();
}

void SharedLog::find_places(const std::stop_token& stop) {
    // If reading fails here, the readers start at the places that were found before, and report the failure
    // themselves.
    std::uint64_t size = UINT64_MAX;
    try {
        std::error_code error;
        const auto bytes = open_at(path_, error, {}, 0, [this](auto place) { keep(std::move(place)); });
        if (error) throw std::system_error(error);
        std::vector<char> unread(256 * 1024);
        std::uint64_t seen = 0;
        for (std::size_t more = 1; !stop.stop_requested() && more != 0; seen += more)
            more = bytes(unread.data(), unread.size());
        size = seen;
    } catch (const std::exception&) {
    }
    const std::lock_guard guard(lock_);
    size_ = size;
    found_.notify_all();
}

}  // namespace tallowick
