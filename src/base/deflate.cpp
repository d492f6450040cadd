#include "deflate.h"

#include <fcntl.h>
#include <isa-l/igzip_lib.h>
#include <libdeflate.h>
#include <sys/stat.h>
#include <unistd.h>
#include <zlib.h>

#include <algorithm>
#include <condition_variable>
#include <map>
#include <memory>
#include <mutex>

namespace tallowick {
namespace {

// The size of a piece: small enough to keep all processors busy with one large file, and large enough to
// compress as well as the whole file.
constexpr std::size_t pieceSize = 1 << 20;
constexpr std::size_t mostWaiting = 32;  // batches

using Step = FileFailure::Step;

struct FreeCompressor {
    void operator()(libdeflate_compressor* compressor) const { libdeflate_free_compressor(compressor); }
};

libdeflate_compressor* compressor_of(int level) {
    thread_local std::map<int, std::unique_ptr<libdeflate_compressor, FreeCompressor>> compressors;
    auto& compressor = compressors[level];
    if (!compressor) compressor.reset(libdeflate_alloc_compressor(level));
    return compressor.get();
}

// Large buffers are kept for the next piece: getting fresh memory for each costs a tenth of the time.
char* reused(std::string& room, std::size_t size) {
    if (room.size() < size) room.resize(size);
    return room.data();
}

std::string deflated(std::string_view bytes, int level) {
    thread_local std::string room;
    auto* compressor = compressor_of(level);
    const auto most = libdeflate_deflate_compress_bound(compressor, bytes.size());
    char* data = reused(room, most);
    return {data, libdeflate_deflate_compress(compressor, bytes.data(), bytes.size(), data, most)};
}

// libdeflate ends each stream with a block marked as the last. To let another piece follow, that mark is
// cleared and an empty stored block fills up the byte. To find where the last block begins, the stream is
// unpacked again. That takes a quarter of the time for compressing, and it is still twice as fast as a
// library that can join streams.
void open_end(std::string& data, std::size_t contentSize) {
    thread_local std::string content;
    z_stream stream{};
    inflateInit2(&stream, -MAX_WBITS);
    stream.next_in = reinterpret_cast<Bytef*>(data.data());
    stream.avail_in = static_cast<uInt>(data.size());
    stream.next_out = reinterpret_cast<Bytef*>(reused(content, contentSize));
    stream.avail_out = static_cast<uInt>(contentSize);

    std::size_t lastBlock = 0, end = 0;  // in bits
    constexpr int inLastBlock = 64, unusedBits = 7;
    while (inflate(&stream, Z_BLOCK) == Z_OK) {
        end = stream.total_in * 8 - (stream.data_type & unusedBits);
        if (stream.data_type & inLastBlock) break;
        lastBlock = end;
    }
    inflateEnd(&stream);

    data[lastBlock / 8] &= static_cast<char>(~(1 << lastBlock % 8));
    const bool headerFits = end % 8 != 0 && end % 8 <= 5;
    data.resize((end + 7) / 8 + (headerFits ? 0 : 1));
    data.append("\x00\x00\xff\xff", 4);
}

struct Piece {
    std::size_t file;
    ino_t identity;  // of the file when its pieces were planned
    std::uint64_t fileSize, offset;
    std::size_t size;
    bool last() const { return offset + size == fileSize; }
};

// What one thread does at a time: small files go together, or the threads would mostly wait for each other.
using Batch = std::vector<Piece>;

std::vector<Batch> batches_of(const std::vector<fs::path>& files, ByteRange range) {
    constexpr std::size_t mostPieces = 64;
    std::vector<Batch> batches;
    std::size_t held = 0;  // bytes in the last batch
    const auto add = [&](const Piece& piece) {
        if (batches.empty() || held + piece.size > pieceSize || batches.back().size() == mostPieces) {
            batches.emplace_back();
            held = 0;
        }
        batches.back().push_back(piece);
        held += piece.size;
    };
    for (std::size_t file = 0; file < files.size(); ++file) {
        struct stat status{};
        if (!files[file].empty() && ::stat(files[file].c_str(), &status) != 0)
            throw FileFailure(Step::read, files[file], last_error());
        const auto size = std::min(static_cast<std::uint64_t>(status.st_size), range.end);
        auto offset = std::min(range.begin, size);
        for (; size - offset > pieceSize; offset += pieceSize)
            add({file, status.st_ino, size, offset, pieceSize});
        add({file, status.st_ino, size, offset, static_cast<std::size_t>(size - offset)});
    }
    return batches;
}

// Reads a piece. The result is valid until this thread reads the next one.
std::string_view read_piece(const fs::path& path, const Piece& piece) {
    thread_local std::string room;
    const OpenFile file(path, O_RDONLY);
    if (file.number < 0) throw FileFailure(Step::read, path, last_error());
    char* bytes = reused(room, piece.size);
    std::size_t done = 0;
    ssize_t count = 1;
    while (done < piece.size && count > 0) {
        count =
            ::pread(file.number, bytes + done, piece.size - done, static_cast<off_t>(piece.offset + done));
        if (count > 0) done += static_cast<std::size_t>(count);
    }
    if (count < 0) throw FileFailure(Step::read, path, last_error());
    // If the file was replaced meanwhile, pieces of the old and the new file would be mixed.
    struct stat status{};
    const bool replaced = ::fstat(file.number, &status) != 0 || status.st_ino != piece.identity;
    if (replaced || done < piece.size)
        throw FileFailure(Step::read, path, std::make_error_code(std::errc::text_file_busy));
    return {bytes, piece.size};
}

DeflatedPiece deflate_piece(const std::vector<fs::path>& files, const Piece& piece, int level) {
    DeflatedPiece result{piece.file, piece.fileSize, piece.offset == 0, piece.last(), {}, piece.size, 0};
    if (files[piece.file].empty()) return result;
    const auto bytes = read_piece(files[piece.file], piece);
    result.crc = libdeflate_crc32(0, bytes.data(), bytes.size());
    result.data = deflated(bytes, level);
    if (!piece.last()) open_end(result.data, bytes.size());
    return result;
}

using DeflatedBatch = std::vector<DeflatedPiece>;

// Puts the results of several threads back into order. A thread that is far ahead waits, so that few results
// are in memory.
class InOrder {
public:
    explicit InOrder(const std::function<void(const DeflatedPiece&)>& take) : take_(take) {}

