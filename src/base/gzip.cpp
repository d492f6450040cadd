#include "gzip.h"

#include <isa-l/igzip_lib.h>
#include <libdeflate.h>

#include <memory>

#include "deflate.h"

namespace tallowick {
namespace {

std::string little_endian(std::uint32_t value) {
    std::string bytes;
    for (int shift = 0; shift < 32; shift += 8) bytes += static_cast<char>(value >> shift);
    return bytes;
}

}  // namespace

std::string gzip(std::string_view bytes, int level) {
    const std::unique_ptr<libdeflate_compressor, decltype(&libdeflate_free_compressor)> compressor(
        libdeflate_alloc_compressor(level), libdeflate_free_compressor);
    std::string packed(libdeflate_gzip_compress_bound(compressor.get(), bytes.size()), '\0');
    packed.resize(
        libdeflate_gzip_compress(compressor.get(), bytes.data(), bytes.size(), packed.data(), packed.size()));
    return packed;
}

std::optional<std::string> gunzip(std::string_view bytes) {
    const auto state = std::make_unique<inflate_state>();
    isal_inflate_init(state.get());
    state->crc_flag = ISAL_GZIP;
    state->next_in = reinterpret_cast<std::uint8_t*>(const_cast<char*>(bytes.data()));
    state->avail_in = static_cast<std::uint32_t>(bytes.size());

    std::string content, room(1 << 18, '\0');
    for (;;) {
        state->next_out = reinterpret_cast<std::uint8_t*>(room.data());
        state->avail_out = static_cast<std::uint32_t>(room.size());
        if (isal_inflate(state.get()) != ISAL_DECOMP_OK) return std::nullopt;
        const auto count = room.size() - state->avail_out;
        content.append(room, 0, count);
        if (state->block_state == ISAL_BLOCK_FINISH) {
            if (state->avail_in == 0) return content;
            isal_inflate_reset(state.get());
        } else if (count == 0) {
            return std::nullopt;
        }
    }
}

void gzip_file(const fs::path& from, const fs::path& to, int level) {
    NewFile file(to);
    file.append(std::string_view("\x1f\x8b\x08\x00\x00\x00\x00\x00\x00\xff", 10));
    std::uint32_t crc = 0;
    std::uint64_t size = 0;
    deflate_files({from}, level, [&](const DeflatedPiece& piece) {
        file.append(piece.data);
        crc = joined_crc(crc, piece.crc, piece.size);
        size += piece.size;
    });
    file.append(little_endian(crc) + little_endian(static_cast<std::uint32_t>(size)));
    file.keep();
}

}  // namespace tallowick
