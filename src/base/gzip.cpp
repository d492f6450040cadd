/*
 * Packs and unpacks whole gzip streams in memory with libdeflate, which needs the room for its
 * output beforehand. Packing asks for an upper bound; unpacking takes the size that the stream
 * states and checks it before it allocates.
 */
#include "gzip.h"

#include <libdeflate.h>

#include <memory>
#include <new>

namespace tallowick {
namespace {

using Compressor = std::unique_ptr<libdeflate_compressor,
    decltype([](libdeflate_compressor* it) { libdeflate_free_compressor(it); })>;
using Decompressor = std::unique_ptr<libdeflate_decompressor,
    decltype([](libdeflate_decompressor* it) { libdeflate_free_decompressor(it); })>;

// The stream ends with the size of its content. No content shrinks to less than a thousandth.
std::optional<std::size_t> stated_size(std::string_view stream) {
    constexpr std::size_t strongest = 1032;
    // A gzip header has at least 10 bytes and the end has 8.
    if (stream.size() < 18) return std::nullopt;
    std::size_t size = 0;
    // The lowest byte comes first, so reading starts at the last: 00 01 00 00 gives 256.
    for (int i = 1; i <= 4; ++i) size = size << 8 | static_cast<unsigned char>(stream[stream.size() - i]);
    // A stream of 100 bytes may state up to 104231, since that divided by 1032 is still 100.
    return size / strongest > stream.size() ? std::nullopt : std::optional(size);
}

}  // namespace

std::string to_gzip(std::string_view bytes, int level) {
    const Compressor compressor(libdeflate_alloc_compressor(level));
    if (!compressor) throw std::bad_alloc();
    const auto most = libdeflate_gzip_compress_bound(compressor.get(), bytes.size());
    const std::unique_ptr<char[]> room(new char[most]);  // pages that are never written to take no memory
    return {
        room.get(), libdeflate_gzip_compress(compressor.get(), bytes.data(), bytes.size(), room.get(), most)};
}

std::optional<std::string> from_gzip(std::string_view stream, std::size_t most) {
    const Decompressor decompressor(libdeflate_alloc_decompressor());
    if (!decompressor) throw std::bad_alloc();
    const auto size = stated_size(stream);
    if (!size || *size > most) return std::nullopt;
    std::string bytes(*size, '\0');
    // Without a place for the actual size, libdeflate also fails when the content is shorter than
    // stated.
    const auto result = libdeflate_gzip_decompress(
        decompressor.get(), stream.data(), stream.size(), bytes.data(), bytes.size(), nullptr);
    if (result != LIBDEFLATE_SUCCESS) return std::nullopt;
    return bytes;
}

}  // namespace tallowick
