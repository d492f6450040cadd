/*
 * Turns bytes into SHA-256 or FNV-1a digests, hex and base64, and draws random bytes. Both SHA-256
 * functions run through the Sha256 class, whose calls go in the order update, then finish_hex
 * once. OpenSSL does the hashing and supplies the randomness; the text encodings are done by hand
 * here.
 */
#include "digest.h"

#include <fcntl.h>
#include <openssl/evp.h>
#include <openssl/rand.h>
#include <unistd.h>

#include <array>
#include <cstdint>
#include <cstdio>
#include <stdexcept>
#include <system_error>
#include <vector>

#include "files.h"

namespace tallowick {

struct Sha256::Context {
    EVP_MD_CTX* hash = EVP_MD_CTX_new();
    ~Context() { EVP_MD_CTX_free(hash); }
};

Sha256::Sha256() : context_(std::make_unique<Context>()) {
    EVP_DigestInit_ex(context_->hash, EVP_sha256(), nullptr);
}

// Defined here, where Context is complete, because the unique_ptr must be able to delete it.
Sha256::~Sha256() = default;

void Sha256::update(std::string_view bytes) { EVP_DigestUpdate(context_->hash, bytes.data(), bytes.size()); }

// The digest is 32 raw bytes and becomes 64 hex digits. Finishing ends the OpenSSL context, so no
// update may follow.
std::string Sha256::finish_hex() {
    std::string digest(32, '\0');
    EVP_DigestFinal_ex(context_->hash, reinterpret_cast<unsigned char*>(digest.data()), nullptr);
    return to_hex(digest);
}

std::string sha256_hex(std::string_view bytes) {
    Sha256 hash;
    hash.update(bytes);
    return hash.finish_hex();
}

std::string sha256_hex_of_file(const std::filesystem::path& path) {
    const OpenFile file(path, O_RDONLY);
    if (file.number < 0) throw std::system_error(last_error(), path.string());
    Sha256 hash;
    // The file passes through this buffer in parts of up to 256 KiB, so memory use does not grow
    // with its size.
    std::vector<char> buffer(1 << 18);
    for (;;) {
        const auto count = ::read(file.number, buffer.data(), buffer.size());
        if (count < 0) throw std::system_error(last_error(), path.string());
        if (count == 0) return hash.finish_hex();
        hash.update({buffer.data(), static_cast<std::size_t>(count)});
    }
}

std::string fnv1a_hex(std::string_view text) {
    std::uint64_t hash = 14695981039346656037u;
    // The byte is mixed in before the multiplication, and the unsigned product wraps at 64 bits as
    // the hash requires. Swapping the two steps would give different hashes.
    for (const unsigned char c : text) hash = (hash ^ c) * 1099511628211u;
    // Sixteen digits, padded with zeros, and the closing null.
    char digits[17];
    std::snprintf(digits, sizeof digits, "%016llx", static_cast<unsigned long long>(hash));
    return digits;
}

std::string to_hex(std::string_view bytes) {
    constexpr std::string_view digits = "0123456789abcdef";
    std::string text;
    text.reserve(bytes.size() * 2);
    // As a signed char, a byte from 0x80 up would be negative and index outside the digits.
    for (const unsigned char byte : bytes) {
        text += digits[byte >> 4];
        text += digits[byte & 15];
    }
    return text;
}

namespace {

constexpr std::string_view base64Alphabet =
    "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";

// Maps a letter to its six bits, or to -1 outside the alphabet. The sign '=' is outside too, which
// makes from_base64 refuse padding in the middle.
constexpr auto base64Values = [] {
    std::array<signed char, 256> values;
    values.fill(-1);
    for (std::size_t i = 0; i < base64Alphabet.size(); ++i)
        values[static_cast<unsigned char>(base64Alphabet[i])] = static_cast<signed char>(i);
    return values;
}();

}  // namespace

// Three bytes become four letters, and a short group is filled up with zero bits. "M" is 0x4D, so
// its first six bits are 19, "T", and the next are 16, "Q"; the two places left become "==".
std::string to_base64(std::string_view bytes) {
    std::string text;
    text.reserve((bytes.size() + 2) / 3 * 4);
    for (std::size_t at = 0; at < bytes.size(); at += 3) {
        const auto group = bytes.substr(at, 3);
        unsigned bits = 0;
        for (std::size_t i = 0; i < 3; ++i)
            bits = bits << 8 | (i < group.size() ? static_cast<unsigned char>(group[i]) : 0u);
        for (std::size_t i = 0; i < 4; ++i)
            text += i <= group.size() ? base64Alphabet[bits >> (18 - 6 * i) & 63] : '=';
    }
    return text;
}

std::optional<std::string> from_base64(std::string_view text) {
    if (text.size() % 4 != 0) return std::nullopt;
    std::size_t padding = 0;
    // At most two signs are removed; a third stays and is refused as a letter.
    while (padding < 2 && text.ends_with('=')) {
        text.remove_suffix(1);
        ++padding;
    }

    std::string bytes;
    bytes.reserve(text.size() / 4 * 3 + 2);
    unsigned bits = 0;
    int held = 0;
    for (const unsigned char letter : text) {
        const int value = base64Values[letter];
        if (value < 0) return std::nullopt;
        bits = bits << 6 | static_cast<unsigned>(value);
        held += 6;
        // Fewer than 8 bits are left after each round, so one letter completes at most one byte.
        // For "TQ==" the 12 bits 1232 give 1232 >> 4 = 77, "M", and 4 zero bits remain.
        if (held < 8) continue;
        held -= 8;
        bytes += static_cast<char>(bits >> held);
        bits &= (1u << held) - 1;
    }
    // Leftover bits must be zero, so "TR==" is refused and each byte string has just one accepted
    // spelling.
    if (bits != 0) return std::nullopt;
    return bytes;
}

std::string random_bytes(std::size_t count) {
    std::string bytes(count, '\0');
    // A failure throws, since the buffer might otherwise be returned still filled with zeros.
    if (RAND_bytes(reinterpret_cast<unsigned char*>(bytes.data()), static_cast<int>(count)) != 1)
        throw std::runtime_error("The system gives no random numbers");
    return bytes;
}

}  // namespace tallowick