    void bring(std::size_t index, DeflatedBatch batch) {
        std::unique_lock guard(lock_);
        changed_.wait(guard, [&] { return stopped_ || index < next_ + mostWaiting; });
        if (stopped_) return;
        waiting_.emplace(index, std::move(batch));
        for (auto ready = waiting_.begin(); ready != waiting_.end() && ready->first == next_;
            ready = waiting_.erase(ready), ++next_)
            std::for_each(ready->second.begin(), ready->second.end(), take_);
        changed_.notify_all();
    }

    void stop() {
        const std::lock_guard guard(lock_);
        stopped_ = true;
        changed_.notify_all();
    }

private:
    const std::function<void(const DeflatedPiece&)>& take_;
    std::mutex lock_;
    std::condition_variable changed_;
    std::map<std::size_t, DeflatedBatch> waiting_;
    std::size_t next_ = 0;
    bool stopped_ = false;
};

}  // namespace

void deflate_files(const std::vector<fs::path>& files, int level,
    const std::function<void(const DeflatedPiece&)>& take, std::size_t threads, ByteRange range) {
    const auto batches = batches_of(files, range);
    InOrder order(take);
    in_parallel(
        batches.size(),
        [&](std::size_t index) {
            try {
                DeflatedBatch done;
                for (const auto& piece : batches[index]) done.push_back(deflate_piece(files, piece, level));
                order.bring(index, std::move(done));
            } catch (...) {
                order.stop();
                throw;
            }
        },
        threads);
}

void gzip_file(const fs::path& file, const fs::path& target, int level, std::size_t threads, ByteRange range,
    std::string_view heading) {
    constexpr char header[] = "\x1f\x8b\x08\0\0\0\0\0\0\x03";  // no name, no time, made on Unix
    NewFile packed(target);
    packed.append({header, sizeof header - 1});
    std::uint32_t end[2] = {};  // the checksum and the size, both of the content
    if (!heading.empty()) {
        auto data = deflated(heading, level);
        open_end(data, heading.size());
        packed.append(data);
        end[0] = libdeflate_crc32(0, heading.data(), heading.size());
        end[1] = static_cast<std::uint32_t>(heading.size());
    }
    deflate_files(
        {file},
        level,
        [&](const DeflatedPiece& piece) {
            end[0] = joined_crc(end[0], piece.crc, piece.size);
            end[1] += static_cast<std::uint32_t>(piece.size);
            packed.append(piece.data);
        },
        threads,
        range);
    packed.append({reinterpret_cast<const char*>(end), sizeof end});
    packed.keep();
}

std::uint32_t joined_crc(std::uint32_t first, std::uint32_t second, std::uint64_t secondSize) {
    return static_cast<std::uint32_t>(crc32_combine(first, second, static_cast<z_off_t>(secondSize)));
}

bool inflate_stream(
    const std::function<std::string_view()>& more, const std::function<void(std::string_view)>& take) {
    thread_local const auto state = std::make_unique<inflate_state>();
    thread_local std::string room(1 << 18, '\0');
    isal_inflate_init(state.get());
    while (state->block_state != ISAL_BLOCK_FINISH) {
        if (state->avail_in == 0) {
            const auto piece = more();
            state->next_in = reinterpret_cast<std::uint8_t*>(const_cast<char*>(piece.data()));
            state->avail_in = static_cast<std::uint32_t>(piece.size());
        }
        const bool ended = state->avail_in == 0;
        state->next_out = reinterpret_cast<std::uint8_t*>(room.data());
        state->avail_out = static_cast<std::uint32_t>(room.size());
        if (isal_inflate(state.get()) < 0) return false;
        const auto count = room.size() - state->avail_out;
        if (count == 0 && ended && state->block_state != ISAL_BLOCK_FINISH) return false;
        if (count > 0) take({room.data(), count});
    }
    return true;
}

}  // namespace tallowick
