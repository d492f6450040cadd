#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "new_file.h"
#include "workers.h"

// Deflate streams: how files are packed inside an archive.
namespace tallowick {

// One piece of a file as it stands in its deflate stream. The pieces of a file in a row are one valid stream.
struct DeflatedPiece {
    std::size_t file;  // index in the list that was given
    std::uint64_t fileSize;
    bool first, last;
    std::string data;
    std::uint64_t size;  // before compression
    std::uint32_t crc;
};

// Which bytes of a file are packed. The default is all of them.
struct ByteRange {
    std::uint64_t begin = 0, end = UINT64_MAX;
};

// Compresses files on all processors and hands their pieces to `take`, one at a time and in order. The result
// depends on the contents alone. A few dozen pieces are in memory, however large the files. An empty path
// stands for an empty file. Throws FileFailure, and what `take` throws.
void deflate_files(const std::vector<fs::path>& files, int level,
    const std::function<void(const DeflatedPiece&)>& take, std::size_t threads = worker_threads(),
    ByteRange range = {});  // of each file

// Packs a file as gzip, with this text before it. Bytes that are written to the file meanwhile are left out.
// The target appears whole or not at all. Throws FileFailure.
void gzip_file(const fs::path& file, const fs::path& target, int level,
    std::size_t threads = worker_threads(), ByteRange range = {}, std::string_view heading = {});

// The checksum of two texts one after the other, calculated from the checksums of both.
std::uint32_t joined_crc(std::uint32_t first, std::uint32_t second, std::uint64_t secondSize);

// Unpacks one raw deflate stream. `more` gives the next piece of it, empty at the end; `take` gets the
// contents. False when the stream is damaged or cut off.
bool inflate_stream(
    const std::function<std::string_view()>& more, const std::function<void(std::string_view)>& take);

}  // namespace tallowick
